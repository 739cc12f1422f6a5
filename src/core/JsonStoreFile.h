#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The file behind a store that is kept as JSON. It is replaced only by complete content, and what stood in it and
    could not be understood, or was written by somebody else since, is copied aside before a save.

    Not thread-safe: a store that saves from several threads locks around it.
*/
class JsonStoreFile
{
public:
    enum class Outcome
    {
        loaded,
        missing,  ///< There is no file.
        empty,    ///< The file has no bytes.
        notJson,  ///< Its text could not be read or parsed.
        rejected  ///< It is JSON, but the store didn't accept it.
    };

    explicit JsonStoreFile (const juce::File& storeFile) : file (storeFile) {}

    /** Hands the parsed content to `accept`, which returns false for a root or a version that it doesn't know. */
    Outcome load (const std::function<bool (const juce::var& root)>& accept);

    /** False when the file is as it was before: the text could not be written, or the old content not be kept. */
    bool save (const juce::var& root);
    bool saveText (const juce::String& json);

    /** Deletes the file; true when none is left. */
    bool remove();

    const juce::File& getFile() const noexcept { return file; }

private:
    bool keepForeignContent();

    juce::File file;
    juce::int64 hashOfKnownText = 0; ///< Of what was last loaded or saved. File times are too coarse to tell a change.
    bool holdsUnreadableContent = false;
};

} // namespace kv5

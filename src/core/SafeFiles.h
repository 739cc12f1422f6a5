#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Writes the complete text to a temporary file beside the target, then swaps it in.
    On failure (a full disk, a read-only folder) returns false and leaves the old file as it was.
*/
bool saveTextSafely (const juce::File& file, const juce::String& text);

/** Flushes the stream and tells whether everything written to it stands in its file. A full disk may cut off the
    last bytes without a word from the stream.
*/
bool isWrittenCompletely (juce::FileOutputStream& stream);

/** The framework's copy, which calls one that a full disk cut off a success, with a check of the size. It replaces the
    target and may leave a part behind, so the target is a new or a temporary file.
*/
bool copyCompletely (const juce::File& source, const juce::File& target);

/** Before a save replaces content that would be lost with it: copies the file beside itself as
    "<stem>.<reason>-<ms>.json". Returns true when there is nothing to keep or the copy stands;
    after a false the caller must not save.
*/
bool keepCopyBeside (const juce::File& file, const juce::String& reason);

/** That copy, of a store file that could not be understood. */
bool keepUnreadableCopy (const juce::File& file);

/** The file of that name inside the folder. File::getChildFile leaves the folder for names that begin
    with "~", "/" or ".."; here separators in the name become "_".
*/
juce::File childNamed (const juce::File& folder, const juce::String& name);

/** A name typed by a user as a file name: what some file system refuses becomes "_". */
juce::String cleanFileName (const juce::String& typedName);

/** The first of "stem.ext", "stem_2.ext", "stem_3.ext" … that doesn't exist in the folder.
    The extension may be empty, for a new folder. With a first number of 1, "stem_1.ext" is tried too.
*/
juce::File nextFreeFile (const juce::File& folder, const juce::String& stem, const juce::String& extension, int firstNumber = 2);

/** The path without any link in it; the file itself when it doesn't exist. */
juce::File resolveLinks (const juce::File& file);

/** The file under the path that a listing of its folder gives it, for what is kept by path. On macOS, what is chosen, dropped
    or searched has its accents as characters of their own, which the framework joins to their letters when it lists a folder.
*/
juce::File asListed (const juce::File& file);

/** Whether macOS shows the folder as one file: the song of another program, say, with its recordings inside. */
bool isPackage (const juce::File& folder);

/** The visible files, or also the hidden ones, with one of the extensions ("wav", "aif" …, in any letter case; none
    for all), sorted by path. Never follows a link back into a folder it is in, and enters no package. After shouldStop
    has said so, the list is incomplete.
*/
juce::Array<juce::File> listFiles (const juce::File& folder, const juce::StringArray& extensions, bool recursive,
                                   const std::function<bool()>& shouldStop = {}, bool includesHidden = false);

} // namespace kv5

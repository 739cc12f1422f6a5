#pragma once

#include "core/FileVersion.h"
#include "core/Worker.h"
#include "audio/AudioFileIO.h"
#include "pages/browser/files/MovedEntries.h"

namespace kv5
{

/** What the user does to the audio of samples: edits, kept as temporary copies that stand in for them; trims, which can
    be undone; and files written anew. Goes by the samples' files, whether they are listed or not. Message thread only:
    files are written on the worker it was given, in the order of the calls.
*/
class SampleEdits
{
public:
    explicit SampleEdits (Worker& worker) : fileWorker_ (worker) {}

    std::function<void (const juce::File& sample)> onChanged;
    std::function<void (const juce::String& title, const juce::String& reason)> onFailed;
    std::function<void (const juce::File& copy)> onCopyDeleted; ///< Called on the worker.

    /** The edited copy of a sample where there is one, else the sample. */
    juce::File shownVersionOf (const juce::File& sample) const;
    std::vector<juce::File> getEditedSamples() const;

    /** Lets the edit stand in for the sample; one that changes nothing only ends the edit before it. */
    void keep (const juce::File& sample, const juce::AudioBuffer<float>& edited);

    /** The sample stands for itself again. Tells nobody. */
    void dropEditedCopy (const juce::File& sample);

    /** Cuts the shown version down to a part of it, given in fractions. onNotCut is called besides onFailed. */
    void trim (const juce::File& sample, juce::Range<double> part, std::function<void()> onNotCut);

    /** False too when the file is no longer as the trim left it. */
    bool hasTrimBackup (const juce::File& sample) const;
    void undoTrim (const juce::File& sample);

    /** Replaces the file once the new content is complete, in the format and bit depth it had. What it held stays beside
        it as a ".bak" copy, unless that is only what the last such call wrote. An edit that the sample shows ends with
        it, in the editor too, which would else apply it a second time.
    */
    void rewriteSample (const juce::File& sample, juce::AudioBuffer<float> audio, double sampleRate);

    /** The same with the audio of another file. */
    void replaceSample (const juce::File& sample, const juce::File& source);

    void follow (const MovedFiles& moves);

    void cleanupTrimBackups();
    void deleteEditedCopies();

private:
    struct TrimBackup
    {
        juce::File copy;
        FileVersion leftByTrim;
    };

    /** Runs the change on the worker and tells onEnded whether it was made, then the owner. */
    void changeSample (const juce::File& sample, const juce::String& failureTitle, std::function<juce::Result()> work, std::function<void (bool)> onEnded);
    bool canUndoTrimOf (const juce::File& file) const;
    void deleteEditedCopy (const juce::File& copy);

    Worker& fileWorker_;

    // By full path.
    std::map<juce::String, juce::File> editedFilesByPath_;
    std::map<juce::String, TrimBackup> trimBackups_;        ///< Of the file that was cut, which may be an edited copy.
    std::map<juce::String, FileVersion> rewrittenVersions_; ///< As rewriteSample() left them.
};

} // namespace kv5

#include "pages/browser/files/SampleEdits.h"
#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "audio/AudioFormats.h"
#include "audio/AudioRewrite.h"
#include "editor/MainComponent.h"
#include "pages/browser/files/FileTransfer.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

static constexpr int editedBitsPerSample = 24;
static constexpr float editedCopyPrecision = 1.0f / (1 << (editedBitsPerSample - 2));

namespace
{
/** A backup on its way between the worker and the page's record. It is deleted unless the page takes it. */
class LooseBackup
{
public:
    explicit LooseBackup (const juce::File& backup) : file (backup) {}
    ~LooseBackup() { file.deleteFile(); }

    const juce::File& get() const noexcept { return file; }
    juce::File take() noexcept { return std::exchange (file, {}); }

private:
    juce::File file;

    JUCE_DECLARE_NON_COPYABLE (LooseBackup)
};
} // namespace

static juce::File temporaryFolder()
{
    return juce::File::getSpecialLocation (juce::File::tempDirectory);
}

/** The editor works on the first two channels, and clips them at full scale. */
static bool holdsAudio (juce::AudioFormatReader& reader, const juce::AudioBuffer<float>& audio)
{
    if (reader.lengthInSamples != audio.getNumSamples() || std::min ((int) reader.numChannels, 2) != audio.getNumChannels())
        return false;

    const auto own = readWholeFile (reader);
    const auto isSame = [] (float edited, float original) { return std::abs (edited - juce::jlimit (-1.0f, 1.0f, original)) <= editedCopyPrecision; };

    for (int channel = 0; own && channel < audio.getNumChannels(); ++channel)
        if (! std::equal (audio.getReadPointer (channel), audio.getReadPointer (channel) + audio.getNumSamples(), own->buffer.getReadPointer (channel), isSame))
            return false;

    return own.has_value();
}

/** Makes no copy, and leaves the argument as it is, when the audio is the sample's own. */
static juce::Result writeEditedCopy (const juce::File& sample, const juce::AudioBuffer<float>& audio, juce::File& copy)
{
    const auto reader = openAudioFile (sample);

    if (reader == nullptr)
        return juce::Result::fail ("Could not read " + sample.getFullPathName());

    if (holdsAudio (*reader, audio))
        return juce::Result::ok();

    const auto folder = temporaryFolder().getChildFile ("KV5_EditedSamples");
    copy = nextFreeFile (folder, sample.getFileNameWithoutExtension() + "_edited_" + juce::String (juce::Time::currentTimeMillis()), "wav");

    const auto isWritten = folder.createDirectory() && writeWav (copy, audio, 0, audio.getNumSamples(), reader->sampleRate, editedBitsPerSample, audio.getNumChannels());
    return isWritten ? juce::Result::ok() : juce::Result::fail ("Could not write " + copy.getFullPathName());
}

/** Without the backup, which has to be on the disk first, the file stays as it is, and without the change no backup stays. */
static juce::Result backUpAndRewrite (const juce::File& file, const juce::AudioBuffer<float>& audio, double sampleRate)
{
    const auto backup = nextFreeBackupOf (file);

    if (const auto backedUp = overwriteWithCopy (backup, file); backedUp.failed())
        return backedUp;

    const auto result = rewriteAudioFile (file, audio, sampleRate);

    if (result.failed())
        backup.deleteFile();

    return result;
}

//==============================================================================
juce::File SampleEdits::shownVersionOf (const juce::File& sample) const
{
    const auto copy = editedFilesByPath_.find (sample.getFullPathName());
    return copy != editedFilesByPath_.end() && copy->second.existsAsFile() ? copy->second : sample;
}

std::vector<juce::File> SampleEdits::getEditedSamples() const
{
    std::vector<juce::File> samples;

    for (const auto& [path, copy] : editedFilesByPath_)
        samples.emplace_back (path);

    return samples;
}

void SampleEdits::changeSample (const juce::File& sample, const juce::String& failureTitle, std::function<juce::Result()> work, std::function<void (bool)> onEnded)
{
    const auto finish = [this, sample, failureTitle, onEnded] (const juce::Result& result)
    {
        onEnded (result.wasOk());

        if (result.wasOk())
            onChanged (sample);
        else
            onFailed (failureTitle, result.getErrorMessage());
    };

    fileWorker_.add ([sample, work, finish] (const Worker::Job& job)
                     {
                         auto result = juce::Result::ok();

                         try
                         {
                             result = work();
                         }
                         catch (const std::exception& error)
                         {
                             result = juce::Result::fail (sample.getFullPathName() + ": " + describeError (error));
                         }

                         job.post ([finish, result] { finish (result); });
                     });
}

//==============================================================================
void SampleEdits::keep (const juce::File& sample, const juce::AudioBuffer<float>& edited)
{
    const auto audio = std::make_shared<const juce::AudioBuffer<float>> (edited);
    const auto copy = std::make_shared<juce::File>();
    const auto shown = shownVersionOf (sample);
    const auto trim = trimBackups_.find (shown.getFullPathName());
    const auto untrimmed = shown != sample && trim != trimBackups_.end() ? trim->second.copy : juce::File();

    const auto write = [sample, audio, copy, shown, untrimmed]
    {
        // Who has only looked at an edit again would lose what he has cut off it since.
        if (const auto reader = openAudioFile (untrimmed); reader != nullptr && holdsAudio (*reader, *audio))
            *copy = shown;

        return *copy == shown ? juce::Result::ok() : writeEditedCopy (sample, *audio, *copy);
    };

    changeSample (sample, "Edit Failed", write, [this, sample, copy, shown] (bool isWritten)
                  {
                      if (! isWritten || *copy == shown)
                          return;

                      dropEditedCopy (sample);

                      if (*copy != juce::File())
                          editedFilesByPath_[sample.getFullPathName()] = *copy;
                  });
}

void SampleEdits::dropEditedCopy (const juce::File& sample)
{
    if (const auto edit = editedFilesByPath_.extract (sample.getFullPathName()))
        deleteEditedCopy (edit.mapped());
}

void SampleEdits::deleteEditedCopy (const juce::File& copy)
{
    if (const auto backup = trimBackups_.extract (copy.getFullPathName()))
        backup.mapped().copy.deleteFile();

    // Behind the jobs that may still read it, such as an export.
    fileWorker_.add ([copy, tell = onCopyDeleted] (const Worker::Job&)
                     {
                         copy.deleteFile();
                         tell (copy);
                     });
}

void SampleEdits::deleteEditedCopies()
{
    for (const auto& [path, copy] : std::exchange (editedFilesByPath_, {}))
        deleteEditedCopy (copy);
}

void SampleEdits::rewriteSample (const juce::File& sample, juce::AudioBuffer<float> newAudio, double sampleRate)
{
    const auto audio = std::make_shared<const juce::AudioBuffer<float>> (std::move (newAudio));
    const auto version = std::make_shared<FileVersion> (rewrittenVersions_[sample.getFullPathName()]);

    const auto rewrite = [sample, audio, sampleRate, version, isEdited = shownVersionOf (sample) != sample]
    {
        const auto needsBackup = canRewriteAudioFile (sample) && FileVersion::of (sample) != *version;
        const auto result = needsBackup ? backUpAndRewrite (sample, *audio, sampleRate) : rewriteAudioFile (sample, *audio, sampleRate);
        *version = FileVersion::of (sample);

        if (result.wasOk() && isEdited && ! kv4juce::MainComponent::getEditSessionFile (sample.getFullPathName()).deleteFile())
            logLine ("ERROR: Failed to delete the edit session of " + sample.getFileName());

        return result;
    };

    changeSample (sample, "Replace Failed", rewrite, [this, sample, version] (bool isRewritten)
                  {
                      if (! isRewritten)
                          return;

                      rewrittenVersions_[sample.getFullPathName()] = *version;
                      dropEditedCopy (sample);
                  });
}

void SampleEdits::replaceSample (const juce::File& sample, const juce::File& source)
{
    const auto replace = [this, sample, source] (std::optional<LoadedAudio> audio)
    {
        if (audio)
            rewriteSample (sample, std::move (audio->buffer), audio->sampleRate);
        else
            onFailed ("Replace Failed", "Could not read " + source.getFullPathName());
    };

    fileWorker_.add ([source, replace] (const Worker::Job& job)
                     {
                         const auto audio = std::make_shared<std::optional<LoadedAudio>> (readWholeFile (source, job.stopCheck()));
                         job.post ([replace, audio] { replace (std::move (*audio)); });
                     });
}

//==============================================================================
bool SampleEdits::canUndoTrimOf (const juce::File& file) const
{
    const auto backup = trimBackups_.find (file.getFullPathName());
    return backup != trimBackups_.end() && backup->second.leftByTrim == FileVersion::of (file);
}

bool SampleEdits::hasTrimBackup (const juce::File& sample) const
{
    return canUndoTrimOf (shownVersionOf (sample)) || canUndoTrimOf (sample);
}

void SampleEdits::trim (const juce::File& sample, juce::Range<double> part, std::function<void()> onNotCut)
{
    const auto file = shownVersionOf (sample);
    const auto backup = std::make_shared<LooseBackup> (temporaryFolder().getChildFile ("kv5_trim_backup_" + juce::Uuid().toString() + file.getFileExtension()));
    const auto before = std::make_shared<FileVersion>(), after = std::make_shared<FileVersion>();

    const auto cut = [file, part, backup, before, after]
    {
        *before = FileVersion::of (file);
        const auto backedUp = canRewriteAudioFile (file) ? overwriteWithCopy (backup->get(), file) : juce::Result::ok();
        const auto result = backedUp.wasOk() ? trimAudioFile (file, part) : backedUp;
        *after = FileVersion::of (file);
        return result;
    };

    changeSample (sample, "Trim Failed", cut, [this, file, backup, before, after, onNotCut] (bool isCut)
                  {
                      if (! isCut)
                          return onNotCut();

                      // From trim to trim the first backup stays, so that undoing gives the untouched file.
                      auto& kept = trimBackups_[file.getFullPathName()];

                      if (kept.leftByTrim != *before || ! kept.copy.existsAsFile())
                          std::exchange (kept.copy, backup->take()).deleteFile();

                      kept.leftByTrim = *after;
                  });
}

void SampleEdits::undoTrim (const juce::File& sample)
{
    const auto shown = shownVersionOf (sample);
    const auto file = canUndoTrimOf (shown) ? shown : sample;

    // Out of the record at once, so that no clean-up deletes it while it waits for the worker.
    const auto record = trimBackups_.extract (file.getFullPathName()).mapped();
    const auto backup = std::make_shared<LooseBackup> (record.copy);

    changeSample (sample, "Undo Trim Failed", [file, backup] { return overwriteWithCopy (file, backup->get()); }, [this, file, backup, record] (bool isRestored)
                  {
                      if (! isRestored)
                          trimBackups_[file.getFullPathName()] = { backup->take(), record.leftByTrim };
                  });
}

void SampleEdits::cleanupTrimBackups()
{
    for (const auto& [path, backup] : std::exchange (trimBackups_, {}))
        backup.copy.deleteFile();
}

//==============================================================================
void SampleEdits::follow (const MovedFiles& moves)
{
    moveEntries (editedFilesByPath_, moves);
    moveEntries (trimBackups_, moves);
    moveEntries (rewrittenVersions_, moves);
}

} // namespace kv5

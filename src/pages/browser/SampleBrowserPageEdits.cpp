#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "audio/AudioFormats.h"
#include "audio/AudioRewrite.h"
#include "audio/MidiMappingService.h"
#include "sequencer/StepSequencerComponent.h"
#include "editor/MainComponent.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

static constexpr int editedBitsPerSample = 24;
static constexpr int numMidiNotes = 128;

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
    const auto isSame = [] (float edited, float original) { return edited == juce::jlimit (-1.0f, 1.0f, original); };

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

/** Without the backup the file stays as it is, and without the change no backup stays. */
static juce::Result backUpAndRewrite (const juce::File& file, const juce::AudioBuffer<float>& audio, double sampleRate)
{
    const auto backup = nextFreeBackupOf (file);

    if (! copyWithoutReplacing (file, backup))
        return juce::Result::fail ("Could not copy " + file.getFullPathName() + " to " + backup.getFileName());

    const auto result = rewriteAudioFile (file, audio, sampleRate);

    if (result.failed())
        backup.deleteFile();

    return result;
}

//==============================================================================
void SampleBrowserPage::changeSample (const juce::File& sample, const juce::String& failureTitle, std::function<juce::Result()> change, std::function<void (bool)> onEnded)
{
    const auto finish = [this, sample, failureTitle, onEnded] (const juce::Result& result)
    {
        juce::NullCheckedInvocation::invoke (onEnded, result.wasOk());

        if (result.wasOk())
            refreshSample (sample);
        else
            showMessage (juce::MessageBoxIconType::WarningIcon, failureTitle, result.getErrorMessage());
    };

    fileWorker_.add ([sample, change, finish] (const Worker::Job& job)
                     {
                         auto result = juce::Result::ok();

                         try
                         {
                             result = change();
                         }
                         catch (const std::exception& error)
                         {
                             result = juce::Result::fail (sample.getFullPathName() + ": " + describeError (error));
                         }

                         job.post ([finish, result] { finish (result); });
                     });
}

void SampleBrowserPage::rewriteSample (const juce::File& file, juce::AudioBuffer<float> buffer, double sampleRate)
{
    const auto audio = std::make_shared<const juce::AudioBuffer<float>> (std::move (buffer));
    const auto version = std::make_shared<FileVersion> (rewrittenVersions_[file.getFullPathName()]);

    const auto rewrite = [file, audio, sampleRate, version, isEdited = shownVersionOf (file) != file]
    {
        const auto needsBackup = canRewriteAudioFile (file) && FileVersion::of (file) != *version;
        const auto result = needsBackup ? backUpAndRewrite (file, *audio, sampleRate) : rewriteAudioFile (file, *audio, sampleRate);
        *version = FileVersion::of (file);

        if (result.wasOk() && isEdited && ! kv4juce::MainComponent::getEditSessionFile (file.getFullPathName()).deleteFile())
            logLine ("ERROR: Failed to delete the edit session of " + file.getFileName());

        return result;
    };

    changeSample (file, "Replace Failed", rewrite, [this, file, version] (bool isRewritten)
                  {
                      if (! isRewritten)
                          return;

                      rewrittenVersions_[file.getFullPathName()] = *version;
                      dropEditedCopy (file);
                  });
}

//==============================================================================
bool SampleBrowserPage::canUndoTrimOf (const juce::File& file) const
{
    const auto backup = trimBackups_.find (file.getFullPathName());
    return backup != trimBackups_.end() && backup->second.leftByTrim == FileVersion::of (file);
}

bool SampleBrowserPage::hasTrimBackup (int index) const
{
    return juce::isPositiveAndBelow (index, files_.size()) && (canUndoTrimOf (shownFile (index)) || canUndoTrimOf (files_[index]));
}

void SampleBrowserPage::applyTrim (int index)
{
    auto* tile = findTileForIndex (index);

    if (tile == nullptr || ! tile->hasPendingTrim())
    {
        logLine ("No pending trim for index " + juce::String (index));
        return;
    }

    const auto file = shownFile (index);
    const auto start = tile->trimStart_, end = tile->trimEnd_;
    const auto backup = std::make_shared<LooseBackup> (temporaryFolder().getChildFile ("kv5_trim_backup_" + juce::Uuid().toString() + file.getFileExtension()));
    const auto before = std::make_shared<FileVersion>(), after = std::make_shared<FileVersion>();
    tile->setTrim (0.0f, 1.0f); // at once, or a double click would cut twice

    const auto cut = [file, start, end, backup, before, after]
    {
        *before = FileVersion::of (file);
        const auto backedUp = canRewriteAudioFile (file) ? overwriteWithCopy (backup->get(), file) : juce::Result::ok();
        const auto result = backedUp.wasOk() ? trimAudioFile (file, { start, end }) : backedUp;
        *after = FileVersion::of (file);
        return result;
    };

    changeSample (files_[index], "Trim Failed", cut, [this, file, start, end, backup, before, after, cutTile = SafePointer<Tile> (tile)] (bool isCut)
                  {
                      if (! isCut && cutTile != nullptr)
                          cutTile.getComponent()->setTrim (start, end);

                      if (! isCut)
                          return;

                      // From trim to trim the first backup stays, so that undoing gives the untouched file.
                      auto& kept = trimBackups_[file.getFullPathName()];

                      if (kept.leftByTrim != *before || ! kept.copy.existsAsFile())
                          std::exchange (kept.copy, backup->take()).deleteFile();

                      kept.leftByTrim = *after;
                  });
}

void SampleBrowserPage::undoTrim (int index)
{
    if (! hasTrimBackup (index))
    {
        logLine ("No trim backup found for " + files_[index].getFileName());
        return;
    }

    const auto shown = shownFile (index);
    const auto file = canUndoTrimOf (shown) ? shown : files_[index];

    // Out of the record at once, so that no clean-up deletes it while it waits for the worker.
    const auto record = trimBackups_.extract (file.getFullPathName()).mapped();
    const auto backup = std::make_shared<LooseBackup> (record.copy);

    changeSample (files_[index], "Undo Trim Failed", [file, backup] { return overwriteWithCopy (file, backup->get()); }, [this, file, backup, record] (bool isRestored)
                  {
                      if (! isRestored)
                          trimBackups_[file.getFullPathName()] = { backup->take(), record.leftByTrim };
                  });
}

void SampleBrowserPage::cleanupTrimBackups()
{
    for (const auto& [path, backup] : std::exchange (trimBackups_, {}))
        backup.copy.deleteFile();
}

//==============================================================================
void SampleBrowserPage::updateSampleAudio (int, const juce::AudioBuffer<float>& edited, const juce::String& samplePath)
{
    if (! juce::File::isAbsolutePath (samplePath) || edited.getNumChannels() == 0 || edited.getNumSamples() == 0)
    {
        logLine ("updateSampleAudio: nothing to keep for \"" + samplePath + "\"");
        return;
    }

    const juce::File sample (samplePath);
    const auto audio = std::make_shared<const juce::AudioBuffer<float>> (edited);
    const auto copy = std::make_shared<juce::File>();

    changeSample (sample, "Edit Failed", [sample, audio, copy] { return writeEditedCopy (sample, *audio, *copy); }, [this, sample, copy] (bool isWritten)
                  {
                      if (! isWritten)
                          return;

                      dropEditedCopy (sample);

                      if (*copy == juce::File())
                          return;

                      const auto index = indexOfFile (sample);
                      (index >= 0 ? editedFilesByIndex_[index] : editedFilesByPath_[sample.getFullPathName()]) = *copy;
                  });
}

void SampleBrowserPage::dropEditedCopy (const juce::File& sample)
{
    const auto dropFrom = [this] (auto& edits, const auto& key)
    {
        if (const auto edit = edits.extract (key))
            deleteEditedCopy (edit.mapped());
    };

    dropFrom (editedFilesByIndex_, indexOfFile (sample));
    dropFrom (editedFilesByPath_, sample.getFullPathName());
}

void SampleBrowserPage::deleteEditedCopy (const juce::File& copy)
{
    if (const auto backup = trimBackups_.extract (copy.getFullPathName()))
        backup.mapped().copy.deleteFile();

    // Behind the jobs that may still read it, such as an export.
    fileWorker_.add ([&cache = *previewCache_, copy] (const Worker::Job&)
                     {
                         copy.deleteFile();
                         cache.invalidateFile (copy);
                     });
}

void SampleBrowserPage::deleteEditedCopies()
{
    for (const auto& [index, copy] : std::exchange (editedFilesByIndex_, {}))
        deleteEditedCopy (copy);

    for (const auto& [path, copy] : std::exchange (editedFilesByPath_, {}))
        deleteEditedCopy (copy);
}

//==============================================================================
void SampleBrowserPage::checkSamplesInUse()
{
    auto samples = getVisibleSampleFiles();

    for (int row = 0; row < stepSequencer_->getNumRows(); ++row)
        samples.add (stepSequencer_->getFileForRow (row));

    for (int note = 0; midiService_ != nullptr && note < numMidiNotes; ++note)
        samples.add (midiService_->getLockedFile (note));

    for (const auto& [index, copy] : editedFilesByIndex_)
        samples.add (files_[index]);

    for (const auto& [path, copy] : editedFilesByPath_)
        samples.add (juce::File (path));

    const auto compare = [this] (const std::map<juce::String, FileVersion>& present)
    {
        auto known = std::exchange (versionsInUse_, {});

        for (const auto& [path, version] : present)
        {
            const auto before = known[path];
            const auto now = versionsInUse_[path] = before.updatedTo (version);
            const auto isReplaced = before.version.exists() && now.version != before.version;

            if (isReplaced)
                dropEditedCopy (juce::File (path)); // it is of the sound that was there before

            if (isReplaced || (before.isAbsent && ! now.isAbsent))
                refreshSample (juce::File (path));
        }
    };

    // On the file worker, so that the answer stands in order with the page's own changes.
    fileWorker_.add ([samples, compare] (const Worker::Job& job)
                     {
                         std::map<juce::String, FileVersion> present;

                         for (const auto& sample : samples)
                             if (sample != juce::File())
                                 present[sample.getFullPathName()] = FileVersion::of (sample);

                         job.post ([compare, present] { compare (present); });
                     });
}

void SampleBrowserPage::forgetAudioOf (const juce::File& file)
{
    ThumbnailLoader::forget (thumbnailCache_, file);
    previewCache_->invalidateFile (file);
}

void SampleBrowserPage::refreshSample (const juce::File& sample)
{
    const auto& path = sample.getFullPathName();
    const auto index = indexOfFile (sample);
    const auto shown = shownVersionOf (sample);

    if (playingFilePath_ == path)
        endPreview();

    analysisCache_.erase (path);
    analyseLater (sample);

    versionsInUse_[path] = versionsInUse_[path].updatedTo (FileVersion::of (sample));
    forgetAudioOf (sample);
    forgetAudioOf (shown);

    if (auto* tile = findTileForIndex (index))
    {
        tile->setTrim (0.0f, 1.0f);
        tile->setDisplayFile (shown);
    }

    stepSequencer_->updateThumbnailForFile (path, shown);
    reloadSampleAudio (sample, shown);
}

void SampleBrowserPage::reloadSampleAudio (const juce::File& sample, const juce::File& shown)
{
    const auto finish = [this, sample, isEdit = shown != sample]
    {
        pathsBeingReloaded_.erase (pathsBeingReloaded_.find (sample.getFullPathName()));

        // A note takes its audio from the cache, without a copy, and else from the sample's own file.
        if (midiService_ != nullptr && (! isEdit || previewCache_->isCached (sample)))
            for (const auto& slot : midiService_->getOccupiedSlotsMeta())
                if (slot.file == sample)
                    midiService_->mapSampleToNote (slot.note, sample);
    };

    pathsBeingReloaded_.insert (sample.getFullPathName());

    fileWorker_.add ([&cache = *previewCache_, sample, shown, finish] (const Worker::Job& job)
                     {
                         const auto reader = openAudioFile (shown);
                         const auto isEdit = shown != sample;

                         // Clicks ask for the shown file, pads for the sample: so an edit is kept however long it is.
                         if (reader != nullptr && (isEdit || ! cache.isTooLong ((double) reader->lengthInSamples / reader->sampleRate)))
                         {
                             if (const auto audio = readWholeFile (*reader, job.stopCheck()))
                             {
                                 if (isEdit)
                                     cache.cacheBuffer (shown, audio->buffer, audio->sampleRate);

                                 cache.cacheBuffer (sample, audio->buffer, audio->sampleRate);
                             }
                         }

                         job.post (finish);
                     });
}

void SampleBrowserPage::restoreEditInCache (const juce::File& loadedFile)
{
    if (pathsBeingReloaded_.count (loadedFile.getFullPathName()) > 0)
        return;

    if (const auto shown = shownVersionOf (loadedFile); shown != loadedFile)
        reloadSampleAudio (loadedFile, shown);
}

} // namespace kv5

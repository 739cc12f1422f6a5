#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "audio/AudioFormats.h"
#include "audio/AudioRewrite.h"
#include "audio/MidiMappingService.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

static constexpr int editedBitsPerSample = 24;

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

static juce::Result writeEditedCopy (const juce::File& sample, const juce::AudioBuffer<float>& audio, juce::File& copy)
{
    const auto reader = openAudioFile (sample);
    const auto folder = temporaryFolder().getChildFile ("KV5_EditedSamples");
    copy = nextFreeFile (folder, sample.getFileNameWithoutExtension() + "_edited_" + juce::String (juce::Time::currentTimeMillis()), "wav");

    if (reader == nullptr)
        return juce::Result::fail ("Could not read " + sample.getFullPathName());

    const auto isWritten = folder.createDirectory() && writeWav (copy, audio, 0, audio.getNumSamples(), reader->sampleRate, editedBitsPerSample, audio.getNumChannels());
    return isWritten ? juce::Result::ok() : juce::Result::fail ("Could not write " + copy.getFullPathName());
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

void SampleBrowserPage::rewriteSample (const juce::File& file, juce::AudioBuffer<float> buffer, double sampleRate, std::function<void (bool)> onEnded)
{
    const auto audio = std::make_shared<const juce::AudioBuffer<float>> (std::move (buffer));
    changeSample (file, "Replace Failed", [file, audio, sampleRate] { return rewriteAudioFile (file, *audio, sampleRate); }, std::move (onEnded));
}

//==============================================================================
bool SampleBrowserPage::hasTrimBackup (int index) const
{
    return juce::isPositiveAndBelow (index, files_.size())
        && (trimBackups_.count (shownFile (index).getFullPathName()) > 0 || trimBackups_.count (files_[index].getFullPathName()) > 0);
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
    tile->setTrim (0.0f, 1.0f); // at once, or a double click would cut twice

    const auto cut = [file, start, end, backup]
    {
        const auto backedUp = canRewriteAudioFile (file) ? overwriteWithCopy (backup->get(), file) : juce::Result::ok();
        return backedUp.wasOk() ? trimAudioFile (file, { start, end }) : backedUp;
    };

    changeSample (files_[index], "Trim Failed", cut, [this, file, start, end, backup, cutTile = SafePointer<Tile> (tile)] (bool isCut)
                  {
                      if (! isCut && cutTile != nullptr)
                          cutTile.getComponent()->setTrim (start, end);

                      // The first backup stays, so that undoing gives the untouched file.
                      if (isCut && ! trimBackups_[file.getFullPathName()].existsAsFile())
                          trimBackups_[file.getFullPathName()] = backup->take();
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
    const auto file = trimBackups_.count (shown.getFullPathName()) > 0 ? shown : files_[index];

    // Out of the record at once, so that no clean-up deletes it while it waits for the worker.
    const auto backup = std::make_shared<LooseBackup> (trimBackups_.extract (file.getFullPathName()).mapped());

    changeSample (files_[index], "Undo Trim Failed", [file, backup] { return overwriteWithCopy (file, backup->get()); }, [this, file, backup] (bool isRestored)
                  {
                      if (! isRestored)
                          trimBackups_[file.getFullPathName()] = backup->take();
                  });
}

void SampleBrowserPage::cleanupTrimBackups()
{
    for (const auto& [path, backup] : std::exchange (trimBackups_, {}))
        backup.deleteFile();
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
                      const auto index = indexOfFile (sample);
                      (index >= 0 ? editedFilesByIndex_[index] : editedFilesByPath_[sample.getFullPathName()]) = *copy;
                  });
}

void SampleBrowserPage::dropEditedCopy (const juce::File& sample)
{
    const auto dropFrom = [this] (auto& edits, const auto& key)
    {
        if (const auto edit = edits.extract (key))
            if (const auto backup = trimBackups_.extract (edit.mapped().getFullPathName()))
                backup.mapped().deleteFile();
    };

    dropFrom (editedFilesByIndex_, indexOfFile (sample));
    dropFrom (editedFilesByPath_, sample.getFullPathName());
}

//==============================================================================
void SampleBrowserPage::refreshSample (const juce::File& sample)
{
    const auto& path = sample.getFullPathName();
    const auto index = indexOfFile (sample);
    const auto shown = shownVersionOf (sample);

    if (playingFilePath_ == path)
        endPreview();

    analysisCache_.erase (path);
    analyseLater (sample);

    for (const auto& file : { sample, shown })
    {
        ThumbnailLoader::forget (thumbnailCache_, file);
        previewCache_->invalidateFile (file);
    }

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

    for (const auto& [index, edit] : editedFilesByIndex_)
        if (files_[index] == loadedFile && edit.existsAsFile())
            reloadSampleAudio (loadedFile, edit);
}

} // namespace kv5

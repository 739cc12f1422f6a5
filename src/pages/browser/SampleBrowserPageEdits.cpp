#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "audio/AudioFormats.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/tiles/SampleTile.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[SampleBrowserPage] " };

bool SampleBrowserPage::hasTrimBackup (int index) const
{
    return juce::isPositiveAndBelow (index, files_.size()) && edits_.hasTrimBackup (files_[index]);
}

void SampleBrowserPage::applyTrim (int index)
{
    auto* tile = findTileForIndex (index);

    if (tile == nullptr || ! tile->hasPendingTrim())
    {
        logLine ("No pending trim for index " + juce::String (index));
        return;
    }

    const auto start = tile->trimStart_, end = tile->trimEnd_;
    tile->setTrim (0.0f, 1.0f); // at once, or a double click would cut twice

    edits_.trim (files_[index], { start, end }, [start, end, uncut = SafePointer<Tile> (tile)]
                 {
                     if (uncut != nullptr)
                         uncut.getComponent()->setTrim (start, end);
                 });
}

void SampleBrowserPage::undoTrim (int index)
{
    if (hasTrimBackup (index))
        edits_.undoTrim (files_[index]);
    else
        logLine ("No trim backup found for " + files_[index].getFileName());
}

void SampleBrowserPage::updateSampleAudio (int, const juce::AudioBuffer<float>& edited, const juce::String& samplePath)
{
    if (juce::File::isAbsolutePath (samplePath) && edited.getNumChannels() > 0 && edited.getNumSamples() > 0)
        edits_.keep (juce::File (samplePath), edited);
    else
        logLine ("updateSampleAudio: nothing to keep for \"" + samplePath + "\"");
}

//==============================================================================
void SampleBrowserPage::checkSamplesInUse()
{
    auto samples = getVisibleSampleFiles();

    for (int row = 0; row < stepSequencer_->getNumRows(); ++row)
        samples.add (stepSequencer_->getFileForRow (row));

    for (const auto& others : { pads_.getLockedSamples(), edits_.getEditedSamples() })
        for (const auto& sample : others)
            samples.add (sample);

    const auto compare = [this] (const SeenSamples::VersionsByPath& present)
    {
        for (const auto& [sample, isReplaced] : samplesInUse_.look (present))
        {
            if (isReplaced)
                edits_.dropEditedCopy (sample); // it is of the sound that was there before

            refreshSample (sample);
        }
    };

    // On the file worker, so that the answer stands in order with the page's own changes.
    fileWorker_.add ([samples, compare] (const Worker::Job& job)
                     {
                         SeenSamples::VersionsByPath present;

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

    if (playback_.previewedSample == sample)
        playback_.endPreview();

    markings_.forgetAnalysis (path);
    analyser_.analyseLater (sample);

    samplesInUse_.update (sample);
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
        if (! isEdit || previewCache_->isCached (sample))
            pads_.reload (sample);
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

#include "pages/browser/SampleBrowserPage.h"
#include "core/AppAccess.h"
#include "audio/AudioDeviceService.h"
#include "patterns/RandomChoice.h"
#include "sequencer/StepSequencerComponent.h"

namespace kv5
{

static constexpr int beatsPerBar = 4;

static int limitSequencerHeight (int height)
{
    return juce::jlimit (80, 500, height);
}

void SampleBrowserPage::createSequencer()
{
    stepSequencer_ = std::make_unique<StepSequencerComponent>();
    stepSequencerBinding_ = bindToAppState ({ "stepSequencer", 1,
                                              [this] (juce::ValueTree& tree) { stepSequencer_->writeToTree (tree); },
                                              [this] (const juce::ValueTree& tree) { stepSequencer_->readFromTree (tree); } });

    if (stepSequencerBinding_ != nullptr)
        juce::Logger::writeToLog ("[SampleBrowserPage] stepSequencer AppState binding registered");

    connectSequencerToEngine();
    connectSequencerToSamples();
    connectSequencerToDevice();
    stepSequencer_->onPanelHeightChanged = [this] (int height) { setSequencerHeight (height); };
    stepSequencer_->onExpandedChanged = [this] (bool expanded) { setSequencerMaximised (expanded); };

    addAndMakeVisible (*stepSequencer_);
    sequencerHeight_ = limitSequencerHeight (stepSequencer_->getPanelHeight());
}

void SampleBrowserPage::connectSequencerToEngine()
{
    auto& editor = *stepSequencer_;

    editor.onPatternChanged = [this] { pushSequencerPattern(); };
    editor.onRowVolumeChanged = [this] (int row, float gain) { sound_.sequencerEngine_.setRowVolume (row, gain); };
    editor.onGetPlaybackStep = [this] { return sound_.sequencerEngine_.getCurrentStep(); };
    editor.onGetPlaybackPhase = [this] { return sound_.sequencerEngine_.getStepProgress(); };
    editor.onGetIsPlaying = [this] { return sound_.sequencerEngine_.isPlaying(); };
    editor.onStopPlayback = [this] { sound_.sequencerEngine_.stop(); };

    editor.onStartPlayback = [this]
    {
        ensureAudioReady();
        pushSequencerPattern();
        sound_.sequencerEngine_.start();
    };
}

void SampleBrowserPage::connectSequencerToSamples()
{
    auto& editor = *stepSequencer_;

    editor.onPlayRowSample = [this] (int, const juce::File& sample, float gain, float pan) { playRowSample (sample, gain, pan); };
    editor.onPreviewRoll = [this] (const juce::File& sample, const StepData& step) { previewRoll (sample, step); };
    editor.onRequestSampleForCategory = [this] (DrumCategory category) { return pickSampleOf (category); };
    editor.onPreloadSamples = [this] (const juce::Array<juce::File>& samples) { previewCache_->requestPreload (samples, true); };
    editor.onEditInWaveEditor = [this] (const juce::File& sample) { editRowSample (sample); };
    editor.onGetSampleIndex = [this] (const juce::File& sample) { return indexOfFile (sample); };

    editor.onGetSampleColour = [this] (const juce::File& sample) { return markings_.findColour (sample.getFullPathName()).value_or (juce::Colours::cyan); };

    editor.onRowSampleChanged = [this] (int, const juce::File& sample)
    {
        if (const auto shown = shownVersionOf (sample); shown != sample)
            stepSequencer_->updateThumbnailForFile (sample.getFullPathName(), shown);

        // Loads the sample; for one that is cached already no notice would come.
        pushSequencerPattern();
    };
}

void SampleBrowserPage::connectSequencerToDevice()
{
    static constexpr auto findAudio = [] { return AppAccess::service<AudioDeviceService> ("audio"); };

    stepSequencer_->onBufferSizeChanged = [] (int numSamples)
    {
        if (auto* audio = findAudio())
            audio->setBufferSize (numSamples);
    };

    stepSequencer_->onGetBufferSize = []
    {
        const auto* audio = findAudio();
        return audio != nullptr ? audio->getCurrentBufferSize() : AudioDeviceService::defaultBufferSize;
    };

    stepSequencer_->onGetAvailableBufferSizes = []
    {
        const auto* audio = findAudio();
        return audio != nullptr ? audio->getAvailableBufferSizes() : AudioDeviceService::getUsualBufferSizes();
    };
}

//==============================================================================
void SampleBrowserPage::pushSequencerPattern()
{
    const auto& grid = stepSequencer_->getGrid();
    std::vector<SequencerAudioSource::RowData> rows;
    juce::Array<juce::File> missing;

    for (const auto& row : grid.rows)
    {
        auto& played = rows.emplace_back (SequencerAudioSource::RowData { row, {} });
        played.soloed = row.soloed;
        played.volume = row.getGain();

        if (row.file == juce::File())
            continue;

        const auto shown = shownVersionOf (row.file);

        if (auto [buffer, sampleRate] = previewCache_->getSharedBuffer (shown); buffer != nullptr)
            played.sample = { std::move (buffer), sampleRate };
        else
            missing.add (shown);
    }

    if (! missing.isEmpty())
        previewCache_->requestPreload (missing, true);

    sound_.sequencerEngine_.setPattern (rows, { grid.getStepsPerBar(), beatsPerBar, grid.bars, grid.getSwing() });
    sound_.sequencerEngine_.setTempo (grid.tempo);
}

bool SampleBrowserPage::isPlayedBySequencer (const juce::File& file) const
{
    const auto& rows = stepSequencer_->getGrid().rows;
    return std::any_of (rows.begin(), rows.end(), [&] (const SequencerRow& row) { return shownVersionOf (row.file) == file; });
}

void SampleBrowserPage::playRowSample (const juce::File& sample, float gain, float pan)
{
    if (canBeHeard())
        sound_.startVoice (makeVoice (shownVersionOf (sample), gain, pan));
}

void SampleBrowserPage::previewRoll (const juce::File& sample, const StepData& step)
{
    if (! canBeHeard())
        return;

    const auto stepSeconds = 60.0 * beatsPerBar / (stepSequencer_->getTempo() * std::max (stepSequencer_->getStepsPerBar(), 1));

    for (const auto& hit : PatternRow { { 1 }, { step } }.getHits (0, 0.0))
        sound_.startVoice (makeVoice (shownVersionOf (sample), hit.gain, 0.5f, (int) std::lround (hit.position * stepSeconds * sound_.getOutputRate())));
}

juce::File SampleBrowserPage::pickSampleOf (DrumCategory category, const juce::File& except) const
{
    // That is no kind of drum, but all that has none: loops, long recordings and what is yet to be analysed.
    if (category == DrumCategory::Other)
        return {};

    std::vector<juce::File> candidates;

    for (int index = 0; index < files_.size(); ++index)
    {
        const auto own = categoryOf (index);

        // The analysis counts claps among the snares; a sample that was classified as a clap is no more than that.
        const auto isSnareLike = own == DrumCategory::Clap && markings_.shownCategoryOf (files_[index].getFullPathName()) == DrumCategory::Unknown;
        const auto isOfCategory = own == category || (category == DrumCategory::Snare && isSnareLike);

        if (isOfCategory && pages_.silentIndices_.count (index) == 0 && files_[index] != except && ! markings_.mayBeLoop (files_[index]))
            candidates.push_back (files_[index]);
    }

    auto engine = makeSeededEngine();
    return pickAtRandom (candidates, engine);
}

void SampleBrowserPage::editRowSample (const juce::File& sample)
{
    const auto index = indexOfFile (sample);

    if (index < 0)
        juce::NullCheckedInvocation::invoke (onOpenInEditor, sample);
    else if (auto* bus = AppAccess::bus())
        bus->publish ("wave_editor.open", makePayload ({ { "file", sample.getFullPathName() }, { "index", index } }));
}

//==============================================================================
void SampleBrowserPage::setSequencerHeight (int height)
{
    sequencerHeight_ = limitSequencerHeight (height);
    resized();
}

void SampleBrowserPage::setSequencerMaximised (bool maximised)
{
    sequencerMaximised_ = maximised;

    if (maximised)
        closeVariationExpansion();

    resized();
}

} // namespace kv5

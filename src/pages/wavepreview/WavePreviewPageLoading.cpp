#include "pages/wavepreview/WavePreviewPage.h"

#include "analysis/BeatAnalysisService.h"
#include "core/AppAccess.h"

namespace kv5
{

/** Empty for a file that can't be read or is too much for the memory. */
static std::optional<TempoFinding> analyseFile (const juce::File& file, BeatAnalysisService& analysis, const Worker::Job& job)
{
    try
    {
        if (const auto audio = PreviewAudio::load (file, job.stopCheck()); audio != nullptr && ! job.shouldStop())
            return layGrid (analysis.detectBPM (audio->getBuffer(), audio->getSampleRate(), job.stopCheck()), *audio);
    }
    catch (const std::exception& error)
    {
        juce::Logger::writeToLog ("[WavePreviewPage] Analysing " + file.getFileName() + " failed: " + error.what());
    }

    return {};
}

void WavePreviewPage::loadFile (const juce::File& file)
{
    logLine ("Loading " + file.getFullPathName());
    beginWith ({ file }, false);
}

void WavePreviewPage::loadMultipleFiles (const std::vector<juce::File>& files)
{
    logLine ("Batch of " + countOf (files.size(), "file"));

    if (files.empty())
        return;

    beginWith (files, true);
    analyseBatch();
}

void WavePreviewPage::beginWith (const std::vector<juce::File>& files, bool asBatch)
{
    batchAnalyser_.cancel();
    exporter_.cancel();
    exportStatus_.clear();

    states_.clear();

    for (const auto& file : files)
        states_.push_back ({ file });

    batchMode_ = asBatch;
    batchPaused_ = false;
    showsGrid_ = true;
    showFile (0);
    goToStep (PreparationStep::length);
}

bool WavePreviewPage::reloadReplacedFiles()
{
    juce::StringArray replaced;

    for (auto& state : states_)
    {
        if (const auto present = FileVersion::of (state.file); present.exists() && present != state.version)
        {
            state.version = present;
            state.status = BatchState::Status::waiting;
            state.finding.reset();
            replaced.add (state.file.getFileName());
        }
    }

    if (replaced.isEmpty())
        return false;

    showFile (shownIndex_);

    if (batchMode_)
        analyseBatch();

    showWarning ("Loaded Again", "Another program has changed " + replaced.joinIntoString (", ") + ".");
    return true;
}

void WavePreviewPage::showFile (size_t index)
{
    if (index >= states_.size())
        return;

    cancelLoopSearch();
    shownIndex_ = index;
    zoomed_ = false;
    audio_ = nullptr;
    player_.load (nullptr);
    followPlayback();

    const auto& state = shown();
    tempoSlider_.setValue (state.sound.speed, juce::dontSendNotification);
    pitchSlider_.setValue (state.sound.pitchSemitones, juce::dontSendNotification);
    dynamicsPanel_.load (state.sound.dynamics);
    applySound();
    refresh();

    auto* analysis = batchMode_ ? nullptr : AppAccess::service<BeatAnalysisService> ("beatAnalysis");

    loader_.replace ([this, file = state.file, analysis] (const Worker::Job& job)
                     {
                         const auto audio = PreviewAudio::load (file, job.stopCheck());
                         job.post ([this, audio, analysis] { audioLoaded (audio, analysis != nullptr); });

                         if (audio != nullptr && analysis != nullptr && ! job.shouldStop())
                             analysis->detectBPMAsync (audio->getBuffer(), audio->getSampleRate(),
                                                       [this, job] (BPMResult result) { job.post ([this, result] { tempoDetected (result); }); },
                                                       job.stopCheck());
                     });
}

void WavePreviewPage::audioLoaded (std::shared_ptr<const PreviewAudio> audio, bool detectsTempo)
{
    auto& state = shown();

    if (audio == nullptr)
    {
        logLine ("Could not open " + state.file.getFullPathName());
        state.status = BatchState::Status::unreadable;
        guide_.setVisible (false);
        refresh();

        // A batch names all that it leaves out when it is exported.
        if (! batchMode_)
            showWarning ("Could not open " + state.file.getFileName(), "The file is missing, damaged, in a format that can't be read or too long for the memory that is left.");

        return;
    }

    audio_ = std::move (audio);
    player_.load (audio_);
    state.plan.setAudioLength (audio_->getSeconds());

    if (! detectsTempo && ! batchMode_)
        state.status = BatchState::Status::analysed;

    findLoops();
    refresh();
}

void WavePreviewPage::tempoDetected (const BPMResult& result)
{
    loader_.add ([this, result, audio = audio_] (const Worker::Job& job)
                 { job.post ([this, finding = layGrid (result, *audio)] { fileAnalysed (0, finding); }); });
}

void WavePreviewPage::fileAnalysed (size_t index, const std::optional<TempoFinding>& finding)
{
    if (finding)
        states_[index].adopt (*finding);
    else
        states_[index].status = BatchState::Status::unreadable;

    if (index == shownIndex_)
        findLoops();

    refresh();
}

//==============================================================================
// One file after the other and with one instance of the service, since each file and each model fills the memory.
void WavePreviewPage::analyseBatch()
{
    std::vector<std::pair<size_t, juce::File>> waiting;

    for (size_t i = 0; i < states_.size(); ++i)
        if (states_[i].status == BatchState::Status::waiting)
            waiting.emplace_back (i, states_[i].file);

    if (waiting.empty())
        return;

    batchAnalyser_.replace ([this, waiting] (const Worker::Job& job)
                            {
                                EventBus bus;
                                BeatAnalysisService analysis (bus);
                                analysis.initialise();

                                for (auto next = waiting.begin(); next != waiting.end() && ! job.shouldStop(); ++next)
                                    job.post ([this, index = next->first, finding = analyseFile (next->second, analysis, job)] { fileAnalysed (index, finding); });

                                analysis.shutdown();
                            });
}

size_t WavePreviewPage::countWaitingFiles() const
{
    return (size_t) std::count_if (states_.begin(), states_.end(), [] (const auto& state) { return state.status == BatchState::Status::waiting; });
}

//==============================================================================
void WavePreviewPage::findLoops()
{
    cancelLoopSearch();

    auto& plan = shown().plan;

    if (audio_ == nullptr || shown().status != BatchState::Status::analysed || ! plan.needsLoops())
        return;

    if (plan.needsFit())
        return fitSelection();

    plan.setLoops (kv5::findLoops (*audio_, plan.getGrid(), plan.getSelection()));
    refresh();
}

void WavePreviewPage::fitSelection()
{
    gridFitter_.add ([this, plan = shown().plan] (const Worker::Job& job)
                     {
                         job.post ([this, fit = plan.findFit()]
                                   {
                                       shown().plan.setFit (fit);
                                       findLoops();
                                   });
                     });
}

void WavePreviewPage::cancelLoopSearch()
{
    stopTimer (loopSearchTimer);
    gridFitter_.cancel();
}

} // namespace kv5

#include "sequencer/learn/PatternPreviewDialog.h"

#include "patterns/LoopMeasures.h"
#include "sequencer/learn/LearnLook.h"
#include "ui/DialogWindows.h"

namespace kv5
{

static constexpr int openingHeight = 803, mostStepsInView = 64;

static int openingWidthFor (int numSteps)
{
    return juce::jlimit (595, 1245, numSteps * 26) + 155;
}

void PatternPreviewDialog::showDialogAsync (juce::Component* parent, const Extraction& extraction, const juce::String& sourceName,
                                            juce::AudioBuffer<float> audio, double sampleRate, const juce::StringArray& genres, ResultCallback onComplete,
                                            MidiPreviewCallback onMidiPreview, AudioPlayCallback onAudioPlay, std::function<void()> onAudioStop)
{
    auto dialog = std::make_unique<PatternPreviewDialog> (extraction, sourceName, std::move (audio), sampleRate);
    dialog->setAvailableGenres (genres);
    dialog->setCallbacks (std::move (onComplete), std::move (onMidiPreview), std::move (onAudioPlay), std::move (onAudioStop));
    showInWindow (parent, std::move (dialog));
}

void PatternPreviewDialog::showInWindow (juce::Component* parent, std::unique_ptr<PatternPreviewDialog> dialog)
{
    const auto numSteps = dialog->grid_.gridSize;
    logLine ("=== SHOW DIALOG ASYNC ===");
    logLine ("  Grid size: " + juce::String (numSteps) + " steps, Dialog width: " + juce::String (dialog->getWidth()) + "px"
             + (numSteps > mostStepsInView ? " (scrolling enabled)" : ""));

    juce::DialogWindow::LaunchOptions options;
    options.dialogTitle = "Learn Pattern from Audio";
    options.dialogBackgroundColour = LearnLook::background;
    options.content.setOwned (dialog.release());

    // Sized afterwards: the window starts with room for a title bar of the framework's.
    auto* window = createDialogWindow (options);
    window->enterModalState (true, nullptr, true);
    window->setResizeLimits (600, 600, 4000, 4000);
    window->setContentComponentSize (openingWidthFor (numSteps), openingHeight);
    window->centreAroundComponent (parent, window->getWidth(), window->getHeight());
}

PatternPreviewDialog::PatternPreviewDialog (const Extraction& extraction, const juce::String& sourceName, juce::AudioBuffer<float> audio, double sampleRate)
    : sourceName_ (sourceName), sound_ (std::move (audio), sampleRate), extractedHits_ (extraction.hits), bpm_ (extraction.bpm), numBars_ (extraction.numBars)
{
    grid_.gridSize = extraction.totalSteps;
    grid_.durationSeconds = sound_.durationSeconds;

    logLine ("=== CONSTRUCTOR START ===");
    logLine ("  Source: " + sourceName_);
    logLine ("  BPM: " + juce::String (bpm_, 1));
    logLine ("  Grid: " + juce::String (grid_.gridSize));
    logLine ("  Sample rate: " + juce::String (sampleRate));
    logLine ("  Audio samples: " + juce::String (sound_.audio.getNumSamples()));

    if (! sound_.isEmpty())
        logLine ("  Duration: " + juce::String (sound_.durationSeconds, 2) + "s");

    takeBpmFromName();

    logLine ("Creating EMPTY drum category rows (aligned with CategoryTag):");
    grid_.createStandardRows();

    for (const auto& row : grid_.rows)
        logLine ("  " + row.name + " (empty, ready for classification)");

    logLine ("User-driven mode: patterns start empty, user classifies by clicking");

    addControls();
    updateInfoLabel();
    rebuildHitMarkers();
    rebuildSaveToggles (false);
    updateStepAnalysisPanel();
    setSize (openingWidthFor (grid_.gridSize), openingHeight);
    logLine ("=== CONSTRUCTOR END ===");
}

PatternPreviewDialog::~PatternPreviewDialog()
{
    stopPreview();
}

void PatternPreviewDialog::takeBpmFromName()
{
    const auto named = timing::findBpmInName (sourceName_);

    if (! named)
        return;

    logLine ("Found BPM in filename: " + juce::String (named->bpm) + " (pattern: " + named->text + ")");
    logLine ("Using BPM from filename: " + juce::String (named->bpm) + " (was: " + juce::String (bpm_, 1) + ")");
    bpm_ = named->bpm;
}

void PatternPreviewDialog::setCallbacks (ResultCallback onComplete, MidiPreviewCallback onMidiPreview, AudioPlayCallback onAudioPlay,
                                         std::function<void()> onAudioStop)
{
    onComplete_ = std::move (onComplete);
    onMidiPreview_ = std::move (onMidiPreview);
    onAudioPlay_ = std::move (onAudioPlay);
    onAudioStop_ = std::move (onAudioStop);

    if (onMidiPreview_)
        logLine ("  MIDI callback set for preview");

    if (onAudioPlay_)
        logLine ("  Audio play callback set");

    if (onAudioStop_)
        logLine ("  Audio stop callback set");
}

void PatternPreviewDialog::onSaveClicked()
{
    logLine ("=== SAVE CLICKED ===");

    Result result { true, grid_.getPatternsToSave(), saveControls_.getTypedName(), saveControls_.getGenre(), bpm_,
                    loops::wholeBars (sound_.durationSeconds, bpm_) };

    logLine ("  Pattern name: " + result.name);
    logLine ("  Genre: " + result.genre);
    logLine ("  Final BPM: " + juce::String (result.bpm, 1));

    for (const auto& entry : result.patterns)
        logLine ("  " + entry.name + (entry.subcategoryName.isNotEmpty() ? " (sub: " + entry.subcategoryName + ")" : "") + ": "
                 + juce::String (countHits (entry.steps)) + " hits");

    logLine ("=== SAVE END ===");
    close (std::move (result));
}

void PatternPreviewDialog::onCancelClicked()
{
    logLine ("Cancel clicked");
    close ({});
}

void PatternPreviewDialog::close (Result result)
{
    // The window goes only a moment later, and the second click of a double click would save everything again.
    if (std::exchange (isClosing_, true))
        return;

    logLine (result.accepted ? "Dialog closing, accepted=true" : "Dialog closing, accepted=false");

    if (isPlaying_)
        stopPreview();

    const auto onComplete = onComplete_;

    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->exitModalState (result.accepted ? 1 : 0);

    if (onComplete)
        onComplete (std::move (result));
}

} // namespace kv5

#include "pages/smode/SModePage.h"

#include "core/AppAccess.h"
#include "analysis/BeatAnalysisService.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr double fastestHostBpm = 1000.0;
    constexpr int tapFlashMs = 100;

    juce::String describeTempo (double bpm)
    {
        return bpm > 0.0 ? juce::String (bpm, 2) : "...";
    }
} // namespace

void SModePage::runBpmDetectionOnDrumStem()
{
    if (model == nullptr)
        return;

    showBpm (0.0);
    attacks = nullptr;

    if (model->bpm > 0.0)
    {
        logLine ("BPM restored from cache: " + juce::String (model->bpm, 2));
        adoptSongTempo (model->bpm);
        return;
    }

    const auto stemIndex = smode::findDrumStem (*model);
    const auto* stem = model->getStem (stemIndex);

    if (stem == nullptr || stem->audio->getNumSamples() == 0)
    {
        logLine ("No drum stem audio for BPM detection");
        bpmEditor.setText ("N/A", false);
        return;
    }

    logLine ("Running BPM detection on stem: " + stem->name + " (index " + juce::String (stemIndex) + ")");

    if (AppAccess::bus() == nullptr)
        return;

    stemAnalysis.findGrid (*model, stemIndex, [this] (const std::optional<smode::SongGrid>& found)
                           {
                               if (! found)
                                   return;

                               attacks = found->attacks;
                               const auto detected = smode::tempoOrDefault (found->bpm);
                               logDone ("BPM detected: " + juce::String (detected, 2));
                               adoptSongTempo (detected);
                           });
}

/** The song has had this tempo all along, so no undo takes it away: not that of an edit made while it was detected either.
    One that the user has set meanwhile comes back by undo.
*/
void SModePage::adoptSongTempo (double songBpm)
{
    if (tempo.bpm > 0.0)
        applyBpm (songBpm);
    else
        applyBpmWithoutUndo (songBpm);

    for (auto* history : { &model->undoStack, &model->redoStack })
        for (auto& snapshot : *history)
            if ((double) snapshot.extraState["bpm"] <= 0.0)
                snapshot.bpm = model->bpm;

    sequencerLanes.invalidateRenders();
}

void SModePage::applyBpm (double newBpm)
{
    pushUndo (tempo.isTransposing() ? "BPM transpose" : "BPM change");
    applyBpmWithoutUndo (newBpm);
}

void SModePage::applyBpmWithoutUndo (double newBpm)
{
    showBpm (newBpm);

    if (! tempo.isTransposing())
    {
        setModelTempo (newBpm);
        showGridTempo (newBpm);
        logLine ("BPM applied: " + juce::String (newBpm, 2));
    }
    else if (const auto ratio = newBpm / tempo.lockedBpm; ratio > 0.0)
    {
        const auto semitones = smode::semitonesForSpeed (ratio);
        logLine ("Grid LOCKED transpose: ratio=" + juce::String (ratio, 4) + " semitones=" + juce::String (semitones));
        editAllEffects ([semitones] (SegmentEffects& effects) { effects.semitones = semitones; });
        stemLanes.repaint();
    }
}

void SModePage::showBpm (double newBpm)
{
    tempo.bpm = newBpm;
    bpmEditor.setText (describeTempo (newBpm), false);
}

void SModePage::setModelTempo (double gridBpm)
{
    if (model != nullptr)
    {
        const juce::ScopedLock editing (model->lock);
        model->bpm = gridBpm;
    }
}

void SModePage::showGridTempo (double gridBpm)
{
    for (auto& lane : stemLanes.getAll())
        lane->tempoBpm = gridBpm;

    // A first bar line that was found at one tempo may lie beside the beats of another.
    if (attacks != nullptr)
        stemLanes.beginGridsAt (smode::findFirstBar (*attacks, gridBpm));

    stemLanes.repaint();
}

//==============================================================================
bool SModePage::isBpmUntouched() const
{
    return bpmEditor.getText() == describeTempo (tempo.bpm);
}

void SModePage::applyTypedBpm()
{
    const auto typed = isBpmUntouched() ? tempo.bpm : bpmEditor.getText().getDoubleValue(); // the field shows it rounded

    // After a lock the grid may have another tempo than the field shows.
    const auto isPresent = typed == tempo.bpm && (model == nullptr || tempo.isTransposing() || typed == model->bpm);

    if (! isPresent && smode::slowestBpm <= typed && typed <= smode::fastestBpm)
        applyBpm (typed);
}

void SModePage::toggleGridLock()
{
    pushUndo ("Grid lock");
    tempo.toggleLock();
    setLook (lockButton, tempo.gridLocked ? "LOCKED" : "LOCK", tempo.gridLocked ? 0xffb35900 : smode::colours::tempoTool);
    logLine ("Grid lock: " + juce::String (tempo.gridLocked ? "LOCKED" : "UNLOCKED") + " at " + juce::String (tempo.lockedBpm, 2) + " BPM");
}

void SModePage::tapTempo()
{
    if (const double tapped = BeatAnalysisService::addTap (tapTimes, 0.001 * nowMs()); tapped > 0.0)
    {
        const auto bpm = std::clamp (tapped, smode::slowestBpm, smode::fastestBpm);
        applyBpm (bpm);
        logLine ("Tap tempo: " + juce::String (bpm, 1) + " BPM (" + juce::String (tapTimes.size()) + " taps)");

        if (attacks != nullptr && ! tempo.isTransposing())
            stemAnalysis.fitTapped (attacks, bpm, [this, bpm] (const std::optional<double>& fitted)
                                    {
                                        if (fitted.value_or (0.0) > 0.0 && tempo.bpm == bpm)
                                            applyBpmWithoutUndo (*fitted);
                                    });
    }

    setLook (tapButton, "TAP", 0xff4a9d4a);
    juce::Timer::callAfterDelay (tapFlashMs, [button = SafePointer (&tapButton)]
                                 {
                                     if (button != nullptr)
                                         setLook (*button, "TAP", smode::colours::tempoTool);
                                 });
}

void SModePage::followHostTempo (bool shouldFollow)
{
    hostTempoSubscription.clear();
    auto* hostBus = AppAccess::bus();

    if (hostBus == nullptr)
        return logLine ("DAW sync: ServiceLocator::getBus() returned null!");

    if (! shouldFollow)
        return;

    hostTempoSubscription.add (*hostBus, "host.tempo", [this] (const juce::var& payload)
                               {
                                   const double hostBpm = payload;
                                   logLine ("host.tempo received: " + juce::String (hostBpm, 3));

                                   if (0.0 < hostBpm && hostBpm <= fastestHostBpm)
                                       applyBpm (hostBpm);
                               });

    hostBus->publish ("host.tempo.request", {});
    logLine ("DAW sync: subscribed to host.tempo, requested re-publish");
}

} // namespace kv5

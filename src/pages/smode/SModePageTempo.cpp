#include "pages/smode/SModePage.h"

#include "core/AppAccess.h"
#include "pages/smode/SModeColours.h"
#include "pages/smode/SModeTempo.h"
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
    const auto* segments = model();

    if (segments == nullptr)
        return;

    if (segments->bpm > 0.0)
    {
        logLine ("BPM restored from cache: " + juce::String (segments->bpm, 2));
        adoptSongTempo (segments->bpm);
        return;
    }

    showBpm (0.0);

    const auto stemIndex = smode::findDrumStem (*segments);
    const auto* stem = segments->getStem (stemIndex);

    if (stem == nullptr || stem->audio->getNumSamples() == 0)
    {
        logLine ("No drum stem audio for BPM detection");
        bpmEditor.setText ("N/A", false);
        return;
    }

    logLine ("Running BPM detection on stem: " + stem->name + " (index " + juce::String (stemIndex) + ")");

    if (AppAccess::bus() == nullptr)
        return;

    const auto detect = [audio = stem->audio, sampleRate = smode::sampleRateOf (*segments)] (const Worker::Job&)
    { return smode::detectTempo (*audio, sampleRate); };

    analyse<double> (tempoWorker, detect, [this] (std::optional<double> detected)
                     {
                         if (! detected)
                             return;

                         const auto tempo = smode::tempoOrDefault (*detected);
                         logDone ("BPM detected: " + juce::String (tempo, 2));
                         adoptSongTempo (tempo);
                     });
}

/** The song has had this tempo all along, so no undo takes it away: not that of an edit made while it was detected either. */
void SModePage::adoptSongTempo (double songBpm)
{
    applyBpmWithoutUndo (songBpm);

    for (auto* history : { &model()->undoStack, &model()->redoStack })
        for (auto& snapshot : *history)
            snapshot.bpm = model()->bpm;

    invalidateRenders();
}

void SModePage::applyBpm (double newBpm)
{
    pushUndo (isTransposing() ? "BPM transpose" : "BPM change");
    applyBpmWithoutUndo (newBpm);
}

void SModePage::applyBpmWithoutUndo (double newBpm)
{
    showBpm (newBpm);

    if (! isTransposing())
    {
        setModelTempo (newBpm);
        showGridTempo (newBpm);
        logLine ("BPM applied: " + juce::String (newBpm, 2));
    }
    else if (const auto ratio = newBpm / lockedBpm; ratio > 0.0)
    {
        const auto semitones = smode::semitonesForSpeed (ratio);
        logLine ("Grid LOCKED transpose: ratio=" + juce::String (ratio, 4) + " semitones=" + juce::String (semitones));
        editAllEffects ([semitones] (SegmentEffects& effects) { effects.semitones = semitones; });
        repaintStemLanes();
    }
}

void SModePage::showBpm (double newBpm)
{
    bpm = newBpm;
    bpmEditor.setText (describeTempo (bpm), false);
}

void SModePage::setModelTempo (double gridBpm)
{
    if (auto* segments = model())
    {
        const juce::ScopedLock editing (segments->lock);
        segments->bpm = gridBpm;
    }
}

void SModePage::showGridTempo (double gridBpm)
{
    for (auto& lane : stemLanes)
        lane->tempoBpm = gridBpm;

    repaintStemLanes();
}

//==============================================================================
void SModePage::applyTypedBpm()
{
    const auto typed = bpmEditor.getText().getDoubleValue();

    // The field also reports when it loses the focus, with nothing typed or after Return.
    const auto isNew = bpmEditor.getText() != describeTempo (bpm) && typed != bpm;

    if (isNew && smode::slowestBpm <= typed && typed <= smode::fastestBpm)
        applyBpm (typed);
}

void SModePage::toggleGridLock()
{
    pushUndo ("Grid lock");
    gridLocked = ! gridLocked;
    setLook (lockButton, gridLocked ? "LOCKED" : "LOCK", gridLocked ? 0xffb35900 : smode::colours::tempoTool);

    if (gridLocked)
        lockedBpm = bpm;

    logLine ("Grid lock: " + juce::String (gridLocked ? "LOCKED" : "UNLOCKED") + " at " + juce::String (lockedBpm, 2) + " BPM");
}

void SModePage::tapTempo()
{
    if (const auto tempo = smode::addTap (tapTimes, nowMs()))
    {
        applyBpm (*tempo);
        logLine ("Tap tempo: " + juce::String (*tempo, 1) + " BPM (" + juce::String (tapTimes.size()) + " taps)");
    }

    setLook (tapButton, "TAP", 0xff4a9d4a);
    callWhileAliveAfter (tapFlashMs, [this] { setLook (tapButton, "TAP", smode::colours::tempoTool); });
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
                                   const double tempo = payload;
                                   logLine ("host.tempo received: " + juce::String (tempo, 3));

                                   if (0.0 < tempo && tempo <= fastestHostBpm)
                                       applyBpm (tempo);
                               });

    hostBus->publish ("host.tempo.request", {});
    logLine ("DAW sync: subscribed to host.tempo, requested re-publish");
}

} // namespace kv5

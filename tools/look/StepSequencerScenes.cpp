#include "Scene.h"
#include "audio/AudioFileIO.h"
#include "sequencer/PatternSet.h"
#include "sequencer/SequencerControlPanel.h"
#include "sequencer/StepSequencerComponent.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
using namespace kv5;

juce::File writeHit (const juce::File& file, float radiansPerFrame)
{
    juce::AudioBuffer<float> audio (1, 20000);

    for (int frame = 0; frame < audio.getNumSamples(); ++frame)
        audio.setSample (0, frame, std::sin (radiansPerFrame * (float) frame) * std::exp ((float) frame / -5000.0f));

    writeWav (file, audio, 0, audio.getNumSamples(), 44100.0, 16, 1);
    return file;
}

void playBeat (StepSequencerComponent& editor, const TemporaryFolder& folder)
{
    editor.assignChosenSample (0, writeHit (folder.getChildFile ("kick.wav"), 0.01f));
    editor.assignChosenSample (2, writeHit (folder.getChildFile ("hat.wav"), 0.9f));

    PatternSet set;
    set.genre = "drum_and_bass";
    set.basePatterns[DrumCategory::Kick].steps = rowFromText ("x.....x...x.....");
    set.basePatterns[DrumCategory::Snare].steps = rowFromText ("....x.......x...");
    set.basePatterns[DrumCategory::HiHat].steps = rowFromText ("x.x.x.x.x.x.x.x.");
    editor.applyPatternSet (set);

    for (int style = 1; style <= 5; ++style)
    {
        StepData roll;
        roll.rollStyle = (RollStyle) style;
        roll.rollCount = (juce::uint8) (style == 5 ? 16 : style + 1);
        editor.applyRollToCell (3, 9 + style, roll);
    }

    editor.setTempo (174.0);
    editor.toggleRowLock (1);
    editor.toggleRowSolo (2);
    editor.onGetIsPlaying = [] { return true; };
    editor.onGetPlaybackStep = [] { return 4; };
    editor.onGetPlaybackPhase = [] { return 0.2f; };

    auto& waveArea = findWidgets<SequencerControlPanel> (editor).front()->waveDragArea;
    waveArea.startPreparing();
    pumpMessagesUntil ([&] { return waveArea.isReadyToDrag() && editor.isPlaying(); });
}

const Scene stepSequencer ("step-sequencer", [] (Stage& stage)
{
    const TemporaryFolder folder;
    StepSequencerComponent editor;

    const auto shoot = [&] (const char* name, int width, int height)
    {
        editor.setSize (width, height);
        stage.shoot (editor, juce::String ("step-sequencer-") + name);
    };

    shoot ("new", 1068, 112);
    playBeat (editor, folder);
    shoot ("docked", 1068, 112);
    shoot ("lowest", 768, 72);
    shoot ("expanded", 1068, 560);

    editor.setBars (4);

    for (int row = 4; row < 12; ++row)
        editor.addTrackRow (DrumTrack (54, "Percussion " + juce::String (row), DrumCategory::Perc));

    editor.highlightRows ({ 5 });
    findButton (editor, "Actions").onClick();
    shoot ("full", 1068, 600);
    findButton (editor, "Pattern").onClick();
    shoot ("scrolling", 768, 400);
    shoot ("full-docked", 1068, 112);
});
} // namespace

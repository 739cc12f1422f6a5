#include "editor/compact/BufferSource.h"
#include "editor/compact/WaveEditorMainComponent.h"
#include "support/MessageLoop.h"
#include "support/RealtimeGuard.h"
#include "support/RecordedTrace.h"
#include "support/Widgets.h"

namespace
{
using Samples = std::vector<float>;

struct CompactEditorTests : juce::UnitTest
{
    CompactEditorTests() : UnitTest ("CompactEditor", "editor") {}

    void runTest() override
    {
        const RecordedTrace silenced;
        testSource();
        testPanel();
    }

    /** Six frames of one channel from the start. */
    Samples play (kv5::BufferSource& source, int channel = 0)
    {
        juce::AudioBuffer<float> block (2, 6);
        juce::FloatVectorOperations::fill (block.getWritePointer (channel), 99.0f, 6);
        source.setPosition (0.0);
        source.setPlaying (true);

        {
            const RealtimeGuard guard;
            source.getNextAudioBlock (juce::AudioSourceChannelInfo (block));
            expectEquals (guard.numViolations(), 0);
        }

        return { block.getReadPointer (channel), block.getReadPointer (channel) + 6 };
    }

    void testSource()
    {
        beginTest ("the source plays what the trims leave, once or in a loop, with its fades");
        kv5::BufferSource source;
        source.loadStereoData ({ { 1, 2, 3, 4, 5, 6, 7, 8 }, { -1, -2, -3 } }, 8);
        source.setTrimStart (0.25f);
        source.setTrimEnd (0.75f);
        expect (play (source) == Samples { 3, 4, 5, 6, 0, 0 } && ! source.isPlaying() && source.getPosition() == 0.5);
        expect (play (source, 1) == Samples { -3, 0, 0, 0, 0, 0 });

        source.looping = true;
        source.setFadeIn (0.5f);
        source.setFadeOut (0.5f);
        expect (play (source) == Samples { 0, 2, 5, 3, 0, 2 } && source.isPlaying());

        beginTest ("a shorter processed sound and crossed trims are not read beyond their ends");
        source.setProcessedBuffer (juce::AudioBuffer<float> (1, 1));
        source.useProcessed = true;
        expect (play (source) == Samples (6));
        source.useProcessed = false;
        source.setTrimStart (1.0f);
        expect (play (source) == Samples (6) && ! source.isPlaying());
    }

    void testPanel()
    {
        beginTest ("a drag selects from the press, in either direction");
        kv5::WaveEditorMainComponent panel;
        auto& viewer = *findWidgets<kv5::WaveEditorWaveformViewer> (panel).at (0);
        panel.loadMonoAudio (Samples (1000, -0.5f), 1000, "Sound");
        expect (viewer.displayData == Samples (800, 0.5f));
        panel.setSize (408, 200);
        viewer.mouseDown (mouseEventAt (viewer, { 300, 10 }));
        viewer.mouseDrag (mouseEventAt (viewer, { 200, 10 }));
        viewer.mouseDrag (mouseEventAt (viewer, { 100, 10 }));
        expect (panel.playPosition == 0.75 && panel.selectionStart == 0.25 && panel.selectionEnd == 0.75);

        beginTest ("zoom and view start map pixels to time");
        viewer.setZoomLevel (4.0);
        viewer.setViewStart (0.5);
        expect (viewer.pixelToTime (200) == 0.625 && viewer.timeToPixel (0.625) == 200);
        viewer.mouseWheelMove (mouseEventAt (viewer, {}), { 0.0f, 1000.0f, false, false, false });
        expectEquals (viewer.zoomLevel, 100.0);

        beginTest ("the playhead runs to the end and returns, and its highlight fades");
        panel.setPlayPosition (0.92);
        panel.setPlaying (true);
        panel.timerCallback();
        expect (panel.playing && viewer.gradientAlpha_ == 1.0f);
        panel.timerCallback();
        expect (! panel.playing && panel.playPosition == 0.0);
        expect (pumpMessagesUntil ([&] { return viewer.gradientAlpha_ == 0.0f; }));
    }
};

CompactEditorTests compactEditorTests;
} // namespace

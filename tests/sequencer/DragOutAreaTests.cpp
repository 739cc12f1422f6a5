#include "audio/AudioFormats.h"
#include "sequencer/MidiDragArea.h"
#include "sequencer/WaveDragArea.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
using namespace kv5;
using Audio = std::unique_ptr<juce::AudioBuffer<float>>;

Audio renderLoudMix (double& sampleRate, const std::function<void (float)>&)
{
    sampleRate = 48000.0;
    auto audio = std::make_unique<juce::AudioBuffer<float>> (2, 44100);
    audio->clear();
    audio->setSample (0, 0, 2.0f);
    audio->setSample (1, 0, 1.0f);
    return audio;
}

void clickAndWait (WaveDragArea& area)
{
    area.mouseDown (mouseEventAt (area, {}));
    pumpMessagesUntil ([&] { return area.getState() != WaveDragArea::State::Rendering; });
}

struct DragOutAreaTests : juce::UnitTest
{
    DragOutAreaTests() : UnitTest ("DragOutArea", "sequencer") {}

    void runTest() override
    {
        const TemporaryFolder folder;

        beginTest ("a press starts one drag, from five pixels on");
        {
            const auto file = folder.getChildFile ("beat.mid");
            file.create();

            MidiDragArea area;
            auto numDrags = 0;
            area.performDrag = [&] (const juce::File& dragged) { numDrags += dragged == file; };
            area.setMidiFilePath (file.getFullPathName());
            const auto press = mouseEventAt (area, {});

            for (const auto& [pixels, expected] : { std::pair (4, 0), std::pair (5, 1), std::pair (30, 1) })
            {
                area.mouseDrag (press.withNewPosition (juce::Point (pixels, 0)));
                expectEquals (numDrags, expected);
            }
        }

        beginTest ("a click renders a file that doesn't clip, which can be saved and lasts until the content changes");
        {
            WaveDragArea area;
            juce::StringArray calls;
            area.onRenderPattern = renderLoudMix;
            area.onBeforeRender = [&] { calls.add ("before"); };

            clickAndWait (area);
            expect (calls.isEmpty() && ! area.isReadyToDrag(), "rendered without content");

            area.setHasContent (true);
            clickAndWait (area);
            clickAndWait (area);
            expect (area.isReadyToDrag() && calls.size() == 1);
            expect (area.getPreparedFile().getFileName().matchesWildcard ("kv5_pattern_*.wav", false));

            const auto saved = folder.getChildFile ("beat.wav");
            area.savePreparedFileTo (folder.getChildFile ("beat.txt"));
            expect (pumpMessagesUntil ([&] { return saved.existsAsFile(); }));

            const auto reader = openAudioFile (saved);
            expect (reader != nullptr && reader->sampleRate == 48000.0 && reader->numChannels == 2 && reader->bitsPerSample == 16
                    && reader->lengthInSamples == 44100);

            juce::AudioBuffer<float> start (2, 1);
            expect (reader->read (&start, 0, 1, 0, true, true));
            expectWithinAbsoluteError (start.getSample (0, 0), 0.95f, 0.001f);
            expectWithinAbsoluteError (start.getSample (1, 0), 0.475f, 0.001f);

            const auto first = area.getPreparedFile();
            area.invalidate();
            expect (area.getState() == WaveDragArea::State::Idle && ! area.isReadyToDrag());

            clickAndWait (area);
            expect (area.isReadyToDrag() && ! first.exists(), "old renders pile up");
        }

        beginTest ("a render that fails leaves the area idle");
        for (const auto throws : { false, true })
        {
            WaveDragArea area;
            area.setHasContent (true);
            area.onRenderPattern = [throws] (double&, auto) { return throws ? throw std::bad_alloc() : Audio(); };
            clickAndWait (area);
            expect (area.getState() == WaveDragArea::State::Idle);
        }

        beginTest ("an area may go while it renders");
        {
            auto area = std::make_unique<WaveDragArea>();
            area->onRenderPattern = renderLoudMix;
            area->startPreparing();
            area.reset();
            expect (deliverPostedMessages());
        }
    }
};

DragOutAreaTests dragOutAreaTests;
} // namespace

#include "audio/AudioFileIO.h"
#include "support/RecordedLog.h"
#include "support/SModeFixture.h"

namespace kv5
{
namespace
{
constexpr auto& levels = SModeFixture::levels;
constexpr auto beat = SModeFixture::beat;

struct SModeExportTests : juce::UnitTest
{
    SModeExportTests() : UnitTest ("SModeExport", "pages") {}

    void runTest() override
    {
        testSegments();
        testLanes();
        testHeardIsWritten();
    }

    /** Reads the file and deletes it. */
    static juce::AudioBuffer<float> take (const juce::File& file)
    {
        auto loaded = readWholeFile (file).value();
        file.deleteFile();
        return std::move (loaded.buffer);
    }

    juce::AudioBuffer<float> takeDragged (SModeFixture& f, const juce::String& fileName)
    {
        expect (pumpMessagesUntil ([&] { return ! f.dragged.isEmpty(); }));
        expect (f.dragged.size() == 1 && juce::File (f.dragged[0]).getFileName() == fileName);
        return take (std::exchange (f.dragged, {})[0]);
    }

    /** The level in the middle of each of the first beats. */
    void expectBeats (const juce::AudioBuffer<float>& audio, int numBeats, const std::vector<float>& expected)
    {
        expectEquals (audio.getNumSamples(), numBeats * beat);

        for (size_t i = 0; i < expected.size(); ++i)
            expectWithinAbsoluteError (audio.getSample (1, (int) i * beat + beat / 2), expected[i], 1.0e-4f);
    }

    void testSegments()
    {
        beginTest ("a segment is dragged out under its note's name, faded unless that is switched off");
        RecordedLog log;
        SModeFixture f;
        f.loadSong();
        f.click ("Auto: Beat");
        f.model.assignMidiNote (2, 2, 37);

        f.stemLane (2).onSegmentDragOut (2, 2);
        const auto faded = takeDragged (f, "Drums_C#2_seg2.wav");
        expectBeats (faded, 1, { levels[2] });
        expectWithinAbsoluteError (faded.getSample (0, 22), levels[2] / 4, 1.0e-5f);
        expectWithinAbsoluteError (faded.getSample (0, beat - 1), levels[2] / 88, 1.0e-5f);

        f.click ("Fade");
        f.stemLane (1).onSegmentDragOut (1, 3);
        expectWithinAbsoluteError (takeDragged (f, "Bass_3_seg3.wav").getSample (0, 0), levels[1], 1.0e-5f);
        f.click ("Fade");

        beginTest ("of the selected ones only those are dragged that have audio and could be written");
        f.model.addSegment (3, 10 * beat, 11 * beat);

        for (const auto& [stem, index] : { std::pair { 0, 0 }, { 1, 1 }, { 3, 4 } })
            f.model.getSegment (stem, index)->selected = true;

        f.model.stems[0].name = juce::String::repeatedString ("x", 300); // longer than a file's may be
        f.stemLane (0).onSegmentDragOut (0, 0);
        f.stemLane (0).onMultiSegmentDragOut (0, 0);
        expectBeats (takeDragged (f, "Bass_1_seg1.wav"), 1, { levels[1] });
        expect (log.count ("Multi-drag-out: 1 file(s)") == 1 && log.count ("Drag-out WAV ready") == 2);

        beginTest ("a drag leaves the file of an earlier one alone, which another program may be playing");
        f.stemLane (1).onSegmentDragOut (1, 1);
        expect (pumpMessagesUntil ([&] { return ! f.dragged.isEmpty(); }));
        const juce::File first (std::exchange (f.dragged, {})[0]);
        f.stemLane (1).onSegmentDragOut (1, 1);
        takeDragged (f, "Bass_1_seg1_2.wav");
        take (first);
    }

    void testLanes()
    {
        beginTest ("the arrangement is the unmuted lanes as they were when it was asked for");
        SModeFixture f;
        f.loadSong (2 * beat);
        f.click ("+ SEQ");
        f.click ("+ SEQ");

        for (int stem = 0; stem < 4; ++stem)
            f.model.addSegment (stem, 0, 2 * beat);

        auto quiet = f.slot (1, 0, 3);
        quiet.velocity = 0.5f;
        f.arrange (0, { f.slot (2, 3, 1), f.slot (0, 0, 1), f.slot (3, 7, 2) });
        f.arrange (1, { quiet });
        f.arrange (2, { f.slot (3, 1, 1) });
        f.lanes()[0]->numBars = f.lanes()[1]->numBars = 2;
        f.lanes()[2]->muted = true;

        const auto areas = findWidgets<WaveDragArea> (*f.page);
        auto& footer = **std::find_if (areas.begin(), areas.end(), [&] (auto* area) { return area->getParentComponent() == f.page.get(); });
        footer.startPreparing();
        f.lanes()[1]->muted = true;
        expect (pumpMessagesUntil ([&] { return footer.isReadyToDrag(); }));
        expectBeats (take (footer.getPreparedFile()), 8, { levels[0] + levels[1] / 2, levels[1] / 2, 0.0f, levels[2], 0.0f, 0.0f, 0.0f, levels[3] });

        beginTest ("a lane's own render takes no notice of its mute, and neither file outlasts an edit");
        auto& own = f.lanes()[2]->dragArea;
        own.startPreparing();
        expect (pumpMessagesUntil ([&] { return own.isReadyToDrag(); }));
        expectBeats (take (own.getPreparedFile()), 16, { 0.0f, levels[3], 0.0f });
        f.click ("R");
        expect (! footer.isReadyToDrag() && ! own.isReadyToDrag());

        beginTest ("end to end the slots follow in the order of their cells, each faded");
        f.page->dragSequencerAsWav();
        const auto chain = takeDragged (f, "KV5_Sequencer_Export.wav");
        expectBeats (chain, 7, { levels[0], levels[2], levels[3], levels[1] / 2, levels[1] / 2, 0.0f, levels[3] });
        expectEquals (chain.getSample (0, beat), 0.0f);

        f.lanes()[0]->muted = true;
        auto sampleRate = 0.0;
        expect (footer.onRenderPattern (sampleRate, {}) == nullptr && sampleRate == 44100.0);
    }

    void testHeardIsWritten()
    {
        const std::pair<const char*, void (*) (PatternSlot&)> edits[] { { "plain", [] (auto&) {} },
                                                                        { "reversed", [] (auto& s) { s.reverse = true; } },
                                                                        { "pitched", [] (auto& s) { s.pitch = 3.0f; } },
                                                                        { "faster", [] (auto& s) { s.speed = 2.0f; } } };

        for (const auto& [name, edit] : edits)
        {
            beginTest (juce::String ("a lane, Play All and both files have the same samples, without a click: ") + name);
            SModeFixture f;
            f.loadSong (beat);
            f.setAudio (0, beat, [] (int frame) { return 0.5f + 0.5f * (float) frame / beat; });
            f.click ("Auto: Beat");

            auto slot = f.slot (0, 0, 1);
            edit (slot);
            f.arrange (0, { slot });

            const auto hear = [&]
            {
                juce::AudioBuffer<float> output (2, beat);
                output.clear();
                f.midi.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
                return std::vector<float> (output.getReadPointer (0), output.getReadPointer (0) + beat);
            };

            f.page->playSequencerLane (0);
            const auto alone = hear();
            f.midi.stopAllVoices();
            f.listen();
            f.page->playAllLanesSimultaneous();
            expect (hear() == alone);

            for (auto* area : findWidgets<WaveDragArea> (*f.page))
            {
                auto sampleRate = 0.0;
                const auto file = area->onRenderPattern (sampleRate, {});
                const auto* samples = file->getReadPointer (0);
                expect (std::equal (alone.begin(), alone.end(), samples));
                expect (samples[0] == 0.0f && std::equal (samples, samples + beat, samples + 1, [] (float a, float b) { return std::abs (a - b) < 0.02f; }));
            }
        }
    }
};

SModeExportTests sModeExportTests;
} // namespace
} // namespace kv5

#include "pages/smode/SlotRender.h"
#include "support/Stems.h"

namespace
{
using namespace kv5;
using smode::SlotRender;

juce::String leftChannelOf (const juce::AudioBuffer<float>& audio)
{
    juce::StringArray samples;

    for (int frame = 0; frame < audio.getNumSamples(); ++frame)
        samples.add (juce::String::formatted ("%g", audio.getSample (0, frame)));

    return samples.joinIntoString (" ");
}

struct SlotRenderTests : juce::UnitTest
{
    SlotRenderTests() : UnitTest ("SlotRender", "pages") {}

    void runTest() override
    {
        SModeSegmentModel model;
        addStem (model, "Ramp", 10, [] (int frame) { return (float) frame; }).segments = { { 2, 6 }, { 8, 99 }, { -9, 0 } };

        const auto resolve = [&] (void (*edit) (PatternSlot&))
        {
            PatternSlot slot { 0, 0, 'A', false };
            edit (slot);
            return SlotRender::resolve (model, slot);
        };

        beginTest ("a lane's slot fills its cells of four frames; an audition lasts as long as its audio");
        const std::tuple<void (*) (PatternSlot&), const char*, const char*> cases[] {
            { [] (auto& s) { s.segmentIndex = 1; }, "8 9 0 0", "8 9" },
            { [] (auto& s) { s.trimStart = 0.25f, s.trimEnd = 0.75f; }, "3 4 0 0", "3 4" },
            { [] (auto& s) { s.trimStart = 1.0f, s.trimEnd = 0.0f; }, "5 0 0 0", "5" },
            { [] (auto& s) { s.cellSpan = 2, s.speed = 1.005f, s.velocity = 0.995f, s.pitch = 0.05f; }, "2 3 4 5 0 0 0 0", "2 3 4 5" },
            { [] (auto& s) { s.cellSpan = 2, s.speed = 2.0f; }, "2 4 0 0 0 0 0 0", "2 4" },
            { [] (auto& s) { s.speed = 0.5f; }, "2 2.5 3 3.5", "2 2.5 3 3.5 4 4.5 5 5" },
            { [] (auto& s) { s.segmentIndex = 1, s.reverse = true, s.velocity = 0.5f; }, "0 0 4.5 4", "4.5 4" },
            { [] (auto& s) { s.pitch = 12.0f, s.reverse = true; }, "5 3 0 0", "4 2" },
            { [] (auto& s) { s.pitch = -12.0f; }, "2 2.5 3 3.5", "2 2.5 3 3.5 4 4.5 5 5" }
        };

        for (const auto& [edit, inLane, auditioned] : cases)
        {
            expectEquals (leftChannelOf (*resolve (edit)->renderCells (4.0, 0)), juce::String (inLane));
            expectEquals (leftChannelOf (*resolve (edit)->renderForAudition()), juce::String (auditioned));
        }

        beginTest ("nothing comes of a slot without audio or length");
        expect (! resolve ([] (auto& s) { s.empty = true; }) && ! resolve ([] (auto& s) { s.segmentIndex = 2; })
                && ! resolve ([] (auto& s) { s.stemIndex = 1; }));
        expect (resolve ([] (auto& s) { s.cellSpan = 0; })->renderCells (4.0, 0) == nullptr);

        beginTest ("the fades lie where the audio begins and ends, also when the model has lost the stem");
        const auto render = resolve ([] (auto& s) { s.cellSpan = 2, s.reverse = true; });
        model.clear();
        expectEquals (leftChannelOf (*render->renderCells (4.0, 2)), juce::String ("0 0 0 0 0 2 3 1"));
    }
};

SlotRenderTests slotRenderTests;
} // namespace

#include "pages/browser/markings/SampleMarkings.h"

namespace kv5
{

struct SampleMarkingsTests : juce::UnitTest
{
    SampleMarkingsTests() : UnitTest ("SampleMarkings", "pages") {}

    void runTest() override
    {
        SampleMarkings markings;
        const juce::File a ("/a.wav"), b ("/b.wav"), c ("/c.wav"), copy ("/copy.wav"), copyOfC ("/c copy.wav");
        SampleAnalysis crash;
        crash.subType = DrumAnalyzer::DrumSubType::Crash;
        crash.colour = juce::Colours::blue;

        const auto describe = [&] (const juce::File& file)
        {
            const auto& path = file.getFullPathName();
            return juce::String (DrumMapping::getCategoryName (markings.categoryOf (path))) + (markings.isManual (path) ? " by hand " : " ")
                   + markings.findColour (path).value_or (juce::Colour()).toDisplayString (false);
        };

        beginTest ("the hand goes before the confident model, and that before the analysis");
        markings.rememberAnalysis (a.getFullPathName(), crash);
        markings.rememberLearned (a.getFullPathName(), LearnedCategory { DrumCategory::Snare, 0.4f, false });
        expectEquals<juce::String> (describe (a), "Cymbal 0000FF");
        expect (markings.rememberLearned (a.getFullPathName(), LearnedCategory { DrumCategory::Snare, 0.9f, true }));
        expectEquals<juce::String> (describe (a), "Snare 0000FF");
        markings.setManualCategory (a.getFullPathName(), DrumCategory::Tom, juce::Colours::red);
        markings.rememberAnalysis (a.getFullPathName(), crash);
        expectEquals<juce::String> (describe (a), "Tom by hand FF0000");
        markings.setManualCategory (a.getFullPathName(), DrumCategory::Other, {});
        expectEquals<juce::String> (describe (a), "Snare 0000FF");

        beginTest ("all follows moved files, also to where another one lay, and copies get what the hand gave");
        markings.setManualCategory (a.getFullPathName(), DrumCategory::Tom, juce::Colours::red);
        markings.rememberAnalysis (b.getFullPathName(), crash);

        for (const auto& left : { c, copyOfC }) // by deleted files
            markings.setManualCategory (left.getFullPathName(), DrumCategory::Kick, juce::Colours::lime);

        markings.follow ({ { a, b }, { b, c } });
        markings.copyMarkings (b, copy);
        markings.copyMarkings (c, copyOfC);

        for (const auto& [file, expected] : { std::pair (a, "Other 000000"), { b, "Tom by hand FF0000" }, { c, "Cymbal 0000FF" }, { copy, "Tom by hand FF0000" }, { copyOfC, "Other 0000FF" } })
            expectEquals<juce::String> (describe (file), expected);

        beginTest ("the shared store is written again only when an analysis is forgotten");
        markings.setAnalysesUnsaved (false);
        markings.forgetPredecessorOf (copy.getFullPathName());
        expect (! markings.setAnalysesUnsaved (false));
        markings.forgetPredecessorOf (c.getFullPathName());
        expect (markings.setAnalysesUnsaved (false));
    }
};

static SampleMarkingsTests sampleMarkingsTests;

} // namespace kv5

#include "classification/DrumCategory.h"
#include "classification/HitTags.h"

namespace kv5
{

struct DrumCategoryTests : juce::UnitTest
{
    DrumCategoryTests() : UnitTest ("DrumCategory", "classification") {}

    void runTest() override
    {
        using namespace DrumMapping;

        beginTest ("every name, label and key parses back to its category");
        for (int value = 0; value <= (int) DrumCategory::Discard; ++value)
            for (const auto textOf : { getCategoryName, getCategoryLabel, getCategoryKey })
                expectEquals ((int) getCategoryFromName (textOf ((DrumCategory) value)), value);

        beginTest ("parsing knows short forms and trims nothing");
        expect (getCategoryFromName ("Hh") == DrumCategory::HiHat);
        expect (getCategoryFromName ("CL") == DrumCategory::Clap);
        expect (getCategoryFromName ("crash") == DrumCategory::Cymbal);

        for (const auto* text : { "", " kick", "kick ", "Hi Hat", "808" })
            expect (getCategoryFromName (text) == DrumCategory::Unknown, text);

        beginTest ("values that a damaged file may hold have a look");
        for (int value : { -1, 13 })
        {
            expect (! isCategory (value));
            expectEquals (juce::String (getCategoryName ((DrumCategory) value)), juce::String ("Unknown"));
            expect (getCategoryColour ((DrumCategory) value) == juce::Colours::white);
            expectEquals (juce::String (getSuggestedCategoryName ((SuggestedCategory) value)), juce::String ("???"));
            expect (getSuggestedCategoryColour ((SuggestedCategory) value) == juce::Colour (0xff666666));
        }

        beginTest ("tag texts");
        const std::tuple<ml::HitTags, juce::String, juce::String> tagTexts[] = {
            { 0x0000, "?", "?" },      { 0x0041, "K&CL", "K&CL" }, { 0x00ff, "K&S&H&C&P&R&CL&T", "K&S&H&C&P&R&CL&T" },
            { 0x0200, "CUSTOM", "?" }, { 0x0201, "CUSTOM", "K" },  { 0x0301, "DISCARD", "DISCARD" },
        };

        for (const auto& [tags, plain, compound] : tagTexts)
        {
            expectEquals (ml::getTagString (tags), plain);
            expectEquals (ml::getCompoundTagString (tags), compound);
        }
    }
};

static DrumCategoryTests drumCategoryTests;

} // namespace kv5

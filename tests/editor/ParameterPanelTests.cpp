#include "editor/ParameterCatalogue.h"
#include "editor/ParameterFramework.h"
#include "support/Widgets.h"

namespace
{
using namespace kv4juce;

struct ParameterPanelTests : juce::UnitTest
{
    ParameterPanelTests() : UnitTest ("ParameterPanel", "editor") {}

    void runTest() override
    {
        testValues();
        testLayout();
    }

    void testValues()
    {
        beginTest ("a value is snapped, shown and reported once, before the call returns");
        ParameterPanel panel;
        std::vector<std::pair<juce::String, float>> reports;
        panel.onParameterChanged = [&] (const juce::String& id, float value) { reports.emplace_back (id, value); };
        panel.loadEffect ("Reverse", { { "time", "Time", ParameterType::Slider, 0.0f, 100.0f, 1.0f, 0.25f, "ms", {} },
                                       { "gain", "Gain", ParameterType::Knob, -24.0f, 24.0f, 3.0f, 0.01f, "dB", {} },
                                       { "feed", "Feed", ParameterType::Knob, -1.0f, 1.0f, 0.0f, 0.01f, "%", {} },
                                       { "sync", "Sync", ParameterType::Toggle, 0.0f, 1.0f, 0.0f, 1.0f, "", {} },
                                       { "mode", "Mode", ParameterType::Dropdown, 0.0f, 2.0f, 0.0f, 1.0f, "", { "Full", "Region" } } });
        expect (reports.empty());

        const struct { const char* id; float given, held; const char* text; } cases[] {
            { "time", 12.3f, 12.25f, "12.25 ms" }, { "time", 500.0f, 100.0f, "100.00 ms" }, { "gain", 0.0f, 0.0f, "0.00 dB" },
            { "sync", 0.5f, 1.0f, "ON" },          { "sync", 0.49f, 0.0f, "OFF" },          { "mode", 1.9f, 1.0f, "Region" },
            { "feed", 1.0f, 1.0f, "100 %" },       { "feed", -0.29f, -0.29f, "-29 %" }
        };

        for (const auto& [id, given, held, text] : cases)
        {
            reports.clear();
            panel.setParameterValue (id, given);
            panel.setParameterValue (id, given);
            panel.setParameterValue ("unknown", given);

            expect (reports.size() == 1 && reports[0].first == id && reports[0].second == panel.getParameterValue (id), text);
            expectWithinAbsoluteError (panel.getParameterValue (id), held, 1.0e-5f);
            expect (hasVisibleLabel (panel, text), text);
        }

        beginTest ("clearing leaves the hint alone");
        expectEquals (findWidgets<ParameterGroup> (panel).at (0)->title, juce::String ("REVERSE PARAMETERS"));
        panel.clearEffect();
        expect (findWidgets<ParameterControl> (panel).empty() && findWidgets<ParameterGroup> (panel).size() == 1);
    }

    void testLayout()
    {
        beginTest ("the number of parameters chooses the grid");
        ParameterPanel panel;
        panel.setSize (824, 324);

        for (const auto& [numParameters, numColumns] : { std::pair (2, 2), { 4, 2 }, { 5, 3 }, { 8, 4 }, { 9, 1 } })
        {
            panel.loadEffect ("", std::vector<ParameterSpec> ((size_t) numParameters));
            const auto controls = findWidgets<ParameterControl> (panel);
            expectEquals ((int) std::count_if (controls.begin(), controls.end(), [] (auto* control) { return control->getY() == 42; }), numColumns);
        }

        beginTest ("every control of every effect can be used in a low panel");
        panel.setSize (700, 120);

        for (const auto& effect : parameterCatalogue())
        {
            panel.loadEffect (effect.effectType, effect.parameters);

            for (auto* control : findWidgets<ParameterControl> (panel))
                expect (control->getChildComponent (0)->getHeight() >= 20 && control->getParentComponent()->getLocalBounds().contains (control->getBounds()),
                        effect.effectType + " " + control->id);
        }
    }
};

ParameterPanelTests parameterPanelTests;
} // namespace

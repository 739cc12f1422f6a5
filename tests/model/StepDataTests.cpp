#include "model/StepData.h"

namespace
{

struct StepDataTests : juce::UnitTest
{
    StepDataTests() : UnitTest ("StepData", "model") {}

    static juce::String throughJson (const juce::String& json)
    {
        return juce::JSON::toString (kv5::StepData::fromVar (juce::JSON::parse (json)).toVar(), true);
    }

    void runTest() override
    {
        beginTest ("a stored step reads back, with defaults for what is missing or makes no sense");

        const auto full = R"({"active": true, "velocity": 0.0, "pitchOffset": -3, "pan": 0.5, "rollStyle": 3, "rollCount": 4, )"
                          R"("velocityShape": 2, "rollIntensity": 0.25, "sourceStepCount": 32})";
        const auto defaults = R"({"active": false, "velocity": 1.0, "pitchOffset": 0, "pan": 0.0, "rollStyle": 0, "rollCount": 1, )"
                              R"("velocityShape": 0, "rollIntensity": 1.0, "sourceStepCount": 16})";

        expectEquals (throughJson (full), juce::String (full));
        expectEquals (throughJson ("{}"), juce::String (defaults));
        expectEquals (throughJson ("7"), juce::String (defaults));
        expectEquals (throughJson (R"({"rollCount": 256, "sourceStepCount": 0})"), juce::String (defaults));
    }
};

StepDataTests stepDataTests;

} // namespace

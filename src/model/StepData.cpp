#include "model/StepData.h"

namespace kv5
{

juce::var StepData::toVar() const
{
    auto object = std::make_unique<juce::DynamicObject>();
    object->setProperty ("active", active);
    object->setProperty ("velocity", (double) velocity);
    object->setProperty ("pitchOffset", pitchOffset);
    object->setProperty ("pan", (double) pan);
    object->setProperty ("rollStyle", (int) rollStyle);
    object->setProperty ("rollCount", (int) rollCount);
    object->setProperty ("velocityShape", (int) velocityShape);
    object->setProperty ("rollIntensity", (double) rollIntensity);
    object->setProperty ("sourceStepCount", (int) sourceStepCount);
    return object.release();
}

StepData StepData::fromVar (const juce::var& value)
{
    if (! value.isObject())
        return {};

    const auto number = [&value] (const char* key, float fallback) { return (float) value.getProperty (key, fallback); };
    const auto byte = [&value] (const char* key) { return (juce::uint8) (int) value.getProperty (key, 0); };

    // A step can't have no hit, and a grid can't have no step.
    const auto positiveByte = [&byte] (const char* key, juce::uint8 fallback) { return byte (key) != 0 ? byte (key) : fallback; };

    StepData step;
    step.active = value.getProperty ("active", false);
    step.velocity = number ("velocity", step.velocity);
    step.pitchOffset = value.getProperty ("pitchOffset", 0);
    step.pan = number ("pan", step.pan);
    step.rollStyle = (RollStyle) byte ("rollStyle");
    step.rollCount = positiveByte ("rollCount", step.rollCount);
    step.velocityShape = (VelocityShape) byte ("velocityShape");
    step.rollIntensity = number ("rollIntensity", step.rollIntensity);
    step.sourceStepCount = positiveByte ("sourceStepCount", step.sourceStepCount);
    return step;
}

} // namespace kv5

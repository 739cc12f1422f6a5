#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Times a glow that rises and falls once after each long pause. */
class AttentionPulse
{
public:
    static constexpr int lengthMs = 1200, pauseMs = 10000;

    /** Lets that much time pass and returns the glow, from 0 to 1. */
    float advance (int elapsedMs) noexcept;

private:
    int positionMs = -1; // in the pause
    int pausedMs = 0;
};

/** A text button that can glow green to draw the eye. */
class PulsingTextButton : public juce::TextButton
{
public:
    using juce::TextButton::TextButton;

    /** From 0, an ordinary button, to 1. */
    void setPulseLevel (float newLevel);

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

private:
    float pulseLevel = 0.0f;
};

} // namespace kv5

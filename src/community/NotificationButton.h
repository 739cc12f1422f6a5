#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The title bar's round button for news about the program's version: an information mark, or a pulsing arrow while a newer version is known. */
class NotificationButton : public juce::Button,
                           private juce::Timer
{
public:
    enum Mode
    {
        UpToDate = 0,
        UpdateAvailable = 1
    };

    NotificationButton();

    void setMode (Mode newMode);

    void paintButton (juce::Graphics&, bool highlighted, bool down) override;

private:
    void timerCallback() override;
    void paintInformationMark (juce::Graphics&, juce::Rectangle<float> ring, bool highlighted, bool down) const;
    void paintPulsingArrow (juce::Graphics&, juce::Rectangle<float> ring, bool highlighted, bool down) const;

    Mode mode = UpToDate;
    float pulsePhase = 0.0f; // radians
};

} // namespace kv5

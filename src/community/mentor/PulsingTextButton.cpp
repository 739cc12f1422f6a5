#include "community/mentor/PulsingTextButton.h"

namespace kv5
{

float AttentionPulse::advance (int elapsedMs) noexcept
{
    if (positionMs < 0)
    {
        pausedMs += elapsedMs;

        if (pausedMs >= pauseMs)
            positionMs = 0;

        return 0.0f;
    }

    positionMs += elapsedMs;

    if (positionMs < lengthMs)
        return std::sin ((float) positionMs * juce::MathConstants<float>::pi / (float) lengthMs);

    *this = {};
    return 0.0f;
}

void PulsingTextButton::setPulseLevel (float newLevel)
{
    newLevel = juce::jlimit (0.0f, 1.0f, newLevel);

    if (std::abs (newLevel - pulseLevel) >= 0.001f)
    {
        pulseLevel = newLevel;
        repaint();
    }
}

void PulsingTextButton::paintButton (juce::Graphics& g, bool highlighted, bool down)
{
    if (pulseLevel <= 0.0f || ! isEnabled())
    {
        juce::TextButton::paintButton (g, highlighted, down);
        return;
    }

    constexpr auto radius = 4.0f;
    const juce::Colour green (0xff4caf50);
    const auto bounds = getLocalBounds().toFloat();

    g.setGradientFill (juce::ColourGradient::vertical (juce::Colour (0xff3a3a3a).interpolatedWith (green, pulseLevel),
                                                       juce::Colour (0xff2a2a2a).interpolatedWith (juce::Colour (0xff66bb6a), pulseLevel), bounds));
    g.fillRoundedRectangle (bounds, radius);

    g.setColour (green.withAlpha (pulseLevel * 0.6f));
    g.drawRoundedRectangle (bounds.reduced (0.5f), radius, 1.2f);

    g.setColour (juce::Colours::white);
    g.setFont (juce::Font (14.0f, juce::Font::bold));
    g.drawFittedText (getButtonText(), getLocalBounds(), juce::Justification::centred, 1);

    if (highlighted || down)
    {
        g.setColour (juce::Colours::white.withAlpha (down ? 0.12f : 0.06f));
        g.fillRoundedRectangle (bounds, radius);
    }
}

} // namespace kv5

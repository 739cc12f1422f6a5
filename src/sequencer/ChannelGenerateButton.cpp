#include "sequencer/ChannelGenerateButton.h"

#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[ChannelGenerateButton] " };
constexpr float cornerSize = 3.0f;
} // namespace

ChannelGenerateButton::ChannelGenerateButton (int row, DrumCategory category, std::function<void (int)> onGenerate)
    : row_ (row), category_ (category), onGenerate_ (std::move (onGenerate))
{
    setRepaintsOnMouseActivity (true);
}

void ChannelGenerateButton::paint (juce::Graphics& g)
{
    const auto face = getLocalBounds().toFloat().reduced (1.0f);

    g.setColour (juce::Colour (hovered_ ? 0xff3a3a3a : 0xff252525));
    g.fillRoundedRectangle (face, cornerSize);

    if (hovered_)
    {
        g.setColour (juce::Colours::cyan.withAlpha (0.6f));
        g.drawRoundedRectangle (face, cornerSize, 1.0f);
    }

    g.setColour (hovered_ ? juce::Colours::cyan : juce::Colours::whitesmoke.withAlpha (0.7f));
    g.setFont (juce::Font (12.0f, juce::Font::bold));
    g.drawText ("G", face, juce::Justification::centred);
}

void ChannelGenerateButton::mouseDown (const juce::MouseEvent& event)
{
    if (! event.mods.isLeftButtonDown() || ! onGenerate_)
        return;

    logLine ("Generate clicked for row " + juce::String (row_) + " (category " + juce::String ((int) category_) + ")");

    // A copy, because the editor may rebuild its buttons inside the call.
    const auto generate = onGenerate_;
    generate (row_);
}

} // namespace kv5

#include "community/chat/EmojiPicker.h"
#include "community/CommunityLook.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr int numColumns = 8, cellSize = 32, topMargin = 6;

constexpr const char* emoji[] {
    "😀", "😁", "😂", "😃", "😄", "😅", "😆", "😉",
    "😊", "😍", "😎", "😏", "😭", "😱", "😳", "🤔",
    "👍", "👎", "👏", "🙌", "🔥", "✨", "💯", "💪",
    "🎵", "🎶", "🎤", "🎧", "🥁", "🥂", "🔊", "🔉",
    "❤️", "💜", "🖤", "💙", "✅", "❌", "👀", "💬"
};

constexpr int numEmoji = (int) std::size (emoji);
} // namespace

EmojiPicker::EmojiPicker()
{
    setSize (280, 200);
}

juce::Rectangle<int> EmojiPicker::getCell (int index) const
{
    const auto left = (getWidth() - numColumns * cellSize) / 2;
    return { left + cellSize * (index % numColumns), topMargin + cellSize * (index / numColumns), cellSize, cellSize };
}

void EmojiPicker::paint (juce::Graphics& g)
{
    g.fillAll (communityLook::band);
    g.setColour (communityLook::cyan);
    g.drawRect (getLocalBounds(), 2);
    g.setFont (juce::Font (20.0f));

    for (int i = 0; i < numEmoji; ++i)
    {
        if (getCell (i).contains (mousePosition_))
        {
            g.setColour (juce::Colour (0xff333333));
            g.fillRect (getCell (i));
        }

        g.setColour (communityLook::white);
        g.drawText (utf8 (emoji[i]), getCell (i), juce::Justification::centred, false);
    }
}

void EmojiPicker::mouseMove (const juce::MouseEvent& event)
{
    mousePosition_ = event.getPosition();
    repaint();
}

void EmojiPicker::mouseDown (const juce::MouseEvent& event)
{
    for (int i = 0; i < numEmoji; ++i)
        if (getCell (i).contains (event.getPosition()))
            return juce::NullCheckedInvocation::invoke (onEmojiSelected, utf8 (emoji[i]));
}

} // namespace kv5

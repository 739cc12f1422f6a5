#include "community/chat/ChatMessageList.h"
#include "community/CommunityLook.h"
#include "ui/TextWidth.h"

namespace kv5
{

namespace
{
namespace look = communityLook;
using chatProtocol::MessageType;

constexpr int maxLines = 10;
constexpr int maxCharacters = 2000; // more than the lines hold; laying out all that a server can send would stall the window
constexpr int nameRowHeight = 16, nameRowGap = 2;
constexpr int gapBetweenBubbles = 4;
constexpr float contentFontHeight = 14.0f;
constexpr float narrowestLetters = 0.9f; // left to itself the framework would narrow them to 0.7 rather than begin a new line
const juce::Colour staffColour { 0xffaa55ff };

struct BodyStyle
{
    juce::uint32 argb;
    int justification;
    int numLines;
};

BodyStyle bodyStyleOf (MessageType type)
{
    switch (type)
    {
        case MessageType::Leave: return { 0xffff8800, juce::Justification::centredLeft, 2 };
        case MessageType::Join: return { 0xff00ff00, juce::Justification::centredLeft, 2 };
        case MessageType::System: return { 0xff888888, juce::Justification::centred, 3 };
        case MessageType::Text:
        case MessageType::Moderator: break;
    }

    return { 0xffffffff, juce::Justification::topLeft, maxLines };
}

juce::String bodyOf (MessageType type, const juce::String& name, const juce::String& content)
{
    switch (type)
    {
        case MessageType::Leave: return name + " left the chat";
        case MessageType::Join: return name + " joined the chat";
        case MessageType::System: return "-- " + content + " --";
        case MessageType::Text:
        case MessageType::Moderator: break;
    }

    return content;
}

/** Something the chat says, not a person. */
bool isNotice (MessageType type)
{
    return type == MessageType::System || type == MessageType::Join || type == MessageType::Leave;
}

juce::String shortened (const std::string& text)
{
    return juce::String (text).substring (0, maxCharacters);
}
} // namespace

MessageBubble::MessageBubble (const chatProtocol::ChatMessage& message, bool own)
    : id_ (message.id),
      type_ (message.type),
      name_ (shortened (message.displayName)),
      content_ (shortened (message.content)),
      body_ (bodyOf (type_, name_, content_)),
      time_ (juce::Time (toEpochMs (message.timestamp)).formatted ("%H:%M")),
      isOwn_ (own),
      isStaff_ (message.isStaff)
{
    setSize (0, 50);
}

void MessageBubble::setWidth (int width)
{
    const auto textWidth = std::max (1, (int) (0.75f * (float) width) - 40);

    juce::GlyphArrangement glyphs;
    glyphs.addFittedText (juce::Font (contentFontHeight), content_, 0.0f, 0.0f, (float) textWidth, 1000.0f, juce::Justification::topLeft, maxLines);

    const auto textHeight = (int) glyphs.getBoundingBox (0, -1, true).getBottom();
    setSize (width, std::max (40, textHeight + 35 + (isNotice (type_) ? 0 : nameRowHeight + nameRowGap)));
}

void MessageBubble::paint (juce::Graphics& g)
{
    paintFrame (g);
    auto area = getLocalBounds().reduced (14, 8);

    if (! isNotice (type_))
    {
        paintNameRow (g, area.removeFromTop (nameRowHeight));
        area.removeFromTop (nameRowGap);
    }

    const auto style = bodyStyleOf (type_);
    g.setFont (juce::Font (contentFontHeight));
    g.setColour (juce::Colour (style.argb));
    g.drawFittedText (body_, area, style.justification, style.numLines, narrowestLetters);

    g.setFont (11.0f);
    g.setColour (juce::Colour (0xff666666));
    g.drawText (time_, area.withY (getHeight() - 18).withHeight (12), juce::Justification::bottomRight, true);
}

void MessageBubble::paintFrame (juce::Graphics& g) const
{
    const auto [fill, outline] = [this]() -> std::pair<juce::Colour, juce::Colour>
    {
        if (isNotice (type_))
            return { look::band, juce::Colour (0xff444444) };

        if (isStaff_)
            return { juce::Colour (0xff2a1a3a), staffColour };

        if (isOwn_)
            return { juce::Colour (0xff1a3a5a), look::cyan.withAlpha (0.3f) };

        return { look::face, look::cyan.withAlpha (0.2f) };
    }();

    const auto frame = getLocalBounds().reduced (4, 2).toFloat();
    g.setColour (fill);
    g.fillRoundedRectangle (frame, 8.0f);
    g.setColour (outline);
    g.drawRoundedRectangle (frame, 8.0f, isStaff_ ? 2.0f : 1.0f);
}

void MessageBubble::paintNameRow (juce::Graphics& g, juce::Rectangle<int> row) const
{
    auto nameColour = isOwn_ ? juce::Colour (0xff88ccff) : look::cyan;

    if (isStaff_)
    {
        const juce::String mark ("[DEV]");
        const juce::Font font (10.0f, juce::Font::bold);
        const auto badge = row.removeFromLeft (getTextWidth (font, mark) + 8);
        row.removeFromLeft (4);

        g.setColour (staffColour);
        g.fillRoundedRectangle (badge.reduced (1).toFloat(), 3.0f);
        g.setColour (look::white);
        g.setFont (font);
        g.drawText (mark, badge, juce::Justification::centred);
        nameColour = staffColour;
    }

    g.setColour (nameColour);
    g.setFont (juce::Font (13.0f, juce::Font::bold));
    g.drawText (name_, row, juce::Justification::topLeft, true);
}

//==============================================================================
void MessageListComponent::addMessages (const std::vector<chatProtocol::ChatMessage>& messages)
{
    const auto numThatFit = std::min ((int) messages.size(), maxBubbles);

    for (auto message = messages.end() - numThatFit; message != messages.end(); ++message)
        if (std::none_of (bubbles_.begin(), bubbles_.end(), [&] (auto* bubble) { return bubble->getMessageId() == message->id; }))
            addAndMakeVisible (bubbles_.add (new MessageBubble (*message, message->isOwnMessage)));

    bubbles_.removeRange (0, bubbles_.size() - maxBubbles);
    updateLayout (getWidth());
}

void MessageListComponent::updateLayout (int width)
{
    if (width <= 0)
        return;

    contentHeight_ = gapBetweenBubbles;

    for (auto* bubble : bubbles_)
    {
        if (bubble->getWidth() != width)
            bubble->setWidth (width);

        bubble->setTopLeftPosition (0, contentHeight_);
        contentHeight_ += bubble->getHeight() + gapBetweenBubbles;
    }

    setSize (width, std::max (contentHeight_, 10));
}

void MessageListComponent::clearMessages()
{
    bubbles_.clear();
    contentHeight_ = 0;
    setSize (getWidth(), 10);
}

} // namespace kv5

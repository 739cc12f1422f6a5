#pragma once

#include "community/chat/ChatProtocol.h"

namespace kv5
{

/** Draws one message of the chat. */
class MessageBubble : public juce::Component
{
public:
    MessageBubble (const chatProtocol::ChatMessage& message, bool own);

    juce::int64 getMessageId() const noexcept { return id_; }

    /** Takes that width and the height that the text then needs. */
    void setWidth (int width);

    void paint (juce::Graphics&) override;

private:
    void paintFrame (juce::Graphics&) const;
    void paintNameRow (juce::Graphics&, juce::Rectangle<int> row) const;

    const juce::int64 id_;
    const chatProtocol::MessageType type_;
    const juce::String name_, content_, body_, time_;
    const bool isOwn_, isStaff_;
};

/** The column of bubbles. Shows a message once, however often it arrives, and lets go of the oldest when it grows long. */
class MessageListComponent : public juce::Component
{
public:
    static constexpr int maxBubbles = 500;

    void addMessages (const std::vector<chatProtocol::ChatMessage>&);
    void updateLayout (int width);
    void clearMessages();

    int getContentHeight() const noexcept { return contentHeight_; }

private:
    juce::OwnedArray<MessageBubble> bubbles_;
    int contentHeight_ = 0;
};

} // namespace kv5

#pragma once

#include "community/WallClock.h"

/** How the chat server is asked, and what its answers mean. Texts are UTF-8. */
namespace kv5::chatProtocol
{

enum class MessageType
{
    Text = 0,
    System,
    Join,
    Leave,
    Moderator
};

struct ChatMessage
{
    juce::int64 id = 0; ///< Grows with time.
    std::string displayName;
    std::string content;
    MessageType type = MessageType::Text;
    WallTime timestamp;
    bool isOwnMessage = false;
    bool isStaff = false;
};

struct HttpResult
{
    bool success = false;
    int statusCode = 0; ///< 0 when no whole answer arrived.
    juce::var data;
    std::string error;
};

/** Blocks until the answer is there or shouldStop returns true. The token may be empty.
    Succeeds only with a JSON answer that holds no "error".
*/
HttpResult get (const juce::String& address, const std::string& token, const std::function<bool()>& shouldStop);

/** The same, but a good status is all it takes to succeed. */
HttpResult post (const juce::String& address, const juce::var& body, const std::string& token, const std::function<bool()>& shouldStop);

/** The user's own messages are told by the e-mail address, which may be empty. */
ChatMessage parseMessage (const juce::var& value, const std::string& ownEmail);

/** Leaves out what has no id. */
std::vector<ChatMessage> parseMessages (const juce::var& value, const std::string& ownEmail);

} // namespace kv5::chatProtocol

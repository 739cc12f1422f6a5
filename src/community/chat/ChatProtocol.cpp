#include "community/chat/ChatProtocol.h"
#include "community/Endpoints.h"
#include "community/HttpRequest.h"
#include "core/ErrorText.h"
#include "core/Json.h"
#include "core/TaggedLog.h"

namespace kv5::chatProtocol
{

namespace
{
constexpr TaggedLog logLine { "[ChatService]" };
constexpr int requestTimeoutMs = 8000;

constexpr std::pair<const char*, MessageType> typeWords[] { { "system", MessageType::System },
                                                            { "join", MessageType::Join },
                                                            { "leave", MessageType::Leave },
                                                            { "moderator", MessageType::Moderator } };

/** The text of the first of the keys that the object has, also where that is empty. */
std::optional<juce::String> firstPresent (const juce::var& object, std::initializer_list<const char*> keys)
{
    for (const auto* key : keys)
        if (object.hasProperty (key))
            return object[key].toString();

    return {};
}

HttpResult interpret (const HttpResponse& response, const char* errorForNoAnswer)
{
    if (! response.arrived())
        return { false, 0, {}, errorForNoAnswer };

    // A web page comes from somebody in between, who wants a sign-in first; the server has got nothing.
    if (response.statusCode / 100 == 2 && response.text().trimStart().startsWithChar ('<'))
        return { false, response.statusCode, {}, "Invalid JSON response" };

    const auto body = parseJson (response.text());

    if (response.statusCode / 100 == 2)
        return { true, response.statusCode, body, {} };

    const auto reason = firstPresent (body, { "detail", "error" }).value_or (juce::String());
    return { false, response.statusCode, {}, reason.isNotEmpty() ? reason.toStdString() : "HTTP " + std::to_string (response.statusCode) };
}

HttpResult exchange (HttpRequest& request, const std::string& token, const char* errorForNoAnswer, const std::function<bool()>& shouldStop)
{
    try
    {
        request.withTimeout (requestTimeoutMs).withHeader ("Accept", "application/json");

        if (! token.empty())
            request.withHeader ("Authorization", "Bearer " + token);

        return interpret (request.send (shouldStop), errorForNoAnswer);
    }
    catch (const std::exception& error)
    {
        logLine (" HTTP error: " + describeError (error));
        return { false, 0, {}, describeError (error).toStdString() };
    }
}
} // namespace

HttpResult get (const juce::String& address, const std::string& token, const std::function<bool()>& shouldStop)
{
    logLine (" HTTP GET: " + address);
    logLine (token.empty() ? "   WARNING: No auth token available" : "   Auth token present (length: " + std::to_string (token.size()) + ")");

    HttpRequest request (address);
    const auto result = exchange (request, token, "Network error or connection failed", shouldStop);
    logLine ("   Response status: " + juce::String (result.statusCode));

    if (! result.success)
        logLine ("   ERROR: " + (result.statusCode == 0 ? "Failed to connect" : result.error));
    else if (result.data.isVoid())
        return { false, result.statusCode, {}, "Invalid JSON response" };
    else if (const auto error = firstPresent (result.data, { "error" }))
        return { false, result.statusCode, result.data, error->toStdString() };

    return result;
}

HttpResult post (const juce::String& address, const juce::var& body, const std::string& token, const std::function<bool()>& shouldStop)
{
    logLine (" HTTP POST: " + address);
    logLine (token.empty() ? "   WARNING: No auth token for POST" : "   Auth token present");

    HttpRequest request (address);
    request.withHeader ("Content-Type", "application/json").withBody (juce::JSON::toString (body));
    return exchange (request, token, "Failed to connect", shouldStop);
}

ChatMessage parseMessage (const juce::var& value, const std::string& ownEmail)
{
    ChatMessage message;

    if (! isJsonObject (value))
        return message;

    const auto sender = value["user_email"].toString();

    message.id = (juce::int64) value["id"];
    message.displayName = firstPresent (value, { "user_display_name", "username" }).value_or (sender.upToFirstOccurrenceOf ("@", false, false)).toStdString();
    message.content = firstPresent (value, { "content", "message_text" }).value_or (juce::String()).toStdString();

    for (const auto& [word, type] : typeWords)
        if (value["message_type"].toString().toLowerCase() == word)
            message.type = type;

    if (const auto createdAt = firstPresent (value, { "created_at" }))
        message.timestamp = parseWallTime (*createdAt).value_or (std::chrono::system_clock::now());

    message.isStaff = message.type == MessageType::Moderator || sender.toLowerCase() == Endpoints::staffAddress();
    message.isOwnMessage = ! ownEmail.empty() && sender.toLowerCase() == juce::String (ownEmail).toLowerCase();
    return message;
}

std::vector<ChatMessage> parseMessages (const juce::var& value, const std::string& ownEmail)
{
    std::vector<ChatMessage> messages;

    for (const auto& element : jsonElements (value))
        if (auto message = parseMessage (element, ownEmail); message.id > 0)
            messages.push_back (std::move (message));

    return messages;
}

} // namespace kv5::chatProtocol

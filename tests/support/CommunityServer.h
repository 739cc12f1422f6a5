#pragma once

#include "core/Json.h"
#include "support/LoopbackServer.h"

/** Plays the account, chat and update server on the loopback address. Whoever opens its sign-in page is signed in. */
class CommunityServer
{
public:
    static constexpr auto token = "secret+token/1";
    static constexpr auto email = "ada@studio.example";

    juce::String address() const { return server.address(); }

    /** Asked first, on the server's thread. What it returns is sent in place of the answer: for no bytes, the server hangs. */
    using Mischief = std::function<std::optional<std::string> (const juce::String& request)>;

    void setMischief (Mischief newMischief)
    {
        const std::lock_guard lock (mutex);
        mischief = std::move (newMischief);
    }

    /** From now on, for the requests that begin so. */
    void answerWith (const juce::String& beginning, const std::string& bytes)
    {
        setMischief ([=] (const juce::String& request) { return request.startsWith (beginning) ? std::optional (bytes) : std::nullopt; });
    }

    /** With the next id, unless one is given. */
    void addMessage (const juce::String& sender, const juce::String& content, const juce::String& type = "text", int id = 0)
    {
        const std::lock_guard lock (mutex);
        lastId = id > 0 ? id : lastId + 1;

        messages.add (kv5::jsonObject ({ { "id", lastId },
                                         { "user_email", sender },
                                         { "username", sender == email && ! nickname.isVoid() ? nickname.toString() : sender.upToFirstOccurrenceOf ("@", false, false) },
                                         { "content", content },
                                         { "message_type", type },
                                         { "created_at", juce::Time::getCurrentTime().toISO8601 (true) } }));
    }

    /** One of every kind of message. */
    void addConversation()
    {
        addMessage ("server@studio.example", "Welcome to the community chat", "system");
        addMessage ("mo@studio.example", "", "join");
        addMessage ("mo@studio.example", "How do you keep the tail of a snare when slicing? Mine are all cut short, and the loop then sounds "
                                         "as if it went through a gate. I tried the expander, but it only makes the ghost notes vanish as well.");
        addMessage (email, "Try a longer release before you slice");
        addMessage ("lea@studio.example", "A new version is on its way.", "moderator");
        addMessage ("mo@studio.example", "", "leave");
    }

    /** Their first lines, without the protocol's version: "GET /api/chat/nickname". */
    juce::StringArray getRequests() const
    {
        const std::lock_guard lock (mutex);
        return requests;
    }

private:
    static std::string json (std::initializer_list<juce::NamedValueSet::NamedValue> properties, int status = 200)
    {
        return LoopbackServer::answer (juce::JSON::toString (kv5::jsonObject (properties)).toStdString(), status);
    }

    static juce::String parameter (const juce::String& line, const juce::String& name)
    {
        return line.fromFirstOccurrenceOf (name + "=", false, false).upToFirstOccurrenceOf ("&", false, false);
    }

    static std::string signIn (const juce::String& line)
    {
        const auto callback = "http://127.0.0.1:" + parameter (line, "callback_port") + "/callback?state=" + parameter (line, "state")
                            + "&success=true&token=" + juce::URL::addEscapeChars (token, true) + "&email=" + juce::URL::addEscapeChars (email, true);

        return "HTTP/1.1 302 Found\r\nConnection: close\r\nContent-Length: 0\r\nLocation: " + callback.toStdString() + "\r\n\r\n";
    }

    std::string respond (const juce::String& request)
    {
        const auto line = request.upToFirstOccurrenceOf (" HTTP/", false, false);
        std::unique_lock lock (mutex);
        requests.add (line);
        const auto meddle = mischief;
        lock.unlock();

        if (const auto bytes = meddle != nullptr ? meddle (request) : std::nullopt)
            return *bytes;

        if (line.startsWith ("GET /auth/app-login?"))
            return signIn (line);

        if (line.startsWith ("GET /api/update/check?"))
            return json ({ { "update_available", true },
                           { "latest_version", "99.0.0" },
                           { "download_url", address() + "/community" },
                           { "release_date", "2030-01-01" },
                           { "changes", juce::StringArray { "Faster slicing", "More patterns" } } });

        if (line == "GET /api/community/slides") // a slide without a link is the way into the chat
            return json ({ { "slides", juce::Array { kv5::jsonObject ({ { "title", "COMMUNITY CHAT" }, { "subtitle", "Click to join" }, { "showText", true } }) } } });

        if (line == "GET /community")
            return LoopbackServer::answer ("<!DOCTYPE html><h1>Korvane Community</h1>");

        if (! line.contains (" /api/chat/"))
            return json ({ { "detail", "Not found" } }, 404);

        if (! request.contains ("\r\nAuthorization: Bearer " + juce::String (token) + "\r\n"))
            return json ({ { "detail", "Not signed in" } }, 401);

        return serveChat (line, kv5::parseJson (request.fromFirstOccurrenceOf ("\r\n\r\n", false, false)));
    }

    std::string serveChat (const juce::String& line, const juce::var& body)
    {
        const juce::StringArray online { "ada", "mo" };

        if (line == "POST /api/chat/send" && (int) body["room_id"] == 1)
        {
            addMessage (email, body["content"]);
            return json ({});
        }

        const std::lock_guard lock (mutex);

        if (line.startsWith ("GET /api/chat/history?"))
        {
            auto wanted = messages;
            wanted.removeIf ([afterId = parameter (line, "after_id").getIntValue()] (const juce::var& message) { return (int) message["id"] <= afterId; });

            if (line.contains ("limit="))
                wanted.removeRange (0, wanted.size() - parameter (line, "limit").getIntValue());

            return json ({ { "messages", wanted }, { "online_count", online.size() }, { "online_users", online } });
        }

        if (line == "GET /api/chat/users/online")
            return json ({ { "count", online.size() }, { "users", online } });

        if (line == "GET /api/chat/nickname")
            return json ({ { "nickname", nickname } });

        if (line != "POST /api/chat/nickname")
            return json ({ { "detail", "Bad request" } }, 400);

        if (body["nickname"] == "mo")
            return json ({ { "success", false }, { "error", "That nickname is taken" } });

        nickname = body["nickname"];
        return json ({ { "success", true } });
    }

    mutable std::mutex mutex;
    Mischief mischief;
    juce::StringArray requests;
    juce::Array<juce::var> messages;
    juce::var nickname;
    int lastId = 0;
    LoopbackServer server { [this] (const juce::String& request) { return respond (request); } };
};

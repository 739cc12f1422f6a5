#include "community/chat/ChatService.h"
#include "community/account/AccountSession.h"
#include "community/Endpoints.h"
#include "core/AppAccess.h"
#include "core/Json.h"
#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[ChatService]" };

constexpr int minPollingIntervalMs = 1000, maxPollingIntervalMs = 30000;
constexpr size_t maxCachedMessages = 200;
constexpr int unauthorised = 401;

constexpr auto latestHistoryPath = "/api/chat/history?limit=50";
constexpr auto historyAfterPath = "/api/chat/history?after_id=";
constexpr auto sendPath = "/api/chat/send";
constexpr auto nicknamePath = "/api/chat/nickname";
constexpr auto onlineUsersPath = "/api/chat/users/online";

AccountSession* findAccount()
{
    return AppAccess::service<AccountSession> ("account");
}

std::string getAuthToken()
{
    const auto* account = findAccount();
    return account != nullptr ? account->getAccessToken() : std::string();
}

/** A missing token is no obstacle: it is the server that says whether it wants one. */
bool isAuthenticated()
{
    if (findAccount() == nullptr)
        logLine (" isAuthenticated: no account service");
    else if (! getAuthToken().empty())
        logLine (" isAuthenticated: has access token");

    return findAccount() != nullptr;
}

/** The holder may be waiting for a server that hangs, so the wait can be given up. The lock is not owned then,
    and no request gets past the same stop check.
*/
std::unique_lock<std::timed_mutex> waitForTurn (std::timed_mutex& mutex, const ChatService::StopCheck& shouldStop)
{
    std::unique_lock turn (mutex, std::defer_lock);

    while (! shouldStop() && ! turn.try_lock_until (std::chrono::system_clock::now() + std::chrono::milliseconds (10)))
    {
    }

    return turn;
}

juce::int64 highestId (const std::vector<ChatService::ChatMessage>& messages, juce::int64 soFar)
{
    for (const auto& message : messages)
        soFar = std::max (soFar, message.id);

    return soFar;
}
} // namespace

/** The callback is read again when the call runs, and is not locked while it does. */
template <class Callback, class Call>
void ChatService::post (const Callback& member, Call call)
{
    if (copyOf (member) == nullptr)
        return;

    callAsyncWhileAlive (liveness_, [this, &member, call]
                         {
                             if (const auto callback = copyOf (member))
                                 call (callback);
                         });
}

ChatService::ChatService (EventBus& bus) : bus_ (bus)
{
    logLine (" === CONSTRUCTOR START ===");
    serverUrl_ = Endpoints::server().toStdString();
    logLine (" === CONSTRUCTOR END ===");
}

ChatService::~ChatService()
{
    logLine (" === DESTRUCTOR START ===");
    shutdown();
    logLine (" === DESTRUCTOR END ===");
}

void ChatService::initialise()
{
    logLine (" === INITIALISE START ===");
    isShutDown_ = false;

    if (const auto* account = findAccount())
        setServerUrl (account->getServerUrl());

    logLine (" === INITIALISE END ===");
}

void ChatService::shutdown()
{
    logLine (" === SHUTDOWN START ===");
    disconnect();
    isShutDown_ = true;
    poller_.reset();

    setMessageCallback (nullptr);
    setStatusCallback (nullptr);
    setPresenceCallback (nullptr);
    setNicknameCallback (nullptr);
    logLine (" === SHUTDOWN END ===");
}

void ChatService::setServerUrl (const std::string& url)
{
    store (serverUrl_, url);
    logLine (" Server URL set to: " + url);
}

//==============================================================================
void ChatService::connect (const StopCheck& shouldStop)
{
    logLine (" === connect START ===");
    const auto connection = beginConnection (orShutdown (shouldStop));

    if (! connection || ! updateConnectionStatus (*connection, ConnectionStatus::Connecting, "Connecting to chat..."))
    {
        logLine ("   Already connected or connecting");
        return;
    }

    if (! isAuthenticated())
    {
        logLine ("   Not authenticated - auth required");
        updateConnectionStatus (*connection, ConnectionStatus::AuthRequired, "Please sign in to use chat");
        return;
    }

    const auto isGivenUp = orShutdown ([&] { return connection_ != *connection || (shouldStop && shouldStop()); });

    if (fetchHistory (*connection, isGivenUp) && updateConnectionStatus (*connection, ConnectionStatus::Connected, "Connected"))
    {
        startPolling (*connection);
        fetchNickname (isGivenUp);
    }

    logLine (" === connect END ===");
}

void ChatService::disconnect()
{
    logLine (" === disconnect START ===");
    const auto none = endConnection();
    stopPolling (none);
    updateConnectionStatus (none, ConnectionStatus::Disconnected, "Disconnected");
    logLine (" === disconnect END ===");
}

std::optional<ChatService::ConnectionNumber> ChatService::beginConnection (const StopCheck& shouldStop)
{
    // Asked under the lock, so that a caller who is told to stop before a disconnect() can't connect after it.
    const std::lock_guard lock (stateMutex_);

    if (shouldStop() || isConnected() || connectionStatus_ == ConnectionStatus::Connecting)
        return {};

    return ++connection_;
}

ChatService::ConnectionNumber ChatService::endConnection()
{
    const std::lock_guard lock (stateMutex_);
    return ++connection_;
}

bool ChatService::updateConnectionStatus (ConnectionNumber connection, ConnectionStatus status, const std::string& message)
{
    {
        const std::lock_guard lock (stateMutex_);

        if (connection != connection_ || connectionStatus_.exchange (status) == status)
            return false;

        post (statusCallback_, [status, message] (auto& callback) { callback (status, message); }); // in the order of the changes
    }

    logLine (" Status changed to: " + std::to_string ((int) status) + " - " + message);
    bus_.publish ("chat.status", makePayload ({ { "status", (int) status },
                                                { "message", juce::String (message) },
                                                { "connected", status == ConnectionStatus::Connected } }));
    return true;
}

bool ChatService::fetchHistory (ConnectionNumber connection, const StopCheck& shouldStop)
{
    logLine (" === fetchHistory START ===");
    const auto [result, messages] = loadHistory (shouldStop);

    if (! result.success)
    {
        logLine ("   FAILED: " + result.error);

        if (result.statusCode == unauthorised)
            updateConnectionStatus (connection, ConnectionStatus::AuthRequired, "Please sign in");
        else
            updateConnectionStatus (connection, ConnectionStatus::Error, result.error);

        return false;
    }

    if (result.data.hasProperty ("messages"))
    {
        logLine ("   Loaded " + std::to_string (messages.size()) + " messages");
        notifyNewMessages (messages);
    }

    logLine (" === fetchHistory END ===");
    return true;
}

ChatService::News ChatService::loadHistory (const StopCheck& shouldStop)
{
    const auto turn = waitForTurn (pollMutex_, shouldStop);
    News news { httpGet (latestHistoryPath, shouldStop), {} };

    if (news.result.success && news.result.data.hasProperty ("messages"))
    {
        news.messages = chatProtocol::parseMessages (news.result.data["messages"], getCurrentUserEmail());

        const std::lock_guard lock (valuesMutex_);
        recentMessages_ = news.messages;
        lastMessageId_ = highestId (news.messages, lastMessageId_);
    }

    return news;
}

void ChatService::fetchNickname (const StopCheck& shouldStop)
{
    logLine (" === fetchNickname START ===");
    const auto result = httpGet (nicknamePath, shouldStop);

    if (! result.success || ! isJsonObject (result.data))
    {
        logLine ("   ERROR: Failed to fetch nickname");
    }
    else if (result.data.hasProperty ("nickname"))
    {
        const auto& nickname = result.data["nickname"];
        store (nickname_, nickname.toString().toStdString());
        logLine (nickname.isVoid() ? juce::String ("   No nickname set") : "   Nickname: " + nickname.toString());

        if (! nickname.isVoid())
            notifyNickname();
    }

    logLine (" === fetchNickname END ===");
}

//==============================================================================
void ChatService::startPolling (ConnectionNumber connection)
{
    logLine (" === startPolling START ===");
    std::unique_lock lock (stateMutex_);

    if (connection != connection_)
        return;

    const auto intervalMs = pollingIntervalMs_;
    polling_ = true;
    startTimer (intervalMs);
    lock.unlock();

    logLine ("   Polling started with interval: " + std::to_string (intervalMs) + "ms");
    logLine (" === startPolling END ===");
}

void ChatService::stopPolling (ConnectionNumber connection)
{
    logLine (" === stopPolling START ===");

    if (const std::lock_guard lock (stateMutex_); connection == connection_)
    {
        polling_ = false;
        stopTimer();
    }

    logLine (" === stopPolling END ===");
}

void ChatService::setPollingInterval (int milliseconds)
{
    const auto intervalMs = juce::jlimit (minPollingIntervalMs, maxPollingIntervalMs, milliseconds);
    logLine (" Polling interval set to: " + std::to_string (intervalMs) + "ms");

    const std::lock_guard lock (stateMutex_);
    pollingIntervalMs_ = intervalMs;

    if (polling_)
        startTimer (intervalMs);
}

void ChatService::timerCallback()
{
    if (! poller_)
        poller_.emplace ("ChatPoll");

    if (! poller_->isBusy())
        poller_->add ([this] (const Worker::Job&) { pollMessages(); });
}

void ChatService::pollMessages (const StopCheck& shouldStop)
{
    const auto connection = connection_.load();

    if (! polling_ || ! isConnected())
        return;

    const auto [result, messages] = loadNewMessages (orShutdown (shouldStop));

    if (result.statusCode == 0)
        logLine (" Network error during poll");

    if (result.statusCode == unauthorised)
    {
        stopPolling (connection); // first, because who hears of the status may connect again
        updateConnectionStatus (connection, ConnectionStatus::AuthRequired, "Session expired");
    }

    if (! messages.empty())
        notifyNewMessages (messages);

    if (result.success && result.data.hasProperty ("online_count"))
        notifyPresenceUpdate (result.data["online_count"], result.data["online_users"]);
}

ChatService::News ChatService::loadNewMessages (const StopCheck& shouldStop)
{
    // Two polls that asked with the same id would both bring the same messages.
    const auto turn = waitForTurn (pollMutex_, shouldStop);
    const auto lastId = copyOf (lastMessageId_);

    logLine (" Polling messages (since ID: " + std::to_string (lastId) + ")");
    News news { httpGet (lastId < 1 ? latestHistoryPath : historyAfterPath + std::to_string (lastId), shouldStop), {} };

    if (news.result.success)
        news.messages = chatProtocol::parseMessages (news.result.data["messages"], getCurrentUserEmail());

    const std::lock_guard lock (valuesMutex_);
    recentMessages_.insert (recentMessages_.end(), news.messages.begin(), news.messages.end());
    lastMessageId_ = highestId (news.messages, lastMessageId_);

    if (recentMessages_.size() > maxCachedMessages)
        recentMessages_.erase (recentMessages_.begin(), recentMessages_.end() - maxCachedMessages);

    return news;
}

void ChatService::pollPresence (const StopCheck& shouldStop)
{
    if (! polling_ || ! isConnected())
        return;

    if (const auto result = httpGet (onlineUsersPath, orShutdown (shouldStop)); result.success && result.data.hasProperty ("count"))
        notifyPresenceUpdate (result.data["count"], result.data["users"]);
}

//==============================================================================
bool ChatService::sendMessage (const std::string& content, const StopCheck& shouldStop)
{
    logLine (" === sendMessage START ===");
    logLine ("   Content length: " + std::to_string (content.size()));

    if (const auto reason = findReasonToRefuse (content); ! reason.empty())
    {
        logLine ("   ERROR: " + reason);
        return false;
    }

    const auto result = httpPost (sendPath, jsonObject ({ { "content", juce::String (content) }, { "room_id", 1 } }), orShutdown (shouldStop));

    if (result.success)
    {
        sendHistory_.record (content, std::chrono::steady_clock::now());
        pollMessages (shouldStop); // so that the user sees the message at once
    }
    else
    {
        logLine (" Send failed: " + result.error);
    }

    logLine (juce::String (" === sendMessage END === result: ") + (result.success ? "SUCCESS" : "FAILED"));
    return result.success;
}

std::string ChatService::findReasonToRefuse (const std::string& content) const
{
    if (! isConnected())
        return "Not connected";

    if (std::string error; ! validateContent (content, error))
        return error;

    if (isDuplicate (content))
        return "Duplicate message blocked";

    return checkRateLimit() ? "" : "Rate limited";
}

bool ChatService::isDuplicate (const std::string& content) const
{
    return sendHistory_.isDuplicate (content, std::chrono::steady_clock::now());
}

bool ChatService::checkRateLimit() const
{
    return sendHistory_.checkRateLimit (std::chrono::steady_clock::now());
}

bool ChatService::setNickname (const std::string& nickname, std::string& error, const StopCheck& shouldStop)
{
    logLine (" === setNickname START ===");
    logLine ("   Nickname: " + nickname);

    if (! chatRules::validateNickname (nickname, error))
        return false;

    const auto result = httpPost (nicknamePath, jsonObject ({ { "nickname", juce::String (nickname) } }), orShutdown (shouldStop));

    if (! result.success || ! isJsonObject (result.data))
    {
        error = result.error.empty() ? "Failed to set nickname" : result.error;
    }
    else if (result.data["success"])
    {
        store (nickname_, nickname);
        logLine ("   Nickname set successfully");
        notifyNickname();
        logLine (" === setNickname END === SUCCESS");
        return true;
    }
    else if (result.data.hasProperty ("error"))
    {
        error = result.data["error"].toString().toStdString();
    }

    logLine (" === setNickname END === FAILED: " + error);
    return false;
}

std::string ChatService::getNickname() const
{
    return copyOf (nickname_);
}

std::vector<ChatService::ChatMessage> ChatService::getRecentMessages (int count) const
{
    const std::lock_guard lock (valuesMutex_);
    return { recentMessages_.end() - juce::jlimit (0, (int) recentMessages_.size(), count), recentMessages_.end() };
}

std::string ChatService::getCurrentUserEmail() const
{
    const auto* account = findAccount();
    return account != nullptr ? account->getSignedInEmail() : std::string();
}

std::string ChatService::getCurrentUsername() const
{
    const auto email = getCurrentUserEmail();
    return email.substr (0, email.find ('@'));
}

//==============================================================================
ChatService::HttpResult ChatService::httpGet (const std::string& path, const StopCheck& shouldStop)
{
    const auto turn = waitForTurn (httpMutex_, shouldStop);
    return chatProtocol::get (copyOf (serverUrl_) + path, getAuthToken(), shouldStop);
}

ChatService::HttpResult ChatService::httpPost (const std::string& path, const juce::var& body, const StopCheck& shouldStop)
{
    const auto turn = waitForTurn (httpMutex_, shouldStop);
    return chatProtocol::post (copyOf (serverUrl_) + path, body, getAuthToken(), shouldStop);
}

ChatService::StopCheck ChatService::orShutdown (const StopCheck& shouldStop) const
{
    return [this, shouldStop] { return isShutDown_ || (shouldStop && shouldStop()); };
}

void ChatService::notifyNewMessages (const std::vector<ChatMessage>& messages)
{
    post (messageCallback_, [messages] (auto& callback) { callback (messages); });
    bus_.publish ("chat.messages", (int) messages.size());
}

void ChatService::notifyPresenceUpdate (int count, const juce::var& names)
{
    std::vector<std::string> onlineUsers;

    for (const auto& name : jsonElements (names))
        onlineUsers.push_back (name.toString().toStdString());

    onlineUserCount_ = count;
    post (presenceCallback_, [count, onlineUsers] (auto& callback) { callback (count, onlineUsers); });
    bus_.publish ("chat.presence", count);
}

void ChatService::notifyNickname()
{
    post (nicknameCallback_, [this] (auto& callback) { callback (getNickname()); });
}

} // namespace kv5

#pragma once

#include "community/chat/ChatProtocol.h"
#include "community/chat/ChatRules.h"
#include "core/EventBus.h"
#include "core/Liveness.h"
#include "core/ServiceRegistry.h"
#include "core/Worker.h"

namespace kv5
{

/** The client of the community chat: connects, asks for news while connected, and sends what passes the rules.

    Created, initialised and shut down on the message thread; everything else may be called on any thread. The functions
    that take a StopCheck wait for the server, so they belong on a worker; they give up when it returns true or the
    service shuts down. Publishes "chat.status", "chat.messages" and "chat.presence" on the thread that caused them,
    with no lock held.
*/
class ChatService final : public IService,
                          private juce::Timer
{
public:
    enum class ConnectionStatus
    {
        Disconnected = 0,
        Connecting,
        Connected,
        AuthRequired,
        Error
    };

    using ChatMessage = chatProtocol::ChatMessage;
    using MessageType = chatProtocol::MessageType;
    using HttpResult = chatProtocol::HttpResult;
    using StopCheck = std::function<bool()>;

    explicit ChatService (EventBus&);
    ~ChatService() override;

    void initialise() override;
    void shutdown() override;

    void setServerUrl (const std::string& url);

    //==============================================================================
    /** Loads the history and, when that has worked, starts polling and asks for the nickname. */
    void connect (const StopCheck& shouldStop = {});

    /** Doesn't wait, and wins over a connect() that is still at work. */
    void disconnect();

    ConnectionStatus getConnectionStatus() const noexcept { return connectionStatus_; }
    bool isConnected() const noexcept { return connectionStatus_ == ConnectionStatus::Connected; }

    bool isPolling() const noexcept { return polling_; }
    void setPollingInterval (int milliseconds);

    /** Both do nothing unless connected. Who is online also comes with the messages. */
    void pollMessages (const StopCheck& shouldStop = {});
    void pollPresence (const StopCheck& shouldStop = {});

    //==============================================================================
    bool sendMessage (const std::string& content, const StopCheck& shouldStop = {});

    bool validateContent (const std::string& content, std::string& error) const { return chatRules::validateContent (content, error); }
    bool isDuplicate (const std::string& content) const;
    bool checkRateLimit() const;

    /** The error stays as it was when the server refuses without giving a reason. */
    bool setNickname (const std::string& nickname, std::string& error, const StopCheck& shouldStop = {});
    std::string getNickname() const;

    /** The newest ones, oldest first. */
    std::vector<ChatMessage> getRecentMessages (int count) const;
    int getOnlineUserCount() const noexcept { return onlineUserCount_; }

    std::string getCurrentUserEmail() const;
    std::string getCurrentUsername() const;

    //==============================================================================
    /** The callbacks run on the message thread. One that is cleared misses also what was already on its way. */
    using MessageCallback = std::function<void (const std::vector<ChatMessage>&)>;
    using StatusCallback = std::function<void (ConnectionStatus, const std::string& message)>;
    using PresenceCallback = std::function<void (int count, const std::vector<std::string>& names)>;
    using NicknameCallback = std::function<void (const std::string&)>;

    void setMessageCallback (MessageCallback callback) { store (messageCallback_, std::move (callback)); }
    void setStatusCallback (StatusCallback callback) { store (statusCallback_, std::move (callback)); }
    void setPresenceCallback (PresenceCallback callback) { store (presenceCallback_, std::move (callback)); }
    void setNicknameCallback (NicknameCallback callback) { store (nicknameCallback_, std::move (callback)); }

private:
    /** Counts the connections. Work for one that has been given up leaves the status and the polling alone. */
    using ConnectionNumber = int;

    std::optional<ConnectionNumber> beginConnection (const StopCheck&);
    ConnectionNumber endConnection();
    bool updateConnectionStatus (ConnectionNumber, ConnectionStatus, const std::string& message);
    bool fetchHistory (ConnectionNumber, const StopCheck&);
    void fetchNickname (const StopCheck&);

    void startPolling (ConnectionNumber);
    void stopPolling (ConnectionNumber);
    void timerCallback() override;

    /** An answer to a request for messages, and those of them that went into the cache. */
    struct News
    {
        HttpResult result;
        std::vector<ChatMessage> messages;
    };

    News loadHistory (const StopCheck&);
    News loadNewMessages (const StopCheck&);
    std::string findReasonToRefuse (const std::string& content) const;

    HttpResult httpGet (const std::string& path, const StopCheck&);
    HttpResult httpPost (const std::string& path, const juce::var& body, const StopCheck&);
    StopCheck orShutdown (const StopCheck&) const;

    void notifyNewMessages (const std::vector<ChatMessage>&);
    void notifyPresenceUpdate (int count, const juce::var& names);
    void notifyNickname();

    template <class Value>
    void store (Value& member, Value value)
    {
        const std::lock_guard lock (valuesMutex_);
        member = std::move (value);
    }

    template <class Value>
    Value copyOf (const Value& member) const
    {
        const std::lock_guard lock (valuesMutex_);
        return member;
    }

    template <class Callback, class Call>
    void post (const Callback& member, Call call);

    EventBus& bus_;

    // Held for a whole request: the first by every one, and before it the second by those that fill the cache.
    std::timed_mutex httpMutex_, pollMutex_;

    std::mutex stateMutex_; ///< Held while the next four change, and with them the timer.
    std::atomic<ConnectionNumber> connection_ { 0 };
    std::atomic<ConnectionStatus> connectionStatus_ { ConnectionStatus::Disconnected };
    std::atomic<bool> polling_ { false };
    int pollingIntervalMs_ = 3000;

    mutable std::mutex valuesMutex_; ///< For this group. No other lock is taken while it is held.
    std::string serverUrl_, nickname_;
    std::vector<ChatMessage> recentMessages_;
    juce::int64 lastMessageId_ = 0;
    MessageCallback messageCallback_;
    StatusCallback statusCallback_;
    PresenceCallback presenceCallback_;
    NicknameCallback nicknameCallback_;

    chatRules::SendHistory sendHistory_;
    std::atomic<int> onlineUserCount_ { 0 };
    std::atomic<bool> isShutDown_ { false };
    Liveness liveness_;
    std::optional<Worker> poller_; ///< Message thread only.
};

} // namespace kv5

#pragma once

#include "core/Juce.h"

#include <list>

namespace kv5
{

/** The small web server on the loopback interface to which the browser returns from a sign-in. For one thread.

    Browsers open spare connections on which they say nothing, so it listens to all of them at once.
*/
class CallbackListener
{
public:
    /** Takes the first port that no other program holds on [::1] or 127.0.0.1; one of the two may be missing. */
    CallbackListener();
    ~CallbackListener();

    /** 0 when there was none. */
    int getPort() const noexcept { return port_; }

    /** Gets the query of a "GET /callback" and returns the page for the browser. */
    using Handler = std::function<juce::String (const juce::String& query)>;

    enum class Outcome
    {
        waiting,
        calledBack,
        failed
    };

    /** Serves what arrives within that time, up to the first callback. Other requests are not found. */
    Outcome serve (int timeoutMs, const Handler&);

private:
    /** Owns a descriptor that never blocks and that no child process inherits. */
    struct Socket
    {
        explicit Socket (int newDescriptor);
        ~Socket();

        const int descriptor;

        JUCE_DECLARE_NON_COPYABLE (Socket)
    };

    struct Connection : Socket
    {
        using Socket::Socket;

        /** Takes what has arrived. True when there is no more to wait for. */
        bool receive();
        void answer (const juce::String& text) const;

        std::string request;
        const juce::uint32 acceptedAtMs = juce::Time::getMillisecondCounter();
    };

    /** 0, or the number of the system's error. */
    int listenOn (int family, int port);
    bool waitForActivity (int timeoutMs) const;
    void acceptConnections();

    std::list<Socket> listeners_;
    std::list<Connection> connections_;
    int port_ = 0;
};

} // namespace kv5

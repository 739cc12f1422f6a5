#include "community/account/CallbackListener.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[OAuth] " };

constexpr int firstPort = 9876, lastPort = 9900;
constexpr int backlog = 5;
constexpr size_t maxRequestBytes = 8191;
constexpr size_t maxConnections = 32;
constexpr juce::uint32 requestTimeoutMs = 2000;

constexpr auto pageHeader = "HTTP/1.1 200 OK\r\nContent-Type: text/html; charset=utf-8\r\nConnection: close\r\n\r\n";
constexpr auto notFoundAnswer = "HTTP/1.1 404 Not Found\r\nContent-Type: text/plain\r\nConnection: close\r\n\r\nNot Found";

// Writing to a browser that has hung up must not end the program: a flag here, an option of the socket elsewhere.
#ifdef MSG_NOSIGNAL
constexpr int sendFlags = MSG_NOSIGNAL;
#else
constexpr int sendFlags = 0;
#endif

void switchOn (int descriptor, int level, int option)
{
    const int on = 1;
    setsockopt (descriptor, level, option, &on, sizeof (on));
}

bool bindToLoopback (int descriptor, int family, int port)
{
    if (family == AF_INET6)
    {
        switchOn (descriptor, IPPROTO_IPV6, IPV6_V6ONLY);

        sockaddr_in6 address {};
        address.sin6_family = AF_INET6;
        address.sin6_addr = in6addr_loopback;
        address.sin6_port = htons ((uint16_t) port);
        return bind (descriptor, (const sockaddr*) &address, sizeof (address)) == 0;
    }

    sockaddr_in address {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
    address.sin_port = htons ((uint16_t) port);
    return bind (descriptor, (const sockaddr*) &address, sizeof (address)) == 0;
}

bool shouldTryAgain()
{
    return errno == EAGAIN || errno == EINTR;
}

/** Empty for any request but a callback. */
juce::String findQuery (const std::string& request)
{
    const auto lineLength = std::min (request.size(), request.find_first_of ("\r\n"));
    const auto line = juce::String::createStringFromData (request.data(), (int) lineLength);

    if (! line.startsWith ("GET /callback") || ! line.contains (" HTTP/"))
        return {};

    return line.upToFirstOccurrenceOf (" HTTP/", false, false).fromFirstOccurrenceOf ("?", false, false);
}
} // namespace

CallbackListener::Socket::Socket (int newDescriptor) : descriptor (newDescriptor)
{
    fcntl (descriptor, F_SETFD, FD_CLOEXEC);
    fcntl (descriptor, F_SETFL, O_NONBLOCK);

   #ifdef SO_NOSIGPIPE
    switchOn (descriptor, SOL_SOCKET, SO_NOSIGPIPE);
   #endif
}

CallbackListener::Socket::~Socket()
{
    close (descriptor);
}

bool CallbackListener::Connection::receive()
{
    // Also takes what goes beyond the limit: closing a socket with unread bytes would cost the browser its answer.
    std::array<char, 8 * maxRequestBytes> block;
    const auto numBytes = recv (descriptor, block.data(), block.size(), 0);

    if (numBytes < 0 && shouldTryAgain())
        return juce::Time::getMillisecondCounter() - acceptedAtMs > requestTimeoutMs;

    if (numBytes <= 0)
        return true;

    logLine ("Read " + juce::String (numBytes) + " bytes");
    request.append (block.data(), std::min ((size_t) numBytes, maxRequestBytes - request.size()));
    return request.size() == maxRequestBytes || request.find ("\r\n\r\n") != request.npos;
}

void CallbackListener::Connection::answer (const juce::String& text) const
{
    send (descriptor, text.toRawUTF8(), text.getNumBytesAsUTF8(), sendFlags);
}

//==============================================================================
CallbackListener::CallbackListener()
{
    logLine ("startCallbackServer: dual-stack (::1 + 127.0.0.1)");

    for (int port = firstPort; port <= lastPort; ++port)
    {
        const auto errorIPv6 = listenOn (AF_INET6, port);
        const auto errorIPv4 = listenOn (AF_INET, port);

        // The browser may take either address for "localhost", and would bring the token to whoever listens there.
        if (errorIPv6 == EADDRINUSE || errorIPv4 == EADDRINUSE)
            listeners_.clear();

        if (! listeners_.empty())
        {
            port_ = port;
            logLine ("Listening on port " + juce::String (port) + utf8 (" — IPv6=") + yesOrNo (errorIPv6 == 0) + " IPv4=" + yesOrNo (errorIPv4 == 0));
            return;
        }
    }

    logLine ("ERROR: Could not find available port for callback server");
}

CallbackListener::~CallbackListener()
{
    logLine ("Callback server sockets closed");
}

int CallbackListener::listenOn (int family, int port)
{
    const auto descriptor = socket (family, SOCK_STREAM, 0);

    if (descriptor < 0)
    {
        const auto error = errno;
        logLine (juce::String (family == AF_INET6 ? "socket(AF_INET6)" : "socket(AF_INET)") + " failed errno=" + juce::String (error));
        return error;
    }

    listeners_.emplace_back (descriptor);
    switchOn (descriptor, SOL_SOCKET, SO_REUSEADDR);

    if (bindToLoopback (descriptor, family, port) && listen (descriptor, backlog) == 0)
        return 0;

    const auto error = errno;
    listeners_.pop_back();
    return error;
}

CallbackListener::Outcome CallbackListener::serve (int timeoutMs, const Handler& handler)
{
    if (! waitForActivity (timeoutMs))
        return Outcome::failed;

    acceptConnections();

    for (auto connection = connections_.begin(); connection != connections_.end();)
    {
        if (! connection->receive())
        {
            ++connection;
            continue;
        }

        const auto query = findQuery (connection->request);

        // A browser would take an answer on a spare connection for that to the request it sends there later.
        if (! connection->request.empty())
            connection->answer (query.isNotEmpty() ? pageHeader + handler (query) : notFoundAnswer);

        connection = connections_.erase (connection);

        if (query.isNotEmpty())
            return Outcome::calledBack;
    }

    return Outcome::waiting;
}

bool CallbackListener::waitForActivity (int timeoutMs) const
{
    std::vector<pollfd> watched;

    for (const auto& listener : listeners_)
        watched.push_back ({ listener.descriptor, POLLIN, 0 });

    for (const auto& connection : connections_)
        watched.push_back ({ connection.descriptor, POLLIN, 0 });

    if (poll (watched.data(), (nfds_t) watched.size(), timeoutMs) >= 0 || shouldTryAgain())
        return true;

    logLine ("poll() error errno=" + std::to_string (errno));
    return false;
}

void CallbackListener::acceptConnections()
{
    for (const auto& listener : listeners_)
    {
        if (const auto descriptor = accept (listener.descriptor, nullptr, nullptr); descriptor >= 0)
        {
            if (connections_.size() == maxConnections)
                connections_.pop_front();

            connections_.emplace_back (descriptor);
            logLine ("Client connected");
        }
        else if (! shouldTryAgain())
        {
            logLine ("accept() error errno=" + std::to_string (errno));
        }
    }
}

} // namespace kv5

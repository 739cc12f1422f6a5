#pragma once

#include "core/Juce.h"

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

/** A web server on 127.0.0.1 that says whatever a test wants it to, to one connection after another. */
class LoopbackServer
{
public:
    /** Gets the whole request and returns the bytes to send before hanging up. For none the connection stays open and
        silent. Runs on the server's thread.
    */
    using Handler = std::function<std::string (const juce::String& request)>;

    explicit LoopbackServer (Handler requestHandler) : handler (std::move (requestHandler))
    {
        sockaddr_in local {};
        local.sin_family = AF_INET;
        local.sin_addr.s_addr = htonl (INADDR_LOOPBACK);
        socklen_t size = sizeof (local);

        if (bind (listener, (sockaddr*) &local, size) != 0 || listen (listener, 8) != 0 || getsockname (listener, (sockaddr*) &local, &size) != 0)
            throw std::runtime_error ("No loopback port is free");

        port = ntohs (local.sin_port);
        thread = std::thread ([this] { serve(); });
    }

    ~LoopbackServer()
    {
        stopping = true;
        thread.join();
        close (listener);

        for (const auto connection : silentConnections)
            close (connection);
    }

    juce::String address (const juce::String& path = {}) const { return "http://127.0.0.1:" + juce::String (port) + path; }
    int getNumRequests() const noexcept { return numRequests; }

    /** A well-formed answer. */
    static std::string answer (const std::string& body, int status = 200)
    {
        return "HTTP/1.1 " + std::to_string (status) + " Status\r\nConnection: close\r\nContent-Length: " + std::to_string (body.size()) + "\r\n\r\n" + body;
    }

private:
    bool waitForInput (int descriptor) const
    {
        for (pollfd watched { descriptor, POLLIN, 0 }; ! stopping;)
            if (poll (&watched, 1, 5) > 0)
                return true;

        return false;
    }

    static bool isWhole (const juce::String& request)
    {
        const auto bodySize = request.fromFirstOccurrenceOf ("Content-Length:", false, true).getLargeIntValue();
        return request.contains ("\r\n\r\n") && (juce::int64) request.fromFirstOccurrenceOf ("\r\n\r\n", false, false).getNumBytesAsUTF8() >= bodySize;
    }

    juce::String readRequest (int connection) const
    {
        std::string request;
        char block[4096];

        while (! isWhole (request) && waitForInput (connection))
        {
            const auto numBytes = read (connection, block, sizeof (block));

            if (numBytes <= 0)
                break;

            request.append (block, (size_t) numBytes);
        }

        return request;
    }

    void serve()
    {
        while (waitForInput (listener))
        {
            const auto connection = accept (listener, nullptr, nullptr);
            const auto reply = handler (readRequest (connection));
            ++numRequests;

            if (reply.empty())
            {
                silentConnections.push_back (connection);
                continue;
            }

            send (connection, reply.data(), reply.size(), MSG_NOSIGNAL);
            close (connection);
        }
    }

    const Handler handler;
    const int listener = socket (AF_INET, SOCK_STREAM, 0);
    int port = 0;
    std::vector<int> silentConnections;
    std::atomic<int> numRequests { 0 };
    std::atomic<bool> stopping { false };
    std::thread thread;
};

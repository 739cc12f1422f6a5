#include "community/HttpRequest.h"
#include "community/Endpoints.h"
#include "core/WebLink.h"

#include <future>

namespace kv5
{

namespace
{
constexpr std::chrono::milliseconds stopCheckInterval { 10 };

HttpResponse readAnswer (juce::WebInputStream& stream, size_t maxBytes)
{
    if (! stream.connect (nullptr))
        return {};

    HttpResponse response;
    const auto numBytes = stream.readIntoMemoryBlock (response.body, (ssize_t) maxBytes + 1);

    if (stream.isError() || numBytes > maxBytes)
        return {};

    response.statusCode = std::max (0, stream.getStatusCode());
    return response;
}
} // namespace

HttpRequest& HttpRequest::withBody (const juce::String& text)
{
    body = text;
    return *this;
}

HttpRequest& HttpRequest::withHeader (const juce::String& name, const juce::String& value)
{
    headers << (name + ": " + value).removeCharacters ("\r\n") << "\r\n";
    return *this;
}

HttpRequest& HttpRequest::withTimeout (int milliseconds)
{
    timeoutMs = milliseconds;
    return *this;
}

HttpRequest& HttpRequest::withSizeLimit (size_t numBytes)
{
    maxBytes = numBytes;
    return *this;
}

HttpResponse HttpRequest::send (const std::function<bool()>& shouldStop)
{
    const auto isGivenUp = [&] { return cancelled || (shouldStop && shouldStop()); };
    const auto webAddress = safeWebAddress (address);

    if (webAddress.isEmpty() || Endpoints::isPlaceholder (webAddress) || isGivenUp())
        return {};

    // Parsing would encode the query anew, which spoils signed addresses.
    const auto url = juce::URL::createWithoutParsing (webAddress);
    juce::WebInputStream stream (body ? url.withPOSTData (*body) : url, body.has_value());
    stream.withExtraHeaders (headers).withConnectionTimeout (timeoutMs);

    // The stream blocks, and only another thread can interrupt it. That may block too, so it is not left to cancel().
    auto answer = std::async (std::launch::async, [&] { return readAnswer (stream, maxBytes); });

    while (answer.wait_for (stopCheckInterval) != std::future_status::ready)
    {
        if (isGivenUp())
        {
            stream.cancel();
            answer.wait();
            return {};
        }
    }

    return answer.get();
}

} // namespace kv5

#include "community/HttpRequest.h"
#include "community/Endpoints.h"
#include "core/WebLink.h"

#if JUCE_LINUX
#include <curl/curl.h>
#else
#include <future>
#endif

namespace kv5
{

HttpRequest& HttpRequest::withBody (const juce::String& text)
{
    body = text;
    return *this;
}

HttpRequest& HttpRequest::withHeader (const juce::String& name, const juce::String& value)
{
    headers.add ((name + ": " + value).removeCharacters ("\r\n"));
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

    return exchange (webAddress, isGivenUp);
}

#if JUCE_LINUX
// The framework's stream can't be given up here while it looks for the server or waits for its first word.
namespace
{
constexpr int stopCheckIntervalMs = 20;

/** One exchange, from its options to the body of the answer. */
struct Transfer
{
    explicit Transfer (size_t sizeLimit) : maxBytes (sizeLimit) { curl_multi_add_handle (loop, request); }

    ~Transfer()
    {
        curl_multi_remove_handle (loop, request);
        curl_easy_cleanup (request);
        curl_multi_cleanup (loop);
        curl_slist_free_all (headers);
    }

    template <class Value>
    void set (CURLoption option, Value value)
    {
        curl_easy_setopt (request, option, value);
    }

    bool run (const std::function<bool()>& isGivenUp)
    {
        for (int numRunning = 1; numRunning > 0; curl_multi_poll (loop, nullptr, 0, stopCheckIntervalMs, nullptr))
            if (isGivenUp() || curl_multi_perform (loop, &numRunning) != CURLM_OK)
                return false;

        int numMessages = 0;
        const auto* end = curl_multi_info_read (loop, &numMessages);
        return end != nullptr && end->data.result == CURLE_OK;
    }

    /** Called by the library. Taking less than it offers ends the exchange. */
    static size_t take (char* bytes, size_t, size_t numBytes, void* transfer)
    {
        auto& self = *static_cast<Transfer*> (transfer);
        return self.body.getDataSize() + numBytes <= self.maxBytes && self.body.write (bytes, numBytes) ? numBytes : 0;
    }

    CURLM* const loop = curl_multi_init();
    CURL* const request = curl_easy_init();
    curl_slist* headers = nullptr;
    juce::MemoryOutputStream body;
    const size_t maxBytes;

    JUCE_DECLARE_NON_COPYABLE (Transfer)
};
} // namespace

HttpResponse HttpRequest::exchange (const juce::String& webAddress, const std::function<bool()>& isGivenUp) const
{
    Transfer transfer (maxBytes);

    for (const auto& line : headers)
        transfer.headers = curl_slist_append (transfer.headers, line.toRawUTF8());

    transfer.set (CURLOPT_URL, webAddress.toRawUTF8());
    transfer.set (CURLOPT_USERAGENT, "curl/" LIBCURL_VERSION);
    transfer.set (CURLOPT_HTTPHEADER, transfer.headers);
    transfer.set (CURLOPT_FOLLOWLOCATION, 1L);
    transfer.set (CURLOPT_MAXREDIRS, 5L);
    transfer.set (CURLOPT_WRITEFUNCTION, Transfer::take);
    transfer.set (CURLOPT_WRITEDATA, &transfer);
    transfer.set (CURLOPT_CONNECTTIMEOUT_MS, (long) timeoutMs);
    transfer.set (CURLOPT_LOW_SPEED_LIMIT, 100L); // bytes a second
    transfer.set (CURLOPT_LOW_SPEED_TIME, (timeoutMs + 999L) / 1000);
    transfer.set (CURLOPT_NOSIGNAL, 1L);
    transfer.set (CURLOPT_QUICK_EXIT, 1L); // doesn't wait for the search for the server's address, which nothing interrupts

    if (body)
    {
        transfer.set (CURLOPT_POSTFIELDSIZE, (long) body->getNumBytesAsUTF8());
        transfer.set (CURLOPT_POSTFIELDS, body->toRawUTF8());
    }

    if (! transfer.run (isGivenUp))
        return {};

    long statusCode = 0;
    curl_easy_getinfo (transfer.request, CURLINFO_RESPONSE_CODE, &statusCode);
    return { (int) statusCode, transfer.body.getMemoryBlock() };
}
#else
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

HttpResponse HttpRequest::exchange (const juce::String& webAddress, const std::function<bool()>& isGivenUp) const
{
    // Parsing would encode the query anew, which spoils signed addresses.
    const auto url = juce::URL::createWithoutParsing (webAddress);
    juce::WebInputStream stream (body ? url.withPOSTData (*body) : url, body.has_value());
    stream.withExtraHeaders (headers.joinIntoString ("\r\n")).withConnectionTimeout (timeoutMs);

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
#endif

} // namespace kv5

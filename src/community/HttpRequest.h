#pragma once

#include "core/Juce.h"

namespace kv5
{

struct HttpResponse
{
    int statusCode = 0; ///< 0 unless an answer arrived whole; a status that reports an error is an answer too.
    juce::MemoryBlock body;

    bool arrived() const noexcept { return statusCode != 0; }
    juce::String text() const { return juce::String::createStringFromData (body.getData(), (int) body.getSize()); }
};

/** One exchange with a web server, which can be given up at any moment. For worker threads:
    @code
    const auto response = HttpRequest (address).withTimeout (5000).send (job.stopCheck());
    @endcode
*/
class HttpRequest
{
public:
    /** A GET. Placeholders, and addresses other than http and https ones, get no answer. */
    explicit HttpRequest (const juce::String& webAddress) : address (webAddress) {}

    /** Makes it a POST. */
    HttpRequest& withBody (const juce::String& text);

    /** Line breaks are dropped, so that a value can't add headers of its own. */
    HttpRequest& withHeader (const juce::String& name, const juce::String& value);

    /** How long connecting may take, and how long the server may stay silent. */
    HttpRequest& withTimeout (int milliseconds);

    /** A longer answer counts as none. */
    HttpRequest& withSizeLimit (size_t numBytes);

    /** Waits for the whole answer, or until cancel() is called or shouldStop returns true. */
    HttpResponse send (const std::function<bool()>& shouldStop = {});

    /** From any thread, also before send(). Doesn't wait. */
    void cancel() noexcept { cancelled = true; }

private:
    HttpResponse exchange (const juce::String& webAddress, const std::function<bool()>& isGivenUp) const;

    const juce::String address;
    std::optional<juce::String> body;
    juce::StringArray headers;
    int timeoutMs = 8000;
    size_t maxBytes = 10 * 1024 * 1024;
    std::atomic<bool> cancelled { false };

    JUCE_DECLARE_NON_COPYABLE (HttpRequest)
};

} // namespace kv5

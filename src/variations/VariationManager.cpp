#include "variations/VariationManager.h"
#include "core/AppAccess.h"
#include "core/Json.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[VariationManager] " };

/** Listens for the answers to one request. Its handlers on the bus keep it alive, until it has its result. */
class Session : public std::enable_shared_from_this<Session>
{
public:
    Session (EventBus& busToUse, const VariationManager::VariationRequest& request, VariationManager::ResultCallback resultCallback,
             VariationManager::ProgressCallback progressCallback)
        : id (VariationManager::makeSessionId (request.sampleIndex)),
          bus (busToUse),
          engine (request.engine),
          sampleIndex (request.sampleIndex),
          onResult (std::move (resultCallback)),
          onProgress (std::move (progressCallback))
    {
    }

    void listen()
    {
        logLine ("Subscribing for kv5.variation.ready (session=" + id + ")");
        const std::lock_guard lock (mutex);
        subscribe ("kv5.variation.ready", &Session::handleReady);
        subscribe ("kv5.variation.error", &Session::handleError);

        if (onProgress != nullptr)
            subscribe ("kv5.variation.progress", &Session::handleProgress);
    }

    const juce::String id;

private:
    void subscribe (const std::string& topic, void (Session::*handle) (const juce::var&))
    {
        const auto handleOwn = [self = shared_from_this(), handle] (const juce::var& payload)
        {
            if (payload["sessionId"].toString() == self->id)
                std::invoke (handle, self, payload);
        };

        subscriptions.emplace_back (topic, bus.subscribe (topic, handleOwn));
    }

    void handleProgress (const juce::var& payload)
    {
        juce::MessageManager::callAsync ([self = shared_from_this(), current = (int) payload["current"], total = (int) payload["total"]]
                                         { self->onProgress (current, total); });
    }

    void handleReady (const juce::var& payload)
    {
        logLine ("kv5.variation.ready received for session: " + id);
        finish ({ filesAt (payload["files"]), engine, true, {}, sampleIndex });
    }

    void handleError (const juce::var& payload) { finish ({ {}, engine, false, payload["error"].toString(), sampleIndex }); }

    /** Two requests within a millisecond share their id, so two workers may arrive here at once. */
    void finish (const VariationManager::VariationResult& result)
    {
        const std::lock_guard lock (mutex);

        if (subscriptions.empty())
            return;

        for (const auto& [topic, handlerId] : std::exchange (subscriptions, {}))
            bus.unsubscribe (topic, handlerId);

        logLine ("Unsubscribed and scheduling UI callback (files=" + juce::String (result.files.size()) + ")");
        juce::MessageManager::callAsync ([self = shared_from_this(), result] { self->onResult (result); });
    }

    EventBus& bus;
    const VariationManager::EngineType engine;
    const int sampleIndex;
    const VariationManager::ResultCallback onResult;
    const VariationManager::ProgressCallback onProgress;

    std::mutex mutex;
    std::vector<std::pair<std::string, EventBus::HandlerId>> subscriptions;
};

} // namespace

void VariationManager::generateVariationsAsync (const VariationRequest& request, ResultCallback onResult, ProgressCallback onProgress)
{
    auto* bus = AppAccess::bus();

    if (bus == nullptr)
    {
        logLine (utf8 ("ERROR: No EventBus available — variation request dropped"));
        return;
    }

    const auto session = std::make_shared<Session> (*bus, request, std::move (onResult), std::move (onProgress));
    session->listen();

    const auto engine = engineName (request.engine);
    const auto path = request.sampleFile.getFullPathName();
    const auto payload = makePayload ({ { "sampleIndex", request.sampleIndex },
                                        { "samplePath", path },
                                        { "engine", engine },
                                        { "count", request.count },
                                        { "sessionId", session->id } });

    if (! request.params.isEmpty())
    {
        const juce::DynamicObject::Ptr params = new juce::DynamicObject();
        params->getProperties() = request.params;
        payload.getDynamicObject()->setProperty ("params", params.get());
    }

    bus->publish ("kv5.variation.requested", payload);
    logLine ("Published kv5.variation.requested: idx=" + juce::String (request.sampleIndex) + ", engine=" + engine
             + ", count=" + juce::String (request.count) + ", session=" + session->id + ", path=" + path);
}

juce::String VariationManager::engineName (EngineType engine)
{
    const auto* known = EngineColorManager::find (engine);
    return known != nullptr ? known->key : "simple";
}

juce::String VariationManager::makeSessionId (int sampleIndex)
{
    return "sample" + juce::String (sampleIndex) + "_" + juce::String ((int) juce::Time::getMillisecondCounter());
}

} // namespace kv5

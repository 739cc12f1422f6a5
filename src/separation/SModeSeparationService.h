#pragma once

#include "core/ServiceRegistry.h"
#include "core/Worker.h"

namespace kv5
{

class EventBus;

/** Separates one song at a time into its four stems on a worker thread, which stops at the next chunk of the song when
    this object is destroyed.

    Used on the message thread, where the bus also carries its notices: "smode.separation.progress",
    ".message", and at the end either ".complete" with the paths of the stems or ".error" with the reason.
*/
class SModeSeparationService : public IService
{
public:
    explicit SModeSeparationService (EventBus& eventBus);

    void initialise() override;

    /** Asks a running separation to stop, without waiting for it. */
    void shutdown() override;

    /** Ignored until the final notice of the separation before has been published. */
    void startSeparation (const juce::File& song);
    void cancelSeparation();
    bool isRunning() const noexcept { return running; }

    juce::StringArray getStemNames() const;

    /** The stems of one song in the order of getStemNames(), recognised by their file names. */
    std::vector<juce::File> findStemOutputFiles (const juce::File& folder) const;

    /** Called on the worker thread when the stems are there, before ".complete". Set it before the first start. */
    std::function<void (const std::vector<juce::File>&)> onStemsFound;

    juce::File sourceFile;             ///< the song of the current or last separation
    std::vector<juce::File> stemFiles; ///< found by the last one that succeeded

private:
    struct Outcome
    {
        juce::String error; ///< empty: success
        std::vector<juce::File> stems;
    };

    Outcome run (const juce::File& song, const Worker::Job& job);
    Outcome separate (const juce::File& song, const Worker::Job& job);
    void relayProgress (int percent, const juce::String& message);
    void finish (const Outcome& outcome);
    void publishProgress (int percent, const juce::String& message);

    EventBus& eventBus;
    bool running = false;
    std::atomic<bool> cancelRequested { false };
    std::optional<Worker> worker; // anew for each song, since the model lowers its thread's priority for good

    JUCE_DECLARE_NON_COPYABLE (SModeSeparationService)
};

} // namespace kv5

#pragma once

#include "core/Juce.h"
#include "core/ServiceRegistry.h"
#include "slicing/DrumSliceService.h"

namespace kv5
{

class EventBus;
class OnnxSeparationProvider;

/** Turns a song into its stems and, on request, the drum stem into drum hits.

    A song separated before is answered from the stem cache, without loading the model. Every call works on the calling
    thread until it is done, so owners call from a worker thread, and one instance serves one thread at a time.
    Instances separate in turn.
*/
class FullSongService : public IService
{
public:
    struct Config
    {
        juce::String modelFileName = "htdemucs.onnx";
        bool drumsOnly = true; ///< Lets a cached drum stem answer the request alone; a separation always writes all stems.
        DrumSliceService::Config sliceConfig;
        std::function<void (int percent, const juce::String& message)> onProgress;
    };

    struct Result
    {
        juce::String error; ///< Empty on success.
        juce::File outputDir;
        juce::Array<juce::File> outputFiles; ///< The drum hits; empty when only stems were asked for.
        juce::File drumStemFile;
        int numUnwritten = 0; ///< Hits that the disk didn't take.
    };

    /** Takes the bus as every service does; what it has to say goes to the callbacks. */
    explicit FullSongService (EventBus&);
    ~FullSongService() override;

    void initialise() override;

    void shutdown() override;

    /** The stems of a song are in the cache. When that can't hold them all, they are in a new temporary folder whose name
        begins with the prefix.
    */
    Result separateDrums (const juce::File& song, const Config& config, const juce::String& folderPrefix);

    /** Separates a song and cuts its drum stem into hits. */
    Result process (const juce::File& song, const Config& config, const juce::String& folderPrefix);

    /** Cuts a drum stem into hits, the second half of process(). */
    Result processDrumStem (const juce::File& drumStem, const Config& config, const juce::String& folderPrefix);

    /** Looks beside the program, in the user's and the machine's data folders; empty when no folder holds the model. */
    static juce::File locateModelFile (const juce::String& modelFileName);

    /** Completes the text of a message box: below a missing model it tells where to put one, and makes that folder. */
    static juce::String withAdvice (const juce::String& text);

    /** Asked before each piece of the song and before slicing; true ends the run with the error "Cancelled by user". */
    std::function<bool()> shouldCancel;

    /** Receives the events the drum slicer emits for display. */
    std::function<void (const juce::var&)> onVisualizationEvent;

private:
    bool isCancelled() const { return shouldCancel != nullptr && shouldCancel(); }
    std::unique_lock<std::mutex> waitForTurn (const Config& config) const;
    Result separateAudioOnnx (const juce::File& song, const Config& config, const juce::String& folderPrefix, int lastPercent);
    Result separateStems (const juce::File& song, const Config& config, const juce::String& folderPrefix, int lastPercent);

    static std::unique_ptr<OnnxSeparationProvider> loadModel (const Config& config, juce::String& error);

    JUCE_DECLARE_NON_COPYABLE (FullSongService)
};

} // namespace kv5

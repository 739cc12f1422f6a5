#pragma once

#include "variations/EngineColorManager.h"

namespace kv5
{

/** A page's way to ask for variations: sends the request over the bus and brings the answers of that one session
    back to the message thread. It keeps nothing between requests.
*/
class VariationManager
{
public:
    using EngineType = EngineColorManager::EngineType;

    struct VariationRequest
    {
        int sampleIndex = -1;
        juce::File sampleFile;
        EngineType engine = EngineType::Simple;
        int count = 10;
        juce::NamedValueSet params; ///< Only the simple engine reads them.
    };

    struct VariationResult
    {
        std::vector<juce::File> files;
        EngineType engine = EngineType::Simple;
        bool success = true;
        juce::String message; ///< Why there was no success.
        int sampleIndex = -1;
    };

    using ResultCallback = std::function<void (const VariationResult&)>;
    using ProgressCallback = std::function<void (int current, int total)>;

    /** Progress any number of times, then the result at most once: a job that is dropped from a full queue has none.
        The callbacks may come after their owner is gone, and must guard themselves.
    */
    void generateVariationsAsync (const VariationRequest& request, ResultCallback onResult, ProgressCallback onProgress = {});

    /** The engine's key; "simple" for a value that is no engine. */
    static juce::String engineName (EngineType engine);

    static juce::String makeSessionId (int sampleIndex);
};

} // namespace kv5

#pragma once

#include "core/Subscriptions.h"
#include "model/SModeSegmentModel.h"
#include "separation/SModeSeparationService.h"

namespace kv5
{

/** The stem sampler's session: a song goes in, four named stems in the segment model come out.

    Registered as "smode" and used on the message thread. Ends every workflow with "smode.workflow.ready"
    (number of stems) or "smode.workflow.error" (reason).
*/
class SModeService : public IService
{
public:
    explicit SModeService (EventBus& eventBus);

    void initialise() override;
    void shutdown() override;

    /** Returns at once. While another song is being separated the request is dropped and that song's stems arrive. */
    void startWorkflow (const juce::File& song);
    bool isSeparating() const noexcept { return separation.isRunning(); }

    /** Empties the session. A running separation goes on and delivers its stems later. */
    void reset();

    /** Puts the files, named by their position, into the model. Decodes them here unless startWorkflow()'s worker has. */
    void loadStemAudio (const std::vector<juce::File>& files);

    /** The whole file at its own rate, or an empty buffer and a rate of 0. */
    static juce::AudioBuffer<float> loadAudioFile (const juce::File& file, double& sampleRate);

    void onSeparationComplete (const juce::var& stemPaths);
    void onSeparationError (const juce::var& reason);

    SModeSegmentModel model;
    juce::File sourceFile;                  ///< the song of this session
    std::atomic<bool> stemsReady { false }; ///< The model holds its stems, at least one of them with audio.

private:
    struct DecodedStem
    {
        juce::File file;
        std::shared_ptr<const juce::AudioBuffer<float>> audio;
        double sampleRate = 0.0;
    };

    static std::vector<DecodedStem> decode (const std::vector<juce::File>& files);
    std::vector<DecodedStem> takeDecoded (const std::vector<juce::File>& files);

    EventBus& eventBus;
    Subscriptions subscriptions;

    std::mutex decodedAheadMutex;
    std::vector<DecodedStem> decodedAhead; // by the separation's worker, so that the window doesn't wait for it

    SModeSeparationService separation; // last, because its worker uses the members above

    JUCE_DECLARE_NON_COPYABLE (SModeService)
};

} // namespace kv5

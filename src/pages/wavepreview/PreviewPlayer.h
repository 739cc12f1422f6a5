#pragma once

#include "pages/wavepreview/BatchState.h"
#include "processing/PreSliceProcessingService.h"

namespace kv5
{

/** Lets spans of a file be heard at a speed and pitch and through the dynamics, on the application's output device
    or, inside a plug-in host, in its preview mixer. Message thread only.
*/
class PreviewPlayer
{
public:
    PreviewPlayer();
    ~PreviewPlayer();

    /** Stops and builds the chain anew; null for none. */
    void load (std::shared_ptr<const PreviewAudio> audio);
    void setSound (const SoundSettings& newSound, bool withDynamics);

    void play (juce::Range<double> seconds, bool shouldLoop);

    /** Fades out within a block. */
    void stop();

    /** Stops and leaves the device, until the next play(). */
    void detach();

    bool isPlaying() const { return getPosition().has_value(); }
    bool isLooping() const { return looping && isPlaying(); }

    /** The second of the file that is being heard; empty when stopped or past the end. */
    std::optional<double> getPosition() const;

private:
    class Chain;

    void applySound();
    void removeSource();

    PreSliceProcessingService dynamics;
    SoundSettings sound;
    bool hearsDynamics = false;

    std::unique_ptr<Chain> chain;
    juce::AudioSourcePlayer player;
    juce::Range<double> span;
    bool looping = false, isAttached = false;

    JUCE_DECLARE_NON_COPYABLE (PreviewPlayer)
};

} // namespace kv5

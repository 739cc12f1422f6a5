#pragma once

#include "ui/HeldKeys.h"
#include "pages/browser/files/MovedEntries.h"

namespace kv5
{

class MidiMappingService;
class SamplePreviewCache;

/** The sampler as the browser uses it: the tiles of a page are its pads, computer keys play them, and a sample may be
    locked to a note, which then plays that one whichever tile lies in its place. Without a sampler nothing happens.
*/
class SamplerPads
{
public:
    SamplerPads() = default;
    ~SamplerPads();

    /** The sampler, null for none, plays out of the cache from now on. Both must outlive this. */
    void connect (MidiMappingService* sampler, SamplePreviewCache& cache);

    /** Puts the samples of a page on the notes of its tiles. False without a sampler. */
    bool assign (const juce::Array<juce::File>& samplesOnPage);

    /** The notes that play the sample take its audio anew. */
    void reload (const juce::File& sample);
    void follow (const MovedFiles& moves);

    /** False for a key without a note. */
    bool press (const juce::KeyPress& key);

    /** For every change of the keyboard's state, and for an owner that will hear no more of it. */
    void updateKeys() { heldKeys_.update(); }
    void releaseKeys() { heldKeys_.releaseAll(); }

    /** The next note becomes the sample's own. False without a sampler. */
    bool learn (const juce::File& sample);
    void endLearning();
    bool isLearning() const;

    /** The next assign() gives sample and note their places on the page back. False when the sample isn't locked. */
    bool unlock (const juce::File& sample);

    /** -1 when the sample isn't locked. */
    int getLockedNote (const juce::File& sample) const;

    /** An empty file when the pad plays the sample of its tile. */
    juce::File getLockedSample (int pad) const;
    std::vector<juce::File> getLockedSamples() const;

private:
    void release (int keyCode);

    MidiMappingService* sampler_ = nullptr;
    HeldKeys heldKeys_ { juce::KeyPress::isKeyCurrentlyDown, [this] (int keyCode) { release (keyCode); } };

    JUCE_DECLARE_NON_COPYABLE (SamplerPads)
};

} // namespace kv5

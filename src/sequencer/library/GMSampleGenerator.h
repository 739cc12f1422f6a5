#pragma once

#include "audio/AudioFileIO.h"
#include "classification/DrumCategory.h"

namespace kv5
{

/** A file as the pattern preview plays it: one channel that peaks at 0.9 at most, at its own rate. Empty when it can't be
    read or shouldStop says so.
*/
std::optional<LoadedAudio> readPreviewSound (const juce::File& file, const std::function<bool()>& shouldStop = {});

/** One short mono sound for each of the six drums of a pattern set, for previews without a sample of the user's.

    Each is a file of a known name from a "Samples" folder, or else synthesised. Making the instance reads those files,
    so not on the audio thread; afterwards any thread may read it.
*/
class GMSampleGenerator
{
public:
    /** Of the synthesised sounds. */
    static constexpr double sampleRate = 44100.0;

    static GMSampleGenerator& getInstance();

    /** Looks for each name in these folders, in their order. */
    explicit GMSampleGenerator (std::vector<juce::File> searchFolders);

    static std::vector<juce::File> getSearchFolders (const juce::File& executableFolder);

    /** Not while a sound plays. */
    void reloadFromDisk();

    /** Without samples for any other category. */
    const LoadedAudio& getSound (DrumCategory category) const noexcept;
    const juce::AudioBuffer<float>& getSample (DrumCategory category) const noexcept { return getSound (category).buffer; }

    /** The General MIDI percussion note. */
    static int getMidiNote (DrumCategory category) noexcept;

    /** Balances the sounds against each other. */
    static float getPreviewGain (DrumCategory category) noexcept;

    /** Each fills the first channel and clears the others. */
    static void generateKick (juce::AudioBuffer<float>& buffer);
    static void generateSnare (juce::AudioBuffer<float>& buffer);
    static void generateHiHat (juce::AudioBuffer<float>& buffer);
    static void generateClap (juce::AudioBuffer<float>& buffer);
    static void generateTom (juce::AudioBuffer<float>& buffer);
    static void generateCymbal (juce::AudioBuffer<float>& buffer);

private:
    void loadOrGenerateSamples();
    bool loadWavFile (DrumCategory category, const juce::String& fileName);

    const std::vector<juce::File> folders_;
    const LoadedAudio noSound_ { { 1, 0 }, sampleRate };
    std::map<DrumCategory, LoadedAudio> samples_;

    JUCE_DECLARE_NON_COPYABLE (GMSampleGenerator)
};

} // namespace kv5

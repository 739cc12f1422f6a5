#pragma once

#include "core/Juce.h"
#include "core/OnnxRuntime.h"

namespace kv5
{

class StemBlender;

/** Runs the separation model on a song and writes its stems as WAV files.

    Once it has run, the model holds about a gigabyte until this object is deleted. One thread at a time.
*/
class OnnxSeparationProvider
{
public:
    using ProgressCallback = std::function<void (float fraction, const juce::String& message)>;

    /** Loads the model; `ready` and `lastError` tell the outcome. */
    explicit OnnxSeparationProvider (const juce::File& modelFile);

    /** Writes "<song>_Drums.wav" and, unless drumsOnly, the Bass, Other and Vocals stems into the folder.

        False when something failed or shouldCancel, asked before each segment, answered true; `lastError` says why.
        Both callbacks may be empty. Nothing is thrown.
    */
    bool separate (const juce::File& song,
                   const juce::File& outputFolder,
                   bool drumsOnly,
                   ProgressCallback onProgress,
                   std::function<bool()> shouldCancel);

    /** Decodes a file as stereo at 44.1 kHz; a mono file fills both sides. */
    static bool loadAudio441Stereo (const juce::File& file,
                                    std::vector<float>& left,
                                    std::vector<float>& right,
                                    juce::String& error);

    /** Writes a stem as 16-bit stereo at 44.1 kHz, replacing an existing file. */
    static bool writeStemWav (const juce::File& file,
                              const float* left,
                              const float* right,
                              int numSamples,
                              juce::String& error);

    bool ready = false;
    juce::String lastError; ///< Of the last failure; a success leaves it as it is.
    juce::String executionProvider { "CPU" };

    // The files of the last call: the drums once they are written, the others once all of them are.
    juce::File drumsStem;
    juce::File bassStem;
    juce::File otherStem;
    juce::File vocalsStem;

private:
    static constexpr double stemSampleRate = 44100.0; // the model's own

    struct NormalisedSong;

    void createSession (const juce::File& modelFile);
    bool separateSong (const juce::File& file,
                       const juce::File& outputFolder,
                       bool drumsOnly,
                       const ProgressCallback& onProgress,
                       const std::function<bool()>& shouldCancel);
    bool hasExpectedContract();
    bool runModel (const NormalisedSong& song,
                   StemBlender& blender,
                   const ProgressCallback& onProgress,
                   const std::function<bool()>& shouldCancel);
    Ort::Value runSegment (std::vector<float>& input, const char* inputName, const char* outputName, int index);
    bool writeStems (const StemBlender& blender, const juce::File& song, const juce::File& outputFolder, bool drumsOnly);

    bool fail (const juce::String& error);
    bool failAndLog (const juce::String& error);

    // Released in the opposite order.
    std::unique_ptr<Ort::Env> env;
    std::unique_ptr<Ort::Session> session;
    std::unique_ptr<Ort::MemoryInfo> memoryInfo;

    JUCE_DECLARE_NON_COPYABLE (OnnxSeparationProvider)
};

} // namespace kv5

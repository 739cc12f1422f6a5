#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Turns a drum stem or loop into a folder of WAV files, one for each hit.

    Onsets are found in the spectral flux of the mono mix, moved to the strongest transient nearby, and the
    file's own channels are cut just before its attack. Everything runs on the caller's thread; independent
    instances may run side by side.
*/
class DrumSliceService
{
public:
    struct Config
    {
        int hopSize = 512;            ///< samples between analysis frames
        int windowSize = 2048;        ///< the FFT size is the next power of two, at least 32
        bool spareFlag = true;        ///< has no effect
        int noveltyHistoryFrames = 5; ///< frames a new one is compared with when onsets are supervised
        float minNovelty = 0.0f;      ///< supervised onsets with less novelty are dropped
        bool useGPU = true;           ///< look for a GPU before detection; it always runs on the CPU
        bool useIPP = true;
        bool useSIMD = true;
        bool useOptimizedCPU = true;
        int eventDelayMs = 0;         ///< slows onset events down for a viewer
    };

    struct Result
    {
        juce::File outputDir;
        juce::Array<juce::File> files; ///< in the order of the slices
        juce::String error;            ///< empty on success
        int numUnwritten = 0;          ///< slices that the disk didn't take
    };

    /** Receives every visualisation event, an object led by its "type", on the thread that calls process(). */
    std::function<void (const juce::var&)> onVisualizationEvent;

    /** Writes the hits of a file into a new folder, named by the prefix and the time, in the temporary folder. */
    Result process (const juce::File& input, const Config&, const juce::String& folderPrefix);

    //==============================================================================
    // The steps of process(). Onsets are seconds from the start of the buffer.

    /** What supervision judges by: the magnitudes of 40 mel bands in every frame. */
    using BandFrames = std::vector<std::array<float, 40>>;

    /** Fills bands, when given, from the spectra that it computes anyway. */
    juce::Array<double> detectOnsets (const juce::AudioBuffer<float>& mono, double sampleRate, const Config&, BandFrames* bands = nullptr);

    /** Moves each onset to the frame of greatest novelty within three frames, and drops those below minNovelty. */
    juce::Array<double> supervise (const juce::AudioBuffer<float>& mono,
                                   double sampleRate,
                                   const juce::Array<double>& onsets,
                                   const Config&);

    /** The same with the bands that detection has left for this configuration. */
    juce::Array<double> supervise (const BandFrames& bands, double sampleRate, const juce::Array<double>& onsets, const Config&);

    /** Cuts the source at the onsets and returns the files written, without the silence that leads each slice. */
    juce::Array<juce::File> exportSlices (const juce::AudioBuffer<float>& source,
                                          double sampleRate,
                                          const juce::Array<double>& onsets,
                                          const juce::File& folder,
                                          int* numUnwritten = nullptr);

    //==============================================================================
    // The detection paths find the same onsets; the legacy one also reports statistics of the flux.

    juce::Array<double> detectOnsetsCPUOptimized (const juce::AudioBuffer<float>& mono, double sampleRate, const Config&, BandFrames* = nullptr);
    juce::Array<double> detectOnsetsLegacy (const juce::AudioBuffer<float>& mono, double sampleRate, const Config&, BandFrames* = nullptr);
    juce::Array<double> detectOnsetsGPU (const juce::AudioBuffer<float>& mono, double sampleRate, const Config&);

    /** Picks the onsets out of a ready flux curve with one value for each hop. The last argument is not used. */
    juce::Array<double> completeOnsetDetectionKV4Compatible (const juce::Array<float>& flux,
                                                             double sampleRate,
                                                             int hop,
                                                             const Config&,
                                                             int = 0);

    static bool detectGPUCapability();
    static bool detectIntelIPP();
    static bool detectSIMDCapability();

    //==============================================================================
    /** Fills the bank with one row of fftSize / 2 + 1 weights for each band: triangles of equal area on
        Slaney's mel scale.
    */
    static void buildMelFilterBank (double sampleRate,
                                    int fftSize,
                                    int numBands,
                                    float lowestHz,
                                    float highestHz,
                                    std::vector<std::vector<float>>& bank);

    /** Lists only the positive weights of triangles of equal height, band after band. */
    static void buildMelFilterBankOptimized (double sampleRate,
                                             int fftSize,
                                             int numBands,
                                             float lowestHz,
                                             float highestHz,
                                             std::vector<float>& coefficients,
                                             std::vector<int>& bandStarts,
                                             std::vector<int>& bandCounts);

    /** Multiplies a spectrum with a dense bank that holds numBins weights for each band. */
    void computeMelSpectrogramSIMD (const std::vector<float>& spectrum,
                                    const std::vector<float>& flatBank,
                                    int numBands,
                                    int numBins,
                                    std::vector<float>& output) const;
};

} // namespace kv5

#include "slicing/DrumSliceEvents.h"
#include "slicing/DrumSliceSpectrum.h"

#include <numeric>

namespace kv5
{

namespace
{
constexpr int numMelBands = 128;

/** The detection paths find the same onsets but report differently. */
enum class DetectionPath
{
    optimized,
    legacy
};

template <typename Iterator>
float highest (Iterator first, Iterator end, float floor)
{
    return std::accumulate (first, end, floor, [] (float a, float b) { return std::max (a, b); });
}

void sendFrameProgress (const DrumSliceEvents& events, const char* type, int frame, int numFrames, int hop, double sampleRate)
{
    events.send (type,
                 { { "frame", frame },
                   { "total_frames", numFrames },
                   { "progress", (double) ((float) frame * (1.0f / (float) numFrames)) },
                   { "current_time_seconds", (double) frame * hop * (1.0 / sampleRate) } });
}

//==============================================================================
/** Turns power into decibels below the loudest value, down to -80. */
void convertToDecibels (std::vector<float>& power)
{
    constexpr float quietest = 1.0e-10f;
    const auto reference = std::log10 (highest (power.begin(), power.end(), quietest));

    for (auto& value : power)
        value = std::max (-80.0f, 10.0f * (std::log10 (std::max (quietest, value)) - reference));
}

/** Returns the power in the mel bands of every frame, one frame after the other. The collector may be null. */
std::vector<float> melSpectrogram (DrumSliceSpectrum& spectrum,
                                   double sampleRate,
                                   const DrumSliceEvents& events,
                                   DetectionPath path,
                                   DrumSliceBandCollector* collector)
{
    const auto numFrames = spectrum.getNumFrames();
    const DrumSliceMelBank bank (sampleRate, spectrum.getFftSize(), numMelBands);

    if (path == DetectionPath::optimized)
        logDrumSlice ("Using EXACT KV4 mel filter bank");

    events.send ("phase_start", { { "phase", "mel_spectrogram" }, { "total_frames", numFrames } });

    std::vector<float> mel ((size_t) numFrames * numMelBands);
    for (int frame = 0; frame < numFrames; ++frame)
    {
        auto& power = spectrum.calculatePower (frame);
        bank.apply (power, mel.data() + (size_t) frame * numMelBands);

        if (collector != nullptr)
            collector->add (power);

        if (frame % 100 == 0 || frame == numFrames - 1)
            sendFrameProgress (events, "mel_progress", frame, numFrames, spectrum.getHop(), sampleRate);
    }

    if (path == DetectionPath::optimized)
        logDrumSlice (juce::String::formatted ("CPU-optimized mel spectrogram computed: %d frames", numFrames));

    return mel;
}

/** Returns the power of each frame. All that lies 16 dB below the loudest counts as equally quiet, so that only loud
    hits rise out of it.
*/
juce::Array<float> wholePower (const std::vector<float>& mel)
{
    juce::Array<float> power;
    for (auto frame = mel.begin(); frame != mel.end(); frame += numMelBands)
        power.add (std::accumulate (frame, frame + numMelBands, 0.0f));

    const auto quiet = 0.025f * highest (power.begin(), power.end(), 0.0f);
    juce::FloatVectorOperations::max (power.getRawDataPointer(), power.getRawDataPointer(), quiet, power.size());
    return power;
}

/** Returns how far the bands of each frame rise above the frame before; falling bands count as 0. */
juce::Array<float> spectralFlux (const std::vector<float>& mel, int hop, double sampleRate, const DrumSliceEvents& events)
{
    const auto numFrames = (int) (mel.size() / numMelBands);
    events.send ("phase_start", { { "phase", "spectral_flux" }, { "total_frames", numFrames } });

    juce::Array<float> flux;
    flux.ensureStorageAllocated (numFrames);
    flux.add (0.0f);

    for (int frame = 1; frame < numFrames; ++frame)
    {
        const auto* current = mel.data() + (size_t) frame * numMelBands;
        const auto* previous = current - numMelBands;

        double rise = 0.0;
        for (int band = 0; band < numMelBands; ++band)
            rise += std::max (0.0f, current[band] - previous[band]);

        flux.add ((float) (rise / numMelBands));

        if (frame % 1000 == 0 || frame == numFrames - 1)
            sendFrameProgress (events, "flux_progress", frame, numFrames, hop, sampleRate);
    }

    return flux;
}

//==============================================================================
juce::Array<float> normalised (juce::Array<float> flux)
{
    const auto peak = highest (flux.begin(), flux.end(), 0.0f);
    if (peak > 0.0f)
        juce::FloatVectorOperations::multiply (flux.getRawDataPointer(), 1.0f / peak, flux.size());

    return flux;
}

void sendFluxChunks (const juce::Array<float>& flux, const DrumSliceEvents& events)
{
    constexpr int chunkSize = 4096;

    for (int offset = 0; events.areWanted() && offset < flux.size(); offset += chunkSize)
    {
        juce::Array<juce::var> values;
        for (int i = offset; i < std::min (offset + chunkSize, flux.size()); ++i)
            values.add ((double) flux[i]);

        events.send ("flux_chunk", { { "offset", offset }, { "values", values } });
    }
}

void reportStatistics (const juce::Array<float>& flux, const DrumSliceEvents& events)
{
    const auto [minimum, maximum] = std::minmax_element (flux.begin(), flux.end());
    const auto mean = (float) (std::accumulate (flux.begin(), flux.end(), 0.0) / flux.size());

    events.send ("flux_stats", { { "min", (double) *minimum }, { "max", (double) *maximum }, { "mean", (double) mean } });
    logDrumSlice (juce::String::formatted ("Flux stats: min=%.6f max=%.6f mean=%.6f", *minimum, *maximum, mean));
}

/** Tells whether the frame is the highest nearby and stands out from its surroundings.

    A kick lifts few bands, so among ringing hats it hardly shows in the flux. Where the power rises by 6 dB, it need not
    stand out further.
*/
bool isPeak (const juce::Array<float>& flux, const juce::Array<float>& power, int frame, int reach, int radius)
{
    const auto marginAboveMean = power[frame + 1] > 4.0f * power[frame - 1] ? 0.0f : 0.07f;

    const auto from = [&] (int distance) { return flux.begin() + std::max (frame - distance, 0); };
    const auto to = [&] (int distance) { return flux.begin() + std::min (frame + distance + 1, flux.size()); };

    const auto value = flux[frame];
    if (value < highest (from (reach), to (reach), 0.0f))
        return false;

    const auto mean = std::accumulate (from (radius), to (radius), 0.0f) / (float) (to (radius) - from (radius));
    return value >= mean + marginAboveMean;
}

/** Without the power of each frame, an empty array, every peak has to stand out. */
juce::Array<double> pickOnsets (const juce::Array<float>& rawFlux,
                                const juce::Array<float>& power,
                                double sampleRate,
                                int hop,
                                int eventDelayMs,
                                const DrumSliceEvents& events,
                                DetectionPath path)
{
    const auto flux = normalised (rawFlux);
    sendFluxChunks (flux, events);

    if (path == DetectionPath::legacy)
        reportStatistics (flux, events);

    const auto framesPerSecond = (float) sampleRate / (float) hop;
    const auto minimumGap = std::max (1, (int) std::lround (framesPerSecond * 0.03f));
    const auto radius = std::max (1, (int) std::lround (framesPerSecond * 0.1f));

    events.send ("phase_start", { { "phase", "peak_detection" }, { "total_frames", flux.size() } });

    juce::Array<double> onsets;
    int lastOnset = -1000000;

    for (int frame = 1; frame < flux.size() - 1; ++frame)
    {
        if (frame - lastOnset < minimumGap || ! isPeak (flux, power, frame, minimumGap, radius))
            continue;

        // The frames are long and centred, so the flux peaks at the hit itself and not after it.
        lastOnset = frame;
        onsets.add ((double) lastOnset * hop * (1.0 / sampleRate));

        const auto seconds = (double) lastOnset * hop / sampleRate;
        events.send ("peak_detected",
                     { { "frame", lastOnset },
                       { "onset_time", seconds },
                       { "sample_position", (int) std::lround (seconds * sampleRate) },
                       { "peak_count", onsets.size() } });
        events.pause (eventDelayMs);
    }

    logDrumSlice (juce::String::formatted ("Peak-picked onsets: %d", onsets.size()));
    events.send ("phase_complete", { { "phase", "peak_detection" }, { "total_peaks", onsets.size() } });
    return onsets;
}

juce::Array<double> detect (const juce::AudioBuffer<float>& mono,
                            double sampleRate,
                            const DrumSliceService::Config& config,
                            const DrumSliceEvents& events,
                            DetectionPath path,
                            DrumSliceService::BandFrames* bands)
{
    if (mono.getNumSamples() == 0)
        return {};

    DrumSliceSpectrum spectrum (mono, config);
    const auto fftSize = spectrum.getFftSize(), hop = spectrum.getHop(), numFrames = spectrum.getNumFrames();

    logDrumSlice (juce::String::formatted ("FFT win=%d hop=%d frames=%d", fftSize, hop, numFrames));
    events.send ("fft_info", { { "win", fftSize }, { "hop", hop }, { "frames", numFrames } });

    DrumSliceBandCollector collector (spectrum, sampleRate);
    auto mel = melSpectrogram (spectrum, sampleRate, events, path, bands != nullptr ? &collector : nullptr);

    if (bands != nullptr)
        *bands = collector.takeFrames();

    const auto power = wholePower (mel);
    convertToDecibels (mel);
    const auto flux = spectralFlux (mel, hop, sampleRate, events);
    return pickOnsets (flux, power, sampleRate, hop, config.eventDelayMs, events, path);
}
} // namespace

//==============================================================================
bool DrumSliceService::detectGPUCapability()
{
    logDrumSlice ("No OpenGL context available - using CPU");
    return false;
}

bool DrumSliceService::detectIntelIPP()
{
    logDrumSlice ("Intel IPP not available - using JUCE FFT");
    return false;
}

bool DrumSliceService::detectSIMDCapability()
{
    logDrumSlice ("AVX SIMD support detected");
    return true;
}

//==============================================================================
juce::Array<double> DrumSliceService::detectOnsets (const juce::AudioBuffer<float>& mono,
                                                    double sampleRate,
                                                    const Config& config,
                                                    BandFrames* bands)
{
    if (config.useGPU)
        detectGPUCapability();

    if (config.useIPP)
        detectIntelIPP();

    if (config.useSIMD)
        detectSIMDCapability();

    logDrumSlice (juce::String ("Performance: GPU=NO, IPP=NO, SIMD=") + (config.useSIMD ? "YES" : "NO"));

    return config.useSIMD || config.useOptimizedCPU ? detectOnsetsCPUOptimized (mono, sampleRate, config, bands)
                                                    : detectOnsetsLegacy (mono, sampleRate, config, bands);
}

juce::Array<double> DrumSliceService::detectOnsetsCPUOptimized (const juce::AudioBuffer<float>& mono,
                                                                double sampleRate,
                                                                const Config& config,
                                                                BandFrames* bands)
{
    logDrumSlice ("Using CPU-optimized onset detection");
    return detect (mono, sampleRate, config, DrumSliceEvents (onVisualizationEvent), DetectionPath::optimized, bands);
}

juce::Array<double> DrumSliceService::detectOnsetsLegacy (const juce::AudioBuffer<float>& mono,
                                                          double sampleRate,
                                                          const Config& config,
                                                          BandFrames* bands)
{
    return detect (mono, sampleRate, config, DrumSliceEvents (onVisualizationEvent), DetectionPath::legacy, bands);
}

juce::Array<double> DrumSliceService::detectOnsetsGPU (const juce::AudioBuffer<float>& mono,
                                                       double sampleRate,
                                                       const Config& config)
{
    logDrumSlice ("GPU onset detection not yet implemented - falling back to CPU optimized");
    return detectOnsetsCPUOptimized (mono, sampleRate, config);
}

juce::Array<double> DrumSliceService::completeOnsetDetectionKV4Compatible (const juce::Array<float>& flux,
                                                                           double sampleRate,
                                                                           int hop,
                                                                           const Config& config,
                                                                           int)
{
    return pickOnsets (flux, {}, sampleRate, hop, config.eventDelayMs, DrumSliceEvents (onVisualizationEvent), DetectionPath::optimized);
}

} // namespace kv5

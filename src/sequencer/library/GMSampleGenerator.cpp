#include "sequencer/library/GMSampleGenerator.h"

#include "audio/AudioFormats.h"
#include "audio/MonoMix.h"
#include "core/DataPaths.h"
#include "core/TaggedLog.h"

#include <random>

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[GMSampleGenerator] " };
constexpr float peakLimit = 0.9f;
constexpr int synthesisedLength = 11025, numFolderLevels = 10;
constexpr std::uint32_t snareSeed = 42;

struct Drum
{
    DrumCategory category;
    int midiNote;
    float gain;
    void (*generate) (juce::AudioBuffer<float>&);
    const char* logName;
    std::array<const char*, 10> fileNames; ///< The best first; null after the last.
};

constexpr Drum drums[] = {
    { DrumCategory::Kick, 36, 1.0f, GMSampleGenerator::generateKick, "KICK",
      { "808_kick.wav", "Bass Drum 1.wav", "Acoustic Bass Drum.wav", "kick.wav" } },
    { DrumCategory::Snare, 38, 1.496f, GMSampleGenerator::generateSnare, "SNARE",
      { "808_snare.wav", "Acoustic Snare.wav", "Electric Snare.wav", "snare.wav" } },
    { DrumCategory::HiHat, 42, 0.398f, GMSampleGenerator::generateHiHat, "HIHAT",
      { "808_closed_hat.wav", "808_open_hat.wav", "Closed Hi-hat.wav", "Open Hi-hat.wav", "hihat.wav" } },
    { DrumCategory::Perc, 39, 0.668f, GMSampleGenerator::generateClap, "PERCUSSION",
      { "808_clap.wav", "808_cowbell.wav", "808_rimshot.wav", "808_clave.wav", "Open Hi Conga.wav", "Low Conga.wav", "Hi Bongo.wav",
        "Claves.wav", "hand clap.wav", "perc.wav" } },
    { DrumCategory::Tom, 45, 1.0f, GMSampleGenerator::generateTom, "TOM",
      { "808_lo_tom.wav", "808_mid_tom.wav", "808_hi_tom.wav", "Low Tom.wav", "High Tom.wav", "Hi Mid Tom.wav", "tom.wav" } },
    { DrumCategory::Cymbal, 49, 0.631f, GMSampleGenerator::generateCymbal, "CYMBAL",
      { "808_cymbal.wav", "Crash Cymbal 1.wav", "Crash Cymbal 2.wav", "Ride Cymbal 1.wav", "cymbal.wav" } }
};

const Drum& findDrumOrKick (DrumCategory category) noexcept
{
    for (const auto& drum : drums)
        if (drum.category == category)
            return drum;

    return drums[0];
}

double sine (double cycles)
{
    return std::sin (juce::MathConstants<double>::twoPi * cycles);
}

/** The attack of a drum: a falling offset over its first samples. */
double click (int n, int length, double level, double fallPerSample)
{
    return n < length ? level * std::exp (-fallPerSample * n) : 0.0;
}

/** A pitch that falls from endHz + dropHz towards endHz. */
struct Glide
{
    double endHz, dropHz, fallPerSecond;
    double cycles = 0.0;

    /** The phase, one sample further. */
    double advance (double seconds) { return cycles += (endHz + dropHz * std::exp (-fallPerSecond * seconds)) / GMSampleGenerator::sampleRate; }
};

/** Scales the engine's output itself, because the standard distributions differ between libraries. */
struct Noise
{
    std::mt19937 engine { std::random_device() () };

    double next() { return (double) engine() / 2147483648.0 - 1.0; }
};

/** The formula is given the index of each sample and its time in seconds. */
template <typename Formula>
void synthesise (juce::AudioBuffer<float>& buffer, Formula&& formula)
{
    buffer.clear();

    for (int n = 0; n < buffer.getNumSamples(); ++n)
        buffer.setSample (0, n, (float) formula (n, n / GMSampleGenerator::sampleRate));
}
} // namespace

std::optional<LoadedAudio> readPreviewSound (const juce::File& file, const std::function<bool()>& shouldStop)
{
    const auto reader = openAudioFile (file);

    if (reader == nullptr)
        return {};

    if (reader->lengthInSamples == 0)
        return LoadedAudio { { 1, 0 }, reader->sampleRate };

    const auto audio = readWholeFile (*reader, shouldStop);

    if (! audio)
        return {};

    auto mono = mixFirstTwoChannels (audio->buffer);

    if (const auto peak = mono.getMagnitude (0, mono.getNumSamples()); peak > peakLimit)
        mono.applyGain (peakLimit / peak);

    return LoadedAudio { std::move (mono), audio->sampleRate };
}

//==============================================================================
GMSampleGenerator& GMSampleGenerator::getInstance()
{
    static GMSampleGenerator instance (getSearchFolders (DataPaths::getExecutableFile().getParentDirectory()));
    return instance;
}

GMSampleGenerator::GMSampleGenerator (std::vector<juce::File> searchFolders) : folders_ (std::move (searchFolders))
{
    loadOrGenerateSamples();
}

std::vector<juce::File> GMSampleGenerator::getSearchFolders (const juce::File& executableFolder)
{
    std::vector<juce::File> folders;

    for (auto folder = executableFolder; folders.size() < numFolderLevels; folder = folder.getParentDirectory())
        folders.push_back (folder.getChildFile ("Samples"));

    folders.push_back (DataPaths::getUserDataDirectory().getChildFile ("Samples"));
    folders.push_back (DataPaths::getAppDirectory().getChildFile ("data").getChildFile ("drums"));
    return folders;
}

void GMSampleGenerator::reloadFromDisk()
{
    samples_.clear();
    loadOrGenerateSamples();
}

void GMSampleGenerator::loadOrGenerateSamples()
{
    logLine ("=== Loading GM drum samples ===");

    for (const auto& drum : drums)
    {
        const auto loads = [&] (const char* name) { return name != nullptr && loadWavFile (drum.category, name); };

        if (std::any_of (drum.fileNames.begin(), drum.fileNames.end(), loads))
            continue;

        samples_[drum.category] = { { 1, synthesisedLength }, sampleRate };
        drum.generate (samples_[drum.category].buffer);
        logLine ("Using synthesized " + juce::String (drum.logName));
    }

    logLine ("=== Done loading GM samples ===");
}

bool GMSampleGenerator::loadWavFile (DrumCategory category, const juce::String& fileName)
{
    const auto folder = std::find_if (folders_.begin(), folders_.end(), [&] (const auto& f) { return f.getChildFile (fileName).existsAsFile(); });

    if (folder == folders_.end())
    {
        logLine ("WAV not found: " + fileName);
        return false;
    }

    const auto file = folder->getChildFile (fileName);
    logLine ("Found WAV: " + file.getFullPathName());
    auto sound = readPreviewSound (file);

    if (! sound)
    {
        logLine ("Failed to read WAV: " + file.getFullPathName());
        return false;
    }

    logLine ("Loaded WAV: " + fileName + " (" + juce::String (sound->buffer.getNumSamples()) + " samples)");
    samples_[category] = std::move (*sound);
    return true;
}

const LoadedAudio& GMSampleGenerator::getSound (DrumCategory category) const noexcept
{
    const auto found = samples_.find (category);
    return found != samples_.end() ? found->second : noSound_;
}

int GMSampleGenerator::getMidiNote (DrumCategory category) noexcept
{
    return findDrumOrKick (category).midiNote;
}

float GMSampleGenerator::getPreviewGain (DrumCategory category) noexcept
{
    return findDrumOrKick (category).gain;
}

//==============================================================================
void GMSampleGenerator::generateKick (juce::AudioBuffer<float>& buffer)
{
    Glide pitch { 50.0, 150.0, 20.0 };

    synthesise (buffer, [&] (int n, double t) { return 0.8 * (std::exp (-15.0 * t) * sine (pitch.advance (t)) + click (n, 100, 0.5, 0.05)); });
}

void GMSampleGenerator::generateSnare (juce::AudioBuffer<float>& buffer)
{
    Glide pitch { 140.0, 200.0, 15.0 };
    Noise noise { std::mt19937 (snareSeed) };

    synthesise (buffer, [&] (int n, double t)
                {
                    const auto wires = 0.45 * std::exp (-12.0 * t) * noise.next();
                    const auto head = 0.35 * std::exp (-20.0 * t) * sine (pitch.advance (t));
                    return 0.75 * (wires + head + click (n, 100, 0.5, 0.06));
                });
}

void GMSampleGenerator::generateHiHat (juce::AudioBuffer<float>& buffer)
{
    Noise noise;

    synthesise (buffer, [&] (int, double t)
                { return 0.5 * std::exp (-40.0 * t) * (0.7 * noise.next() + 0.3 * sine (8000.0 * t) + 0.2 * sine (12000.0 * t)); });
}

void GMSampleGenerator::generateClap (juce::AudioBuffer<float>& buffer)
{
    Glide pitch { 200.0, 180.0, 8.0 };

    synthesise (buffer, [&] (int n, double t)
                {
                    const auto phase = pitch.advance (t);
                    const auto partials = sine (phase) + 0.35 * sine (2.0 * phase) + 0.15 * sine (3.0 * phase);
                    return 0.7 * (partials * std::exp (-9.0 * t) + click (n, 80, 0.4, 0.08));
                });
}

void GMSampleGenerator::generateTom (juce::AudioBuffer<float>& buffer)
{
    Glide pitch { 100.0, 200.0, 8.0 };

    synthesise (buffer, [&] (int, double t) { return 0.7 * std::exp (-8.0 * t) * sine (pitch.advance (t)); });
}

void GMSampleGenerator::generateCymbal (juce::AudioBuffer<float>& buffer)
{
    Noise noise;

    synthesise (buffer, [&] (int, double t)
                {
                    const auto partials = 0.3 * sine (3000.0 * t) + 0.25 * sine (5500.0 * t) + 0.2 * sine (8200.0 * t) + 0.15 * sine (11000.0 * t);
                    return 0.5 * std::exp (-3.0 * t) * (0.4 * noise.next() + partials);
                });
}

} // namespace kv5

#include "core/TaggedLog.h"
#include "pages/smode/SegmentAudio.h"
#include "pages/smode/SpectralColours.h"
#include "pages/smode/StemWaveformComponent.h"

namespace kv5
{
namespace
{
    constexpr TaggedLog logLine { "[StemWaveform] " }, logDone { "✅ [StemWaveform] " };

    bool hasAudio (const StemData* stem)
    {
        return stem != nullptr && stem->audio->getNumSamples() > 0;
    }
} // namespace

void StemWaveformComponent::computeSpectralColorsAsync()
{
    const auto* stem = model.getStem (stemIndex);

    if (! hasAudio (stem))
        return;

    if (stem->spectralColoursValid && ! stem->spectralColours.empty())
    {
        setSpectralColours (stem->spectralColours);
        logLine ("Spectral colors restored from cache (" + juce::String (spectralColours.size()) + " slices)");
        return;
    }

    colourWorker.replace ([this, audio = stem->audio, sampleRate = smode::sampleRateOf (model)] (const Worker::Job& job)
    {
        job.post ([this, audio, sampleRate, colours = smode::computeSpectralColours (*audio, sampleRate, job.stopCheck())]
        {
            setSpectralColours (colours);
            keepSpectralColoursInModel (*audio, sampleRate);
            logDone ("Spectral async done: " + juce::String (colours.size()) + " slices (cached in model)");
        });
    });
}

void StemWaveformComponent::computeSpectralColors()
{
    const auto* stem = model.getStem (stemIndex);

    if (! hasAudio (stem))
    {
        setSpectralColours ({});
        return;
    }

    setSpectralColours (smode::computeSpectralColours (*stem->audio, smode::sampleRateOf (model)));
    logDone ("Spectral colors: " + juce::String (spectralColours.size()) + " slices");
}

void StemWaveformComponent::setSpectralColours (std::vector<juce::Colour> colours)
{
    spectralColours = std::move (colours);
    picture = {};
    repaint();
}

void StemWaveformComponent::keepSpectralColoursInModel (const juce::AudioBuffer<float>& analysed, double sampleRate)
{
    auto* stem = model.getStem (stemIndex);

    // The next song is in the model a while before the page replaces its lanes.
    if (stem == nullptr || stem->audio.get() != &analysed)
        return;

    auto colours = spectralColours;

    const juce::ScopedLock scopedLock (model.lock);
    stem->spectralColours.swap (colours);
    stem->spectralColoursSeconds = analysed.getNumSamples() / sampleRate;
    stem->spectralColoursValid = true;
}

} // namespace kv5

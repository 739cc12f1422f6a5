#include "pages/wavepreview/SelectionRenderer.h"

#include "audio/SoundTouchSource.h"
#include "processing/ProcessingCoordinatorService.h"
#include "processing/SelectionFile.h"

namespace kv5
{

namespace
{
constexpr int blockFrames = 4096;
constexpr int fadeFrames = 64;
constexpr int dynamicsBlockFrames = 512;
constexpr double shortestPieceSeconds = 0.005;
constexpr float safePeak = 0.99f;

/** The frames at which the selection starts, is sliced and ends. */
std::vector<int> findCuts (const PreviewAudio& audio, const SlicePlan& plan)
{
    const auto selection = audio.toFrames (plan.getSelection());
    const auto shortestPiece = juce::roundToInt (shortestPieceSeconds * audio.getSampleRate());
    std::vector<int> cuts { selection.getStart() };

    for (const auto slice : plan.getSlices())
    {
        const auto frames = audio.toFrames (slice);

        for (const auto cut : { frames.getStart(), frames.getEnd() })
            if (cut - cuts.back() > shortestPiece && selection.getEnd() - cut > shortestPiece)
                cuts.push_back (cut);
    }

    cuts.push_back (selection.getEnd());
    return cuts;
}

/** Stretches pieces of audio, each on its own: in one run over all of them hits would move by up to 30 ms, and
    slices would begin with the wrong sound.
*/
class PieceStretcher
{
public:
    PieceStretcher (const PreviewAudio& audio, const SoundSettings& sound, juce::AudioBuffer<float>& destination)
        : input (audio.getBuffer()), output (destination), interleaved ((size_t) (blockFrames * numChannels))
    {
        SoundTouchSource::setUpForDrums (stretcher, numChannels, audio.getSampleRate());
        stretcher.setTempo (sound.speed);
        stretcher.setPitchSemiTones (sound.pitchSemitones);
    }

    /** Writes no more than the target holds and leaves the rest of it as it is. False when told to stop. */
    bool stretch (juce::Range<int> piece, juce::Range<int> target, const SelectionRenderer::StopCheck& shouldStop)
    {
        unwritten = target;
        stretcher.clear();

        for (auto rest = piece; ! rest.isEmpty();)
        {
            if (shouldStop())
                return false;

            const auto numFrames = std::min (blockFrames, rest.getLength());
            feed (rest.getStart(), numFrames);
            rest.setStart (rest.getStart() + numFrames);
            collect();
        }

        stretcher.flush();
        collect();

        const auto numFaded = std::min (fadeFrames, target.getLength());
        output.applyGainRamp (target.getEnd() - numFaded, numFaded, 1.0f, 0.0f);
        return true;
    }

private:
    void feed (int start, int numFrames)
    {
        for (int channel = 0; channel < numChannels; ++channel)
            for (int i = 0; i < numFrames; ++i)
                interleaved[(size_t) (i * numChannels + channel)] = input.getSample (channel, start + i);

        stretcher.putSamples (interleaved.data(), (unsigned int) numFrames);
    }

    void collect()
    {
        while (const auto numFrames = (int) stretcher.receiveSamples (interleaved.data(), (unsigned int) std::min (blockFrames, unwritten.getLength())))
        {
            for (int channel = 0; channel < numChannels; ++channel)
                for (int i = 0; i < numFrames; ++i)
                    output.setSample (channel, unwritten.getStart() + i, interleaved[(size_t) (i * numChannels + channel)]);

            unwritten.setStart (unwritten.getStart() + numFrames);
        }
    }

    const juce::AudioBuffer<float>& input;
    juce::AudioBuffer<float>& output;
    const int numChannels = input.getNumChannels();
    std::vector<float> interleaved;
    soundtouch::SoundTouch stretcher;
    juce::Range<int> unwritten;
};

std::optional<juce::AudioBuffer<float>> stretchSelection (const PreviewAudio& audio, const SlicePlan& plan, const SoundSettings& sound,
                                                          const SelectionRenderer::StopCheck& shouldStop)
{
    const auto cuts = findCuts (audio, plan);
    const auto toOutput = [&] (int frame) { return std::round ((frame - cuts.front()) / sound.speed); };

    if (toOutput (cuts.back()) > std::numeric_limits<int>::max())
        throw std::bad_alloc();

    juce::AudioBuffer<float> output (audio.getBuffer().getNumChannels(), (int) toOutput (cuts.back()));
    output.clear();
    PieceStretcher stretcher (audio, sound, output);

    for (size_t i = 1; i < cuts.size(); ++i)
        if (! stretcher.stretch ({ cuts[i - 1], cuts[i] }, { (int) toOutput (cuts[i - 1]), (int) toOutput (cuts[i]) }, shouldStop))
            return {};

    return output;
}

juce::AudioBuffer<float> copyFrames (const juce::AudioBuffer<float>& buffer, juce::Range<int> frames)
{
    juce::AudioBuffer<float> copy (buffer.getNumChannels(), frames.getLength());

    for (int channel = 0; channel < copy.getNumChannels(); ++channel)
        copy.copyFrom (channel, 0, buffer, channel, frames.getStart(), frames.getLength());

    return copy;
}

std::optional<juce::File> writeSelection (const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    const auto file = SelectionFile::prepareNew();

    if (writeWav (file, buffer, 0, buffer.getNumSamples(), sampleRate, 16, buffer.getNumChannels()))
        return file;

    SelectionFile::discard (file);
    return {};
}

BatchExportItem describeExport (const BatchState& state, const juce::File& exportedFile)
{
    BatchExportItem item;
    item.exportedFile = exportedFile;
    item.sourceFile = state.file;
    item.songName = state.file.getFileNameWithoutExtension();
    item.speed = state.sound.speed;
    item.beatGrid = state.plan.getExportedGrid (item.speed);
    item.slicePoints = state.plan.getExportedPoints (item.speed);
    item.jobMode = (int) (item.slicePoints.empty() ? ProcessingMode::TempoFirst : ProcessingMode::GridSlice);
    return item;
}
} // namespace

std::optional<juce::AudioBuffer<float>> SelectionRenderer::render (const PreviewAudio& audio, const SlicePlan& plan, const SoundSettings& sound,
                                                                   const StopCheck& shouldStop)
{
    auto buffer = sound.isStretched() ? stretchSelection (audio, plan, sound, shouldStop)
                                      : copyFrames (audio.getBuffer(), audio.toFrames (plan.getSelection()));

    if (! buffer || shouldStop())
        return {};

    if (sound.hasDynamics())
        applyDynamics (*buffer, audio.getSampleRate(), sound.dynamics);

    if (const auto peak = buffer->getMagnitude (0, buffer->getNumSamples()); peak > 1.0f)
        buffer->applyGain (safePeak / peak);

    return buffer;
}

void SelectionRenderer::applyDynamics (juce::AudioBuffer<float>& buffer, double sampleRate, const ProcessingParams& params)
{
    dynamics.prepare (sampleRate, dynamicsBlockFrames);

    // A gate takes the attack of the hit that opens it, so the beginning opens it beforehand. The compressor would
    // go on ringing with what it had heard.
    const auto openingFrames = juce::roundToInt (5.0 * params.gateAttack * 0.001 * sampleRate);
    auto beginning = copyFrames (buffer, { 0, std::min (openingFrames, buffer.getNumSamples()) });
    auto gateAlone = params;
    gateAlone.compressorEnabled = gateAlone.limiterEnabled = false;
    dynamics.setParams (gateAlone);
    dynamics.processBuffer (beginning, sampleRate, false);

    dynamics.setParams (params);
    dynamics.processBuffer (buffer, sampleRate, true); // goes on from there
}

std::optional<BatchExportItem> SelectionRenderer::exportSelection (const PreviewAudio& audio, const BatchState& state, const StopCheck& shouldStop)
{
    // A job with slice points writes beside its input, and a batch is to leave the user's folders alone.
    if (state.isUnedited() && state.plan.isAutoMode())
        return describeExport (state, state.file);

    try
    {
        if (const auto buffer = render (audio, state.plan, state.sound, shouldStop); buffer && ! shouldStop())
            if (const auto file = writeSelection (*buffer, audio.getSampleRate()))
                return describeExport (state, *file);
    }
    catch (const std::exception& error)
    {
        juce::Logger::writeToLog ("[WavePreviewPage] Rendering " + state.file.getFileName() + " failed: " + error.what());
    }

    return {};
}

} // namespace kv5

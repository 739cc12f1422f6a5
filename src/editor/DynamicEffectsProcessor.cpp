#include "editor/DynamicEffectsProcessor.h"

#include "editor/EffectTypes.h"

namespace kv4juce
{
namespace
{
constexpr const char* tag = "[DynamicEffectsProcessor] ";

/** One effect that runs out of memory shall not take the others' work with it. */
template <typename Step>
void skipOnFailure (const EffectProcessor& effect, Step&& step) noexcept
{
    try
    {
        step();
    }
    catch (const std::exception& error)
    {
        trace (tag, effect.getEffectName(), " skipped: ", error.what());
    }
}
} // namespace

template <typename Action>
void DynamicEffectsProcessor::forEachListedEffect (Action&& action)
{
    for (auto& entry : entries)
        if (entry.processor != nullptr)
            action (*entry.processor);
}

template <typename Action>
void DynamicEffectsProcessor::forEachEffect (Action&& action)
{
    std::apply ([&] (auto&... effect) { (action (effect), ...); }, fixed);
    forEachListedEffect (action);
}

template <typename Action>
void DynamicEffectsProcessor::forEachStage (Action&& action)
{
    action (*getCompressor());
    action (*getEQ());
    forEachListedEffect (action);
}

std::unique_ptr<EffectProcessor> DynamicEffectsProcessor::createEffect (const juce::String& effectType)
{
    for (const auto& known : effectTypes())
        if (effectType == known.type)
            return known.create();

    return nullptr;
}

std::unique_ptr<DynamicEffectsProcessor> DynamicEffectsProcessor::createCopy() const
{
    auto copy = std::make_unique<DynamicEffectsProcessor>();
    const juce::ScopedLock held (lock);

    copy->getCompressor()->copySettingsFrom (std::get<CompressorProcessor> (fixed));
    copy->getEQ()->copySettingsFrom (std::get<EQProcessor> (fixed));

    for (const auto& entry : entries)
    {
        auto processor = createEffect (entry.effectType);

        if (processor != nullptr)
            processor->copySettingsFrom (*entry.processor);

        copy->entries.push_back ({ entry.effectId, entry.effectType, std::move (processor) });
    }

    return copy;
}

void DynamicEffectsProcessor::prepare (const juce::dsp::ProcessSpec& spec)
{
    const juce::ScopedLock held (lock);

    livePiece.setSize ((int) spec.numChannels, EffectProcessor::maxLiveBlockSize);
    currentSpec = spec;
    isPrepared = true;

    forEachEffect ([this] (EffectProcessor& effect) { effect.prepare (currentSpec); });
}

void DynamicEffectsProcessor::reset()
{
    const juce::ScopedLock held (lock);
    forEachEffect ([] (EffectProcessor& effect) { effect.reset(); });
}

void DynamicEffectsProcessor::process (juce::AudioBuffer<float>& buffer)
{
    const juce::ScopedLock held (lock);
    const auto numChannels = (juce::uint32) buffer.getNumChannels();

    if (isPrepared && numChannels > 0 && numChannels != currentSpec.numChannels)
        prepare ({ currentSpec.sampleRate, currentSpec.maximumBlockSize, numChannels });

    forEachStage ([&] (EffectProcessor& effect) { effect.process (buffer); });
}

void DynamicEffectsProcessor::renderWhole (juce::AudioBuffer<float>& sample, double sampleRate)
{
    const juce::ScopedLock held (lock);

    forEachStage ([&] (EffectProcessor& effect)
    {
        if (! effect.getEnabled())
            return;

        skipOnFailure (effect, [&]
        {
            effect.prepare ({ sampleRate, (juce::uint32) sample.getNumSamples(), (juce::uint32) sample.getNumChannels() });
            effect.process (sample);
        });

        if (isPrepared)
            skipOnFailure (effect, [&] { effect.prepare (currentSpec); });
    });
}

void DynamicEffectsProcessor::renderWhole (juce::AudioBuffer<float>& sample)
{
    const juce::ScopedLock held (lock);
    renderWhole (sample, currentSpec.sampleRate);
}

void DynamicEffectsProcessor::processLive (juce::AudioBuffer<float>& block) noexcept
{
    const juce::ScopedTryLock held (lock);

    if (! held.isLocked() || ! isPrepared || block.getNumChannels() == 0)
        return;

    const auto longestPiece = juce::jmin ((int) currentSpec.maximumBlockSize, EffectProcessor::maxLiveBlockSize);

    for (int start = 0; longestPiece > 0 && start < block.getNumSamples(); start += longestPiece)
        processLivePiece (block, start, juce::jmin (longestPiece, block.getNumSamples() - start));
}

/** Whatever the device hands over, the effects get the size and the channels that they were prepared for. */
void DynamicEffectsProcessor::processLivePiece (juce::AudioBuffer<float>& block, int start, int numSamples) noexcept
{
    const auto numChannels = (int) currentSpec.numChannels;
    livePiece.setSize (numChannels, numSamples, false, false, true);

    for (int channel = 0; channel < numChannels; ++channel)
        livePiece.copyFrom (channel, 0, block, juce::jmin (channel, block.getNumChannels() - 1), start, numSamples);

    forEachStage ([this] (EffectProcessor& effect)
    {
        effect.setFixedLength (true);
        skipOnFailure (effect, [&] { effect.process (livePiece); });
        effect.setFixedLength (false);
    });

    for (int channel = 0; channel < juce::jmin (numChannels, block.getNumChannels()); ++channel)
        block.copyFrom (channel, start, livePiece, channel, 0, numSamples);
}

void DynamicEffectsProcessor::addEffect (const juce::String& effectId, const juce::String& effectType)
{
    EffectEntry entry { effectId, effectType, createEffect (effectType) };
    const juce::ScopedLock held (lock);

    removeEffect (entry.effectId);

    if (entry.processor != nullptr && isPrepared)
        entry.processor->prepare (currentSpec);

    entries.push_back (std::move (entry));
}

void DynamicEffectsProcessor::removeEffect (const juce::String& effectId)
{
    const juce::ScopedLock held (lock);
    const auto hasTheId = [&] (const EffectEntry& entry) { return entry.effectId == effectId; };

    entries.erase (std::remove_if (entries.begin(), entries.end(), hasTheId), entries.end());
}

void DynamicEffectsProcessor::clearAllEffects()
{
    const juce::ScopedLock held (lock);

    trace (tag, "Clearing all ", entries.size(), " effects from chain");
    entries.clear();
}

void DynamicEffectsProcessor::setEffectEnabled (const juce::String& effectId, bool shouldBeEnabled)
{
    const juce::ScopedLock held (lock);

    if (auto* effect = findEffect (effectId))
        effect->setEnabled (shouldBeEnabled);
}

void DynamicEffectsProcessor::setEffectParameter (const juce::String& effectId, const juce::String& parameterId, float value)
{
    const juce::ScopedLock held (lock);

    if (auto* effect = findEffect (effectId))
        effect->setParameter (parameterId, value);
}

EffectProcessor* DynamicEffectsProcessor::findEffect (const juce::String& effectId) const
{
    const juce::ScopedLock held (lock);

    for (const auto& entry : entries)
        if (entry.effectId == effectId)
            return entry.processor.get();

    return nullptr;
}

juce::StringArray DynamicEffectsProcessor::getEffectIds() const
{
    const juce::ScopedLock held (lock);
    juce::StringArray ids;

    for (const auto& entry : entries)
        ids.add (entry.effectId);

    return ids;
}

} // namespace kv4juce

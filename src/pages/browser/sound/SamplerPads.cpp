#include "pages/browser/sound/SamplerPads.h"
#include "audio/MidiMappingService.h"

namespace kv5
{

static constexpr int numMidiNotes = 128;

SamplerPads::~SamplerPads()
{
    if (sampler_ != nullptr)
        sampler_->setSampleCache (nullptr);
}

void SamplerPads::connect (MidiMappingService* sampler, SamplePreviewCache& cache)
{
    sampler_ = sampler;

    if (sampler_ != nullptr)
        sampler_->setSampleCache (&cache);
}

bool SamplerPads::assign (const juce::Array<juce::File>& samplesOnPage)
{
    // The sampler shares the buffers of the preview cache, so it needs no copies of them.
    if (sampler_ != nullptr)
        sampler_->autoMapBrowserPage (samplesOnPage);

    return sampler_ != nullptr;
}

void SamplerPads::reload (const juce::File& sample)
{
    if (sampler_ != nullptr)
        for (const auto& slot : sampler_->getOccupiedSlotsMeta())
            if (slot.file == sample)
                sampler_->mapSampleToNote (slot.note, sample);
}

void SamplerPads::follow (const MovedFiles& moves)
{
    if (sampler_ == nullptr)
        return;

    for (const auto& slot : sampler_->getOccupiedSlotsMeta())
        for (const auto& [oldFile, newFile] : moves)
            if (slot.locked && slot.file == oldFile)
                sampler_->mapSampleToNote (slot.note, newFile);
}

//==============================================================================
bool SamplerPads::press (const juce::KeyPress& key)
{
    // The sampler knows its letters as capitals; X11 reports them as they are typed.
    const juce::KeyPress plainKey ((int) juce::CharacterFunctions::toUpperCase ((juce::juce_wchar) key.getKeyCode()));

    if (sampler_ == nullptr || ! sampler_->handleKeyPress (plainKey))
        return false;

    heldKeys_.press (plainKey.getKeyCode());
    return true;
}

void SamplerPads::release (int keyCode)
{
    sampler_->handleKeyRelease (juce::KeyPress (keyCode));
}

//==============================================================================
bool SamplerPads::learn (const juce::File& sample)
{
    if (sampler_ != nullptr)
        sampler_->beginMidiLearnForFile (sample);

    return sampler_ != nullptr;
}

void SamplerPads::endLearning()
{
    if (sampler_ != nullptr)
        sampler_->endMidiLearn();
}

bool SamplerPads::isLearning() const
{
    return sampler_ != nullptr && sampler_->midiLearnMode;
}

bool SamplerPads::unlock (const juce::File& sample)
{
    const auto note = getLockedNote (sample);

    if (note >= 0)
        sampler_->unlockNote (note);

    return note >= 0;
}

int SamplerPads::getLockedNote (const juce::File& sample) const
{
    return sampler_ != nullptr ? sampler_->getLockedNoteForFile (sample) : -1;
}

juce::File SamplerPads::getLockedSample (int pad) const
{
    return sampler_ != nullptr ? sampler_->getLockedFile (MidiMappingService::firstBrowserNote + pad) : juce::File();
}

std::vector<juce::File> SamplerPads::getLockedSamples() const
{
    std::vector<juce::File> samples;

    for (int note = 0; sampler_ != nullptr && note < numMidiNotes; ++note)
        if (const auto sample = sampler_->getLockedFile (note); sample != juce::File())
            samples.push_back (sample);

    return samples;
}

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

class MidiMappingService;

/** Three buttons that say and flip how the sampler plays: one voice or many, and whether samples and loops end with their note. */
class SamplerModeButtons : public juce::Component
{
public:
    static constexpr int buttonWidth = 48, gap = 4, width = 3 * buttonWidth + 2 * gap;

    SamplerModeButtons();

    /** Null for none; the buttons then do nothing. */
    void setSampler (MidiMappingService* sampler);

    /** For the return to the page: others switch the same sampler. */
    void showModes();

    void resized() override;

private:
    void flip (size_t mode);

    MidiMappingService* sampler_ = nullptr;
    std::array<juce::TextButton, 3> buttons_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SamplerModeButtons)
};

} // namespace kv5

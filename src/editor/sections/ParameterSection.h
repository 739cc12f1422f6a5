#pragma once

#include "editor/sections/BaseSection.h"

namespace kv4juce
{

class BufferSource;

/** Seven sliders that drive the fixed compressor and the fixed three-band EQ at the head of the chain. */
class ParameterSection : public BaseSection
{
public:
    ParameterSection();

    /** Null detaches the section. */
    void setBufferSource (BufferSource* source) noexcept { bufferSource = source; }

    void resized() override;

private:
    static constexpr size_t numCompressorSliders = 4, numSliders = 7;

    void createLabel (juce::Label& label, const juce::String& text);
    void createSlider (size_t index);
    void parameterChanged (size_t index);

    std::array<juce::Slider, numSliders> sliders;
    juce::Label compressorLabel, eqLabel;
    BufferSource* bufferSource = nullptr;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ParameterSection)
};

} // namespace kv4juce

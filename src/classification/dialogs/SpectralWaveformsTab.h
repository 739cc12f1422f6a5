#pragma once

#include "classification/dialogs/SpectralSeparateDialog.h"

namespace kv5
{

/** One row a band: its waveform, on which the filters and the transient boost are dragged, and its two gates. */
class SpectralSeparateDialog::WaveformsTab : public juce::Component
{
public:
    enum class DragType
    {
        None,
        HighPass,
        LowPass,
        TransientBoost
    };

    explicit WaveformsTab (SpectralSeparateDialog& dialog);

    /** Empty for a band that doesn't exist. */
    juce::Rectangle<int> getBandWaveformArea (int band) const;

    /** -1 outside all waveforms. */
    int getBandAtPosition (juce::Point<int> position) const;

    /** Where the zones of the two handles overlap, the high-pass wins. */
    DragType getDragTypeAtPosition (juce::Point<int> position, int band) const;

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void resized() override;

private:
    struct BandControls
    {
        juce::TextButton playButton { ">" };
        juce::ToggleButton floorToggle { "Floor" };
        juce::Slider floorSlider;
        juce::ToggleButton ceilingToggle { "Ceil" };
        juce::Slider ceilingSlider;
        juce::TextButton soloButton { "S" }, muteButton { "M" };
    };

    void addControls (int band);
    void addGate (juce::ToggleButton&, bool& isEnabled, juce::Slider&, float& threshold, juce::NormalisableRange<double> range);
    void addMark (juce::TextButton&, bool& isSet);

    /** The waveform and what stands beside it; the gates lie in the rest of the row. */
    juce::Rectangle<int> getUpperPart (int band) const;
    juce::Rectangle<int> getRowArea (int band) const;

    void paintName (juce::Graphics&, int band) const;
    void paintWaveform (juce::Graphics&, int band) const;

    SpectralSeparateDialog& owner;
    std::array<BandControls, numBands> bandControls;
    int dragBand = -1, hoverBand = -1;
    DragType dragType = DragType::None;
    BandProcessor::Settings dragStartSettings;
    juce::Point<int> dragStartPosition;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WaveformsTab)
};

} // namespace kv5

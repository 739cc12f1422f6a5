#pragma once

#include "classification/dialogs/SpectralSeparateDialog.h"

namespace kv5
{

/** A table of what the analysis found in each band, in which the user says whether the band counts, and as what. */
class SpectralSeparateDialog::AnalysisTab : public juce::Component
{
public:
    explicit AnalysisTab (SpectralSeparateDialog& dialog);

    void updatePatterns();

    /** Takes the user's categories as they are now. A band whose category is gone becomes a kick. */
    void refreshCategoryComboBoxes();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    /** The cells of one line of the table. */
    struct Columns
    {
        explicit Columns (juce::Rectangle<int> line);
        juce::Rectangle<int> include, name, category, activity, rms, hits, pattern;
    };

    juce::Rectangle<int> getContentArea() const { return getLocalBounds().reduced (10); }
    juce::Rectangle<int> getHeaderArea() const { return getContentArea().withTrimmedTop (30).withHeight (24); }
    juce::Rectangle<int> getRowArea (int band) const;

    void populateCategoryComboBox (juce::ComboBox& box, int band);
    void paintHeader (juce::Graphics&) const;
    void paintBand (juce::Graphics&, const BandInfo& band, const Columns& cells) const;
    void paintPattern (juce::Graphics&, const BandInfo& band, juce::Rectangle<int> cell) const;

    SpectralSeparateDialog& owner;
    std::array<juce::ToggleButton, numBands> includeToggles;
    std::array<juce::ComboBox, numBands> categoryBoxes;
    juce::Label infoLabel { {}, "Click 'Analyze' to detect patterns" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AnalysisTab)
};

} // namespace kv5

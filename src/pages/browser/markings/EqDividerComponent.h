#pragma once

#include "classification/DrumAnalyzer.h"
#include "classification/DrumCategory.h"

#include <set>

namespace kv5
{

/** The chart of the samples' frequencies, one line for each, which filters the grid.

    A drag chooses a range and a double click gives it up. Of the buttons above the lines, a cube shows one colour
    alone and a letter one category. The chart tells of a filter only when the user changes it.
*/
class EqDividerComponent : public juce::Component
{
public:
    static constexpr float lowestHz = 20.0f, highestHz = 20000.0f;

    /** Both name the samples that pass the range and the category together. A user's category is given as Custom. */
    std::function<void (float minHz, float maxHz, const std::set<int>& passing)> onFrequencyRange;
    std::function<void (DrumCategory, const std::set<int>& passing)> onCategory;

    /** Names the samples whose colour is hidden. */
    std::function<void (const std::set<int>& excluded)> onExcludedColours;

    EqDividerComponent();
    ~EqDividerComponent() override;

    /** Also drops the filters, without telling. */
    void clearSamples();

    /** Adds or replaces a line, and takes no clicks until endProgressiveLoading(). Transparent stands for the band's colour. */
    void addSampleFrequency (int index, float hz, const juce::String& name, const juce::Colour& colour, DrumAnalyzer::DrumSubType subType);
    void setSampleMLCategory (int index, DrumCategory category);
    void setSampleIsLoop (int index, bool isLoop);

    /** Makes the buttons for the colours and categories that occur. */
    void endProgressiveLoading();

    /** Keeps a filter on a user's category, or on its colour, with the samples that are about to get the new one. */
    void followColourChanges (const std::map<juce::uint32, juce::Colour>& newColoursByOldArgb);

    /** As a drag does. */
    void selectRange (juce::Range<float> newRangeHz);
    bool filtersByRangeOrCategory() const noexcept;

    void paint (juce::Graphics& g) override;
    void resized() override;
    void mouseDown (const juce::MouseEvent& event) override;
    void mouseDrag (const juce::MouseEvent& event) override;
    void mouseUp (const juce::MouseEvent& event) override;
    void mouseDoubleClick (const juce::MouseEvent& event) override;

private:
    class FilterButton;

    struct Sample
    {
        float hz = lowestHz;
        juce::Colour colour;
        DrumCategory category = DrumCategory::Unknown;
        bool isLoop = false;
    };

    /** Unknown for none. The samples of a user's category are told by its colour. */
    struct CategoryFilter
    {
        DrumCategory category = DrumCategory::Unknown;
        juce::Uuid customId = juce::Uuid::null();
        juce::Colour customColour;

        bool passes (const Sample& sample) const noexcept;
        bool isSameAs (const CategoryFilter& other) const noexcept { return category == other.category && customId == other.customId; }
    };

    void addColourCubes (const std::set<juce::uint32>& colours);
    void addCategoryLetters (const std::set<DrumCategory>& categories, const std::set<juce::uint32>& colours);
    void addButton (const juce::String& letter, const juce::String& tooltip, juce::Colour colour,
                    std::function<bool()> isChosen, std::function<void()> onClick);
    void toggleColour (juce::Colour colour);
    void toggleCategory (const CategoryFilter& filter);
    void toggleCustomCategory (const juce::Uuid& id);
    bool hasShownColour (const Sample& sample) const noexcept { return ! isolatedColour || sample.colour == *isolatedColour; }
    std::set<int> getPassingSamples() const;

    juce::Rectangle<int> getPlotArea() const;
    float xOf (float hz) const noexcept;
    float frequencyAt (int x) const noexcept;
    void redrawLines();
    juce::Image drawLines() const;
    void paintScale (juce::Graphics& g) const;
    void paintRange (juce::Graphics& g, juce::Range<float> shownHz) const;

    static constexpr juce::Range<float> fullRange { lowestHz, highestHz };

    std::map<int, Sample> samples;
    bool isLoading = false;

    juce::Range<float> rangeHz = fullRange;
    CategoryFilter categoryFilter;
    std::optional<juce::Colour> isolatedColour;

    std::optional<int> dragStartX;
    std::optional<juce::Range<float>> draggedRangeHz;

    juce::OwnedArray<FilterButton> buttons;
    juce::Image lines; ///< Null when it has to be drawn anew.

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (EqDividerComponent)
};

} // namespace kv5

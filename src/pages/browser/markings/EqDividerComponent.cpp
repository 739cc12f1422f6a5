#include "pages/browser/markings/EqDividerComponent.h"
#include "classification/CustomCategoryManager.h"

namespace kv5
{

namespace
{
using SubType = DrumAnalyzer::DrumSubType;

constexpr int buttonRowHeight = 20, scaleHeight = 14, cubeWidth = 20, letterWidth = 26, rangeLabelWidth = 130, margin = 4;
constexpr int shortestDrag = 5, dashLength = 4;
constexpr float numDecades = 3.0f, cornerSize = 4.0f, hiddenLineAlpha = 0.2f;
constexpr int scaleMarksHz[] = { 50, 100, 200, 500, 1000, 2000, 5000, 10000 };
constexpr juce::uint32 backgroundColour = 0xff111116, gridColour = 0xff2a2a35, textColour = 0xff9a9aaa;

constexpr DrumCategory letteredCategories[] = { DrumCategory::Kick, DrumCategory::Snare,  DrumCategory::HiHat,
                                                DrumCategory::Tom,  DrumCategory::Cymbal, DrumCategory::Perc };

juce::Colour bandColour (float hz)
{
    const juce::Colour colours[] = { DrumColors::Kick, DrumColors::Snare, DrumColors::Tom, DrumColors::HiHatClosed };
    return colours[(size_t) DrumAnalyzer::frequencyToBand (hz)];
}

juce::String describeFrequency (float hz)
{
    if (hz < 999.5f)
        return juce::String (juce::roundToInt (hz)) + " Hz";

    return juce::String (hz / 1000.0f, 1).upToFirstOccurrenceOf (".0", false, false) + " kHz";
}

/** The colours that have a name: the sub-types' from low to high, then those that only a classification by hand gives. */
std::vector<std::pair<juce::Colour, juce::String>> getNamedColours()
{
    std::vector<std::pair<juce::Colour, juce::String>> named;

    for (int subType = 0; subType <= (int) SubType::Unknown; ++subType)
        named.emplace_back (DrumAnalyzer::getSubTypeColor ((SubType) subType), DrumAnalyzer::getSubTypeName ((SubType) subType));

    for (const auto& custom : CustomCategoryManager::getInstance().getCategories())
        named.emplace_back (custom.color, custom.name);

    for (const auto category : DrumMapping::userFacingCategories)
        named.emplace_back (DrumMapping::getCategoryColour (category), DrumMapping::getCategoryName (category));

    return named;
}
} // namespace

//==============================================================================
/** A letter in its colour, or without one a cube of that colour. */
class EqDividerComponent::FilterButton : public juce::Button
{
public:
    FilterButton (const juce::String& letter, juce::Colour buttonColour, std::function<bool()> isFilterChosen)
        : Button (letter), colour (buttonColour), isChosen (std::move (isFilterChosen))
    {
        setWantsKeyboardFocus (false); // the keys play the samples
    }

    bool isCube() const { return getButtonText().isEmpty(); }
    int getIdealWidth() const { return isCube() ? cubeWidth : letterWidth; }

    void paintButton (juce::Graphics& g, bool highlighted, bool) override
    {
        const auto area = getLocalBounds().toFloat().reduced (3.0f);
        const auto isFilled = isCube() || isChosen();

        g.setColour (colour.withAlpha (isFilled ? 1.0f : 0.18f));
        g.fillRoundedRectangle (area, 2.0f);

        if (isChosen() || highlighted)
        {
            g.setColour (juce::Colours::white.withAlpha (isChosen() ? 1.0f : 0.5f));
            g.drawRoundedRectangle (area.expanded (2.0f), 3.0f, 1.5f);
        }

        g.setColour (isFilled ? colour.contrasting() : colour);
        g.setFont (juce::Font (12.0f, juce::Font::bold));
        g.drawFittedText (getButtonText(), getLocalBounds(), juce::Justification::centred, 1);
    }

private:
    const juce::Colour colour;
    const std::function<bool()> isChosen;
};

//==============================================================================
EqDividerComponent::EqDividerComponent() : Component ("Frequency Chart") {}
EqDividerComponent::~EqDividerComponent() = default;

void EqDividerComponent::clearSamples()
{
    samples.clear();
    buttons.clear();
    isLoading = false;
    rangeHz = fullRange;
    categoryFilter = {};
    isolatedColour.reset();
    dragStartX.reset();
    draggedRangeHz.reset();
    redrawLines();
}

void EqDividerComponent::addSampleFrequency (int index, float hz, const juce::String&, const juce::Colour& colour, SubType)
{
    auto& sample = samples[index];
    sample.hz = fullRange.clipValue (hz);
    sample.colour = colour.isTransparent() ? bandColour (hz) : colour;

    isLoading = true;
    buttons.clear();
    redrawLines();
}

void EqDividerComponent::setSampleMLCategory (int index, DrumCategory category)
{
    if (const auto found = samples.find (index); found != samples.end())
        found->second.category = category;

    redrawLines();
}

void EqDividerComponent::setSampleIsLoop (int index, bool isLoop)
{
    if (const auto found = samples.find (index); found != samples.end())
        found->second.isLoop = isLoop;

    redrawLines();
}

//==============================================================================
void EqDividerComponent::endProgressiveLoading()
{
    // The button of a filter in force stays when its last sample has gone, or the filter could not be lifted.
    std::set<DrumCategory> categories { categoryFilter.category };
    std::set<juce::uint32> colours;

    if (isolatedColour)
        colours.insert (isolatedColour->getARGB());

    for (const auto& [index, sample] : samples)
    {
        categories.insert (sample.category);
        colours.insert (sample.colour.getARGB());
    }

    isLoading = false;
    buttons.clear();
    addColourCubes (colours);
    addCategoryLetters (categories, colours);
    resized();
}

void EqDividerComponent::addColourCubes (const std::set<juce::uint32>& colours)
{
    const auto addCube = [this] (juce::Colour colour, const juce::String& name)
    {
        addButton ({}, name, colour, [this, colour] { return isolatedColour == colour; }, [this, colour] { toggleColour (colour); });
    };

    auto remaining = colours;

    for (const auto& [colour, name] : getNamedColours())
        if (remaining.erase (colour.getARGB()) > 0)
            addCube (colour, name);

    for (const auto argb : remaining)
        addCube (juce::Colour (argb), DrumMapping::getCategoryName (DrumCategory::Custom));
}

void EqDividerComponent::addCategoryLetters (const std::set<DrumCategory>& categories, const std::set<juce::uint32>& colours)
{
    for (const auto category : letteredCategories)
    {
        const juce::String name (DrumMapping::getCategoryName (category));

        if (categories.count (category) > 0)
            addButton (name.substring (0, 1), name, DrumMapping::getCategoryColour (category),
                       [this, category] { return categoryFilter.category == category; },
                       [this, category] { toggleCategory ({ category, juce::Uuid::null(), {} }); });
    }

    for (const auto& custom : CustomCategoryManager::getInstance().getCategories())
    {
        const auto isChosen = [this, id = custom.id] { return categoryFilter.category == DrumCategory::Custom && categoryFilter.customId == id; };

        if (isChosen() || (custom.enabled && colours.count (custom.color.getARGB()) > 0))
            addButton (CustomCategory::letterOrPlaceholder (custom.letter), custom.name, custom.color, isChosen,
                       [this, id = custom.id] { toggleCustomCategory (id); });
    }
}

void EqDividerComponent::addButton (const juce::String& letter, const juce::String& tooltip, juce::Colour colour,
                                    std::function<bool()> isChosen, std::function<void()> onClick)
{
    auto* button = buttons.add (std::make_unique<FilterButton> (letter, colour, std::move (isChosen)));
    button->setTitle (tooltip);
    button->setTooltip (tooltip);
    button->onClick = std::move (onClick);
    addAndMakeVisible (button);
}

//==============================================================================
bool EqDividerComponent::CategoryFilter::passes (const Sample& sample) const noexcept
{
    if (category == DrumCategory::Custom)
        return sample.colour == customColour;

    return category == DrumCategory::Unknown || sample.category == category;
}

bool EqDividerComponent::filtersByRangeOrCategory() const noexcept
{
    return rangeHz != fullRange || categoryFilter.category != DrumCategory::Unknown;
}

std::set<int> EqDividerComponent::getPassingSamples() const
{
    std::set<int> passing;

    for (const auto& [index, sample] : samples)
        if (sample.hz >= rangeHz.getStart() && sample.hz <= rangeHz.getEnd() && categoryFilter.passes (sample))
            passing.insert (passing.end(), index);

    return passing;
}

void EqDividerComponent::followColourChanges (const std::map<juce::uint32, juce::Colour>& newColoursByOldArgb)
{
    const auto follow = [&] (juce::Colour& colour)
    {
        if (const auto found = newColoursByOldArgb.find (colour.getARGB()); found != newColoursByOldArgb.end())
            colour = found->second;
    };

    follow (categoryFilter.customColour);

    if (isolatedColour)
        follow (*isolatedColour);
}

void EqDividerComponent::selectRange (juce::Range<float> newRangeHz)
{
    repaint();

    if (std::exchange (rangeHz, newRangeHz) != newRangeHz && onFrequencyRange)
        onFrequencyRange (rangeHz.getStart(), rangeHz.getEnd(), getPassingSamples());
}

void EqDividerComponent::toggleColour (juce::Colour colour)
{
    isolatedColour = isolatedColour == colour ? std::nullopt : std::optional (colour);
    redrawLines();

    std::set<int> excluded;

    for (const auto& [index, sample] : samples)
        if (! hasShownColour (sample))
            excluded.insert (excluded.end(), index);

    juce::NullCheckedInvocation::invoke (onExcludedColours, excluded);
}

void EqDividerComponent::toggleCategory (const CategoryFilter& filter)
{
    categoryFilter = categoryFilter.isSameAs (filter) ? CategoryFilter() : filter;
    redrawLines();
    juce::NullCheckedInvocation::invoke (onCategory, categoryFilter.category, getPassingSamples());
}

void EqDividerComponent::toggleCustomCategory (const juce::Uuid& id)
{
    if (categoryFilter.customId == id)
        toggleCategory ({});
    else if (const auto* custom = CustomCategoryManager::getInstance().getCategory (id))
        toggleCategory ({ DrumCategory::Custom, id, custom->color });
}

//==============================================================================
void EqDividerComponent::mouseDown (const juce::MouseEvent& event)
{
    if (! isLoading && ! samples.empty() && ! event.mods.isPopupMenu() && getPlotArea().contains (event.getPosition()))
        dragStartX = event.x;
}

void EqDividerComponent::mouseDrag (const juce::MouseEvent& event)
{
    if (! dragStartX)
        return;

    draggedRangeHz.reset();

    if (std::abs (event.x - *dragStartX) >= shortestDrag)
        draggedRangeHz = juce::Range<float>::between (frequencyAt (*dragStartX), frequencyAt (event.x));

    repaint();
}

void EqDividerComponent::mouseUp (const juce::MouseEvent&)
{
    dragStartX.reset();

    if (const auto dragged = std::exchange (draggedRangeHz, std::nullopt))
        selectRange (dragged->isEmpty() ? rangeHz : *dragged);
}

void EqDividerComponent::mouseDoubleClick (const juce::MouseEvent&)
{
    selectRange (fullRange);
}

//==============================================================================
juce::Rectangle<int> EqDividerComponent::getPlotArea() const
{
    return getLocalBounds().withTrimmedTop (buttonRowHeight);
}

float EqDividerComponent::xOf (float hz) const noexcept
{
    return (float) getWidth() * std::log10 (hz / lowestHz) / numDecades;
}

float EqDividerComponent::frequencyAt (int x) const noexcept
{
    return fullRange.clipValue (lowestHz * std::pow (10.0f, numDecades * (float) x / (float) std::max (1, getWidth())));
}

void EqDividerComponent::resized()
{
    const auto idealWidth = std::accumulate (buttons.begin(), buttons.end(), 0, [] (int sum, auto* button) { return sum + button->getIdealWidth(); });
    auto row = getLocalBounds().removeFromTop (buttonRowHeight).reduced (margin, 0).withTrimmedRight (rangeLabelWidth);
    const auto scale = std::min (1.0f, (float) row.getWidth() / (float) std::max (1, idealWidth));

    for (auto* button : buttons)
        button->setBounds (row.removeFromLeft ((int) (scale * (float) button->getIdealWidth())));

    redrawLines();
}

void EqDividerComponent::redrawLines()
{
    // Thousands of samples arrive in one go; while there is no image, a paint is due already.
    if (std::exchange (lines, {}).isValid())
        repaint();
}

juce::Image EqDividerComponent::drawLines() const
{
    const auto isShown = [this] (const Sample& sample) { return hasShownColour (sample) && categoryFilter.passes (sample); };
    const auto width = std::max (1, getWidth()), height = std::max (1, getPlotArea().getHeight() - scaleHeight);
    std::vector<const Sample*> columns ((size_t) width);

    for (const auto& [index, sample] : samples)
        if (auto& column = columns[(size_t) juce::jlimit (0, width - 1, (int) xOf (sample.hz))]; column == nullptr || isShown (sample))
            column = &sample;

    juce::Image image (juce::Image::ARGB, width, height, true);
    juce::Graphics g (image);

    for (int x = 0; x < width; ++x)
    {
        if (const auto* sample = columns[(size_t) x])
        {
            const auto strokeLength = sample->isLoop ? dashLength : height;
            g.setColour (sample->colour.withAlpha (isShown (*sample) ? 1.0f : hiddenLineAlpha));

            for (int y = 0; y < height; y += 2 * strokeLength)
                g.fillRect (x, y, 1, strokeLength);
        }
    }

    return image;
}

void EqDividerComponent::paint (juce::Graphics& g)
{
    g.setColour (juce::Colour (backgroundColour));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), cornerSize);
    g.setFont (11.0f);
    paintScale (g);

    if (lines.isNull())
        lines = drawLines();

    g.setOpacity (1.0f);
    g.setImageResamplingQuality (juce::Graphics::lowResamplingQuality);
    g.drawImageAt (lines, 0, buttonRowHeight);

    if (const auto shownHz = draggedRangeHz.value_or (rangeHz); shownHz != fullRange)
        paintRange (g, shownHz);

    if (isLoading)
    {
        g.setColour (juce::Colour (textColour));
        g.drawText ("Analysing...", getLocalBounds().removeFromTop (buttonRowHeight).reduced (2 * margin, 0), juce::Justification::centredLeft);
    }
}

void EqDividerComponent::paintScale (juce::Graphics& g) const
{
    auto plot = getPlotArea();
    const auto labels = plot.removeFromBottom (scaleHeight).withWidth (60);

    for (const auto hz : scaleMarksHz)
    {
        const auto x = (int) xOf ((float) hz);
        g.setColour (juce::Colour (gridColour));
        g.fillRect (plot.withX (x).withWidth (1));
        g.setColour (juce::Colour (textColour));
        g.drawText (describeFrequency ((float) hz), labels.withCentre ({ x, labels.getCentreY() }), juce::Justification::centred);
    }
}

void EqDividerComponent::paintRange (juce::Graphics& g, juce::Range<float> shownHz) const
{
    const auto plot = getPlotArea().withTrimmedBottom (scaleHeight).toFloat();
    const auto chosen = plot.withLeft (xOf (shownHz.getStart())).withRight (xOf (shownHz.getEnd()));

    g.setColour (juce::Colour (backgroundColour).withAlpha (0.7f));
    g.fillRect (plot.withRight (chosen.getX()));
    g.fillRect (plot.withLeft (chosen.getRight()));
    g.setColour (juce::Colours::white.withAlpha (0.08f));
    g.fillRect (chosen);

    g.setColour (juce::Colours::white.withAlpha (0.8f));
    g.drawRect (chosen);
    g.drawText (describeFrequency (shownHz.getStart()) + " - " + describeFrequency (shownHz.getEnd()),
                getLocalBounds().removeFromTop (buttonRowHeight).reduced (2 * margin, 0), juce::Justification::centredRight);
}

} // namespace kv5

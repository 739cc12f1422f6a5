#include "classification/dialogs/CategoryEditorDialog.h"

namespace kv5
{

namespace
{
constexpr float lowestHz = 20.0f, highestHz = 20000.0f, log10OfLowestHz = 1.30103f, numDecades = 3.0f;
constexpr int gridLinesHz[] = { 20, 100, 250, 500, 1000, 2000, 5000, 10000, 20000 };

constexpr float narrowestDraggedRangeHz = 10.0f;
constexpr float grabDistance = 8.0f;
constexpr int captionHeight = 15;

/** Frequencies above the axis lie beyond its right end. */
float positionOf (float hz, juce::Rectangle<float> axis)
{
    return axis.getX() + (std::log10 (std::max (hz, lowestHz)) - log10OfLowestHz) * axis.getWidth() / numDecades;
}

void drawGrid (juce::Graphics& g, juce::Rectangle<float> axis)
{
    g.setColour (juce::Colours::white.withAlpha (0.3f));
    g.setFont (8.0f);

    for (const auto hz : gridLinesHz)
    {
        const auto x = (int) positionOf ((float) hz, axis);
        const auto label = juce::Rectangle<int> (x - 9, (int) axis.getBottom() - 10, 18, 10).constrainedWithin (axis.toNearestInt().expanded (5, 0));

        g.drawVerticalLine (x, axis.getY(), axis.getBottom());
        g.drawText (hz < 1000 ? juce::String (hz) : juce::String (hz / 1000) + "k", label, juce::Justification::centred);
    }
}
} // namespace

/** Half of the axis: the upper shows the built-in rows, the lower the custom ones. */
struct CategoryEditorDialog::Lane
{
    const Rows& rows;
    int firstEdge;
    juce::Rectangle<float> area;
    float barAlpha, nameAlpha;

    /** Its width is negative when the minimum lies above the maximum. */
    juce::Rectangle<float> barOf (const CategoryRowComponent& row) const
    {
        const auto left = positionOf (row.getMinFreq(), area);
        return { left, area.getY(), positionOf (row.getMaxFreq(), area) - left, 0.9f * area.getHeight() };
    }

    void drawBars (juce::Graphics& g) const
    {
        g.setFont (9.0f);

        for (const auto& row : rows)
        {
            if (const auto bar = barOf (*row); ! bar.isEmpty())
            {
                g.setColour (row->getColor().withAlpha (barAlpha));
                g.fillRect (bar);
                g.setColour (juce::Colours::white.withAlpha (nameAlpha));
                g.drawText (row->getName(), (int) bar.getX(), (int) bar.getY() + 2, (int) bar.getWidth(), 12, juce::Justification::centred);
            }
        }
    }

    void drawEdgeMark (juce::Graphics& g, int edge, bool isMin) const
    {
        if (const auto* row = rowOf (edge))
        {
            const auto bar = barOf (*row);
            g.setColour (juce::Colours::white);
            g.fillRect ((isMin ? bar.getX() : bar.getRight()) - 2.0f, bar.getY(), 4.0f, bar.getHeight());
        }
    }

    CategoryRowComponent* rowOf (int edge) const
    {
        return juce::isPositiveAndBelow (edge - firstEdge, (int) rows.size()) ? rows[(size_t) (edge - firstEdge)].get() : nullptr;
    }

    int findEdgeAt (float x, bool& isMin) const
    {
        for (size_t i = 0; i < rows.size(); ++i)
        {
            const auto bar = barOf (*rows[i]);
            const auto isAtMin = std::abs (x - bar.getX()) < grabDistance;

            if (isAtMin || std::abs (x - bar.getRight()) < grabDistance)
            {
                isMin = isAtMin;
                return firstEdge + (int) i;
            }
        }

        return noEdge;
    }
};

juce::Rectangle<float> CategoryEditorDialog::barsAreaIn (juce::Rectangle<int> area)
{
    area.removeFromTop (captionHeight);
    return area.reduced (5, 2).toFloat();
}

std::array<CategoryEditorDialog::Lane, 2> CategoryEditorDialog::lanesIn (juce::Rectangle<float> barsArea) const
{
    const auto upperHalf = barsArea.removeFromTop (barsArea.getHeight() / 2.0f);
    return { { { builtInRows_, firstBuiltInEdge, upperHalf, 0.4f, 0.7f }, { customRows_, 0, barsArea, 0.6f, 0.8f } } };
}

float CategoryEditorDialog::freqToX (float hz) const
{
    return spectrumBarsArea_.isEmpty() ? 0.0f : positionOf (hz, spectrumBarsArea_);
}

float CategoryEditorDialog::xToFreq (float x) const
{
    if (spectrumBarsArea_.isEmpty())
        return lowestHz;

    const auto proportion = juce::jlimit (0.0f, 1.0f, (x - spectrumBarsArea_.getX()) / spectrumBarsArea_.getWidth());
    return juce::jlimit (lowestHz, highestHz, std::pow (10.0f, log10OfLowestHz + numDecades * proportion));
}

int CategoryEditorDialog::findCategoryBorderAt (float x, float y, bool& isMin) const
{
    if (y < spectrumBarsArea_.getY() || y > spectrumBarsArea_.getBottom())
        return noEdge;

    const auto [upper, lower] = lanesIn (spectrumBarsArea_);
    return (y < lower.area.getY() ? upper : lower).findEdgeAt (x, isMin);
}

void CategoryEditorDialog::drawFrequencySpectrum (juce::Graphics& g, juce::Rectangle<int> area)
{
    if (area.isEmpty())
        return;

    // Only this area is repainted while a bar moves.
    const juce::Graphics::ScopedSaveState state (g);
    g.reduceClipRegion (area);

    g.setColour (juce::Colour (0xff0d0d0d));
    g.fillRoundedRectangle (area.toFloat(), 4.0f);

    g.setColour (juce::Colours::white.withAlpha (0.5f));
    g.setFont (10.0f);
    g.drawText ("Frequency Coverage (20Hz - 20kHz) - Drag edges to resize", area.withHeight (captionHeight), juce::Justification::centred);

    const auto barsArea = barsAreaIn (area);
    const auto lanes = lanesIn (barsArea);

    for (const auto& lane : lanes)
        lane.drawBars (g);

    drawGrid (g, barsArea);

    for (const auto& lane : lanes)
    {
        lane.drawEdgeMark (g, hoverIndex_, hoverIsMin_);
        lane.drawEdgeMark (g, dragIndex_, dragIsMin_);
    }
}

//==============================================================================
void CategoryEditorDialog::mouseMove (const juce::MouseEvent& event)
{
    auto isMin = false;
    const auto edge = findCategoryBorderAt ((float) event.x, (float) event.y, isMin);
    setHoveredEdge (edge, isMin);
}

void CategoryEditorDialog::mouseExit (const juce::MouseEvent&)
{
    setHoveredEdge (noEdge, false);
}

void CategoryEditorDialog::setHoveredEdge (int edge, bool isMin)
{
    if (edge == hoverIndex_ && isMin == hoverIsMin_)
        return;

    hoverIndex_ = edge;
    hoverIsMin_ = isMin;
    setMouseCursor (edge != noEdge ? juce::MouseCursor::LeftRightResizeCursor : juce::MouseCursor::NormalCursor);
    repaint (spectrumArea_);
}

void CategoryEditorDialog::mouseDown (const juce::MouseEvent& event)
{
    dragIndex_ = findCategoryBorderAt ((float) event.x, (float) event.y, dragIsMin_);

    if (dragIndex_ != noEdge)
        logLine ("Started dragging category " + juce::String (dragIndex_) + (dragIsMin_ ? " min" : " max") + " border");
}

void CategoryEditorDialog::mouseDrag (const juce::MouseEvent& event)
{
    const auto hz = xToFreq ((float) event.x);

    for (const auto& lane : lanesIn (spectrumBarsArea_))
    {
        if (auto* row = lane.rowOf (dragIndex_))
        {
            if (dragIsMin_)
                row->setMinFreq (std::min (hz, row->getMaxFreq() - narrowestDraggedRangeHz));
            else
                row->setMaxFreq (std::max (hz, row->getMinFreq() + narrowestDraggedRangeHz));
        }
    }
}

void CategoryEditorDialog::mouseUp (const juce::MouseEvent&)
{
    if (std::exchange (dragIndex_, noEdge) == noEdge)
        return;

    logLine ("Finished dragging");
    repaint (spectrumArea_);
}

} // namespace kv5

#include "editor/ParameterFramework.h"

namespace kv4juce
{

namespace
{
constexpr int headerHeight = 30, margin = 12, gap = 8;
constexpr int minimumHeight = 140;
constexpr int minimumCellHeight = 62; ///< Leaves 24 pixels between a control's two labels.
constexpr float cornerRadius = 12.0f;
} // namespace

ParameterGroup::ParameterGroup (const juce::String& groupTitle) : title (groupTitle) {}

void ParameterGroup::addParameter (const ParameterSpec& spec)
{
    auto& control = *controls.emplace_back (std::make_unique<ParameterControl> (spec));

    control.onValueChanged = [this] (const juce::String& id, float value)
    {
        if (onParameterChanged)
            onParameterChanged (id, value);
    };

    controlsById[spec.id] = &control;
    addAndMakeVisible (control);
    resized();
}

void ParameterGroup::removeParameter (const juce::String& id)
{
    const auto found = std::find_if (controls.begin(), controls.end(), [&] (const auto& control) { return control->id == id; });

    if (found == controls.end())
        return;

    controlsById.erase (id);
    controls.erase (found);
    resized();
}

void ParameterGroup::clearParameters()
{
    controlsById.clear();
    controls.clear();
    repaint();
}

void ParameterGroup::setParameterValue (const juce::String& id, float value)
{
    if (const auto found = controlsById.find (id); found != controlsById.end())
        found->second->setValue (value, true);
}

float ParameterGroup::getParameterValue (const juce::String& id) const
{
    const auto found = controlsById.find (id);
    return found != controlsById.end() ? found->second->getValue() : 0.0f;
}

void ParameterGroup::setLayoutStyle (LayoutStyle style)
{
    layoutStyle = style;
    resized();
}

ParameterGroup::Grid ParameterGroup::getGrid() const
{
    const auto numControls = (int) controls.size();

    switch (layoutStyle)
    {
        case LayoutStyle::Row: return { 1, numControls };
        case LayoutStyle::Grid2: return { 2, 2 };
        case LayoutStyle::Grid3: return { 2, 3 };
        case LayoutStyle::Grid4: return { 2, 4 };
        case LayoutStyle::Column: break;
    }

    return { numControls, 1 };
}

int ParameterGroup::getMinimumHeight() const
{
    return std::max (minimumHeight, headerHeight + 2 * gap + getGrid().numRows * (minimumCellHeight + gap));
}

void ParameterGroup::layoutParameters()
{
    if (controls.empty())
        return;

    const auto [numRows, numColumns] = getGrid();
    const auto header = std::min (getHeight(), headerHeight);
    const auto cellSize = [] (int room, int numCells) { return (std::max (room, 2 * margin) - gap * (numCells + 2)) / numCells; };
    const auto cellWidth = cellSize (getWidth(), numColumns), cellHeight = cellSize (getHeight() - header, numRows);

    for (int i = 0; i < std::min ((int) controls.size(), numRows * numColumns); ++i)
        controls[(size_t) i]->setBounds (margin + i % numColumns * (cellWidth + gap),
                                         header + margin + i / numColumns * (cellHeight + gap), cellWidth, cellHeight);
}

void ParameterGroup::resized()
{
    layoutParameters();
}

void ParameterGroup::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds().toFloat();

    auto gradient = juce::ColourGradient::vertical (Colors::surface.withAlpha (0.82f), Colors::surface.darker (0.18f).withAlpha (0.74f), bounds);
    gradient.addColour (0.5, Colors::surface.withAlpha (0.7f));
    g.setGradientFill (gradient);
    g.fillRoundedRectangle (bounds, cornerRadius);
    g.setColour (Colors::border.withAlpha (0.65f));
    g.drawRoundedRectangle (bounds, cornerRadius, 1.2f);

    const auto bar = bounds.reduced (8.0f).withHeight (26.0f);
    juce::Path barShape;
    barShape.addRoundedRectangle (bar.getX(), bar.getY(), bar.getWidth(), bar.getHeight(), 8.0f, 8.0f, true, true, false, false);
    g.setColour (Colors::accent.withAlpha (0.12f));
    g.fillPath (barShape);
    g.setColour (Colors::accent);
    g.setFont (juce::Font (14.0f, juce::Font::bold));
    g.drawText (title, bar.reduced (8.0f, 0.0f), juce::Justification::centredLeft, true);

    if (controls.empty())
    {
        g.setColour (Colors::textSecondary.withAlpha (0.85f));
        g.setFont (juce::Font (13.0f));
        g.drawFittedText ("Select an effect module to reveal its controls", getLocalBounds().reduced (margin, 8).withTop (54),
                          juce::Justification::centred, 2);
    }
}

} // namespace kv4juce

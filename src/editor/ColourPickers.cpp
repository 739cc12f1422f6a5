#include "editor/ColourPickers.h"

#include "editor/ColourOptions.h"

namespace kv5
{

namespace
{
constexpr int rowSections = juce::ColourSelector::showAlphaChannel | juce::ColourSelector::showSliders | juce::ColourSelector::showColourspace;
constexpr int minRowWidth = 360, rowGap = 4;
constexpr int rowHeight = 260; ///< The selector gives its four sliders less than a third of its height.

juce::Colour visibleColour (const juce::Component& component, int colourId)
{
    const auto colour = getCurrentColour (component, colourId);
    return colour.isTransparent() ? juce::Colours::white : colour;
}
} // namespace

LiveColourSelector::LiveColourSelector (juce::Component* component, int idToChange, juce::Colour start, int sections, int edgeGap, int gapAroundColourSpace)
    : ColourSelector (sections, edgeGap, gapAroundColourSpace), target (component), colourId (idToChange)
{
    addChangeListener (this);
    setCurrentColour (start);
}

void LiveColourSelector::changeListenerCallback (juce::ChangeBroadcaster*)
{
    if (auto* component = target.getComponent())
    {
        component->setColour (colourId, getCurrentColour());
        component->repaint();
    }
}

ColourPickHost::ColourPickHost (juce::Component* target, int colourId, juce::Colour current, std::function<void()> whenClosed)
    : selector (target, colourId, current, rowSections | juce::ColourSelector::showColourAtTop, 4, 7), onClose (std::move (whenClosed))
{
    addAndMakeVisible (selector);
    setSize (300, 320);
}

ColourPickHost::~ColourPickHost()
{
    if (onClose)
        onClose();
}

void ColourPickHost::resized()
{
    selector.setBounds (getLocalBounds());
}

class ColourPanelComp::Row : public juce::Component
{
public:
    Row (juce::Component& target, int colourId, const juce::String& text)
        : selector (&target, colourId, visibleColour (target, colourId), rowSections, 0, 0)
    {
        label.setText (text, juce::dontSendNotification);
        label.setColour (juce::Label::textColourId, juce::Colours::whitesmoke);
        addAndMakeVisible (label);
        addAndMakeVisible (selector);
    }

    void resized() override
    {
        const auto area = getLocalBounds().reduced (8);
        label.setBounds (area.withY (6).withHeight (20));
        selector.setBounds (area.withTop (28));
    }

private:
    juce::Label label;
    LiveColourSelector selector;
};

ColourPanelComp::ColourPanelComp (const std::vector<OverlayRecord>& records)
{
    viewport.setViewedComponent (&content, false);
    addAndMakeVisible (viewport);
    setSize (420, 520);
    build (records);
}

ColourPanelComp::~ColourPanelComp() = default;

void ColourPanelComp::build (const std::vector<OverlayRecord>& records)
{
    rows.clear();

    for (const auto& record : records)
        if (auto* component = record.component.getComponent())
            content.addAndMakeVisible (rows.add (std::make_unique<Row> (*component, getMainColourId (*component), record.label)));

    resized();
}

void ColourPanelComp::paint (juce::Graphics& g)
{
    auto gradient = juce::ColourGradient::vertical (juce::Colour (0xff3a3a3a), juce::Colour (0xff0a0a0a), getLocalBounds());
    gradient.addColour (0.5, juce::Colour (0xff1c1c1c));
    g.setGradientFill (gradient);
    g.fillAll();
}

void ColourPanelComp::resized()
{
    const auto rowWidth = std::max (minRowWidth, getWidth() - viewport.getScrollBarThickness());

    viewport.setBounds (getLocalBounds());
    content.setSize (rowWidth, rows.size() * (rowHeight + rowGap));

    for (int i = 0; i < rows.size(); ++i)
        rows[i]->setBounds (0, i * (rowHeight + rowGap), rowWidth, rowHeight);
}

} // namespace kv5

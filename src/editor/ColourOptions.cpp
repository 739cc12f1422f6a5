#include "editor/ColourOptions.h"

namespace kv5
{

namespace
{
using namespace juce;

constexpr int numDetectedIds = 256;

struct KnownColour
{
    int id;
    const char* label;
    const char* exportKey = nullptr;
};

struct KnownClass
{
    bool (*includes) (const Component&);
    std::optional<int> mainColourId;
    std::vector<KnownColour> colours;
};

template <class Widget>
bool is (const Component& component)
{
    return dynamic_cast<const Widget*> (&component) != nullptr;
}

const KnownClass knownClasses[] {
    { is<Label>, Label::textColourId,
      { { Label::textColourId, "Label: Text", "Label::textColourId" },
        { Label::backgroundColourId, "Label: Background", "Label::backgroundColourId" },
        { Label::outlineColourId, "Label: Outline", "Label::outlineColourId" } } },
    { is<TextButton>, TextButton::buttonColourId,
      { { TextButton::buttonColourId, "Button: Background", "TextButton::buttonColourId" },
        { TextButton::buttonOnColourId, "Button: Background (On)", "TextButton::buttonOnColourId" },
        { TextButton::textColourOffId, "Button: Text (Off)", "TextButton::textColourOffId" },
        { TextButton::textColourOnId, "Button: Text (On)", "TextButton::textColourOnId" } } },
    { is<Slider>, Slider::thumbColourId,
      { { Slider::backgroundColourId, "Slider: Background", "Slider::backgroundColourId" },
        { Slider::thumbColourId, "Slider: Thumb", "Slider::thumbColourId" },
        { Slider::trackColourId, "Slider: Track", "Slider::trackColourId" },
        { Slider::textBoxBackgroundColourId, "Slider: TextBox BG", "Slider::textBoxBackgroundColourId" },
        { Slider::textBoxTextColourId, "Slider: TextBox Text", "Slider::textBoxTextColourId" },
        { Slider::textBoxOutlineColourId, "Slider: TextBox Outline", "Slider::textBoxOutlineColourId" } } },
    { is<ComboBox>, ComboBox::backgroundColourId,
      { { ComboBox::backgroundColourId, "ComboBox: Background" },
        { ComboBox::textColourId, "ComboBox: Text" },
        { ComboBox::outlineColourId, "ComboBox: Outline" },
        { ComboBox::arrowColourId, "ComboBox: Arrow" } } },
    { is<TextEditor>, TextEditor::backgroundColourId,
      { { TextEditor::backgroundColourId, "TextEditor: Background" },
        { TextEditor::textColourId, "TextEditor: Text" },
        { TextEditor::highlightColourId, "TextEditor: Highlight BG" },
        { TextEditor::highlightedTextColourId, "TextEditor: Highlight Text" },
        { TextEditor::outlineColourId, "TextEditor: Outline" },
        { TextEditor::focusedOutlineColourId, "TextEditor: Focused Outline" },
        { TextEditor::shadowColourId, "TextEditor: Shadow" } } },
    { is<ToggleButton>, ToggleButton::textColourId, { { ToggleButton::textColourId, "ToggleButton: Text" } } },
    { is<ScrollBar>, ScrollBar::thumbColourId, { { ScrollBar::thumbColourId, "ScrollBar: Thumb" } } },
    { is<TooltipWindow>, std::nullopt,
      { { TooltipWindow::backgroundColourId, "Tooltip: Background" },
        { TooltipWindow::textColourId, "Tooltip: Text" },
        { TooltipWindow::outlineColourId, "Tooltip: Outline" } } },
    { is<ResizableWindow>, ResizableWindow::backgroundColourId, { { ResizableWindow::backgroundColourId, "Window: Background" } } },
    { is<DocumentWindow>, std::nullopt, { { DocumentWindow::textColourId, "Window: Title Text" } } }
};

std::vector<KnownColour> knownColoursOf (const Component& component)
{
    std::vector<KnownColour> colours;

    for (const auto& known : knownClasses)
        if (known.includes (component))
            colours.insert (colours.end(), known.colours.begin(), known.colours.end());

    return colours;
}

std::vector<ColourOption> detectColours (const Component& component)
{
    std::vector<ColourOption> options;

    for (int id = 0; id < numDetectedIds; ++id)
        if (component.isColourSpecified (id))
            options.push_back ({ id, "Detected: ColourId " + String (id) });

    return options;
}
} // namespace

std::vector<ColourOption> getApplicableColourOptions (const juce::Component& component)
{
    auto options = detectColours (component);

    for (const auto& colour : knownColoursOf (component))
        options.push_back ({ colour.id, colour.label });

    return options;
}

int getMainColourId (const juce::Component& component)
{
    for (const auto& known : knownClasses)
        if (known.mainColourId && known.includes (component))
            return *known.mainColourId;

    const auto detected = detectColours (component);
    return detected.empty() ? 0 : detected.front().colourId;
}

juce::Colour getCurrentColour (const juce::Component& component, int colourId)
{
    for (auto* owner = &component; owner != nullptr; owner = owner->getParentComponent())
        if (owner->isColourSpecified (colourId) || owner->getLookAndFeel().isColourSpecified (colourId))
            return component.findColour (colourId, true);

    return {};
}

void addExplicitColours (juce::DynamicObject& record, const juce::Component& component)
{
    for (const auto& colour : knownColoursOf (component))
        if (colour.exportKey != nullptr && component.isColourSpecified (colour.id))
            record.setProperty (colour.exportKey, component.findColour (colour.id).toDisplayString (true));
}

} // namespace kv5

#pragma once

#include "editor/Colors.h"
#include "editor/ParameterSpec.h"
#include "editor/ParameterWidgets.h"

namespace kv4juce
{

using ParameterCallback = std::function<void (const juce::String& id, float value)>;

/** The widget that suits a parameter, between its name and its value as text. */
class ParameterControl : public juce::Component, public ParameterSpec
{
public:
    explicit ParameterControl (const ParameterSpec& spec);

    ParameterCallback onValueChanged;

    /** With `notify`, a change reaches onValueChanged before the call returns. */
    void setValue (float value, bool notify);

    /** 0 or 1 for a button; for a dropdown the index of its choice, -1 without one. */
    float getValue() const;

    void createControl();
    void updateValueLabel();
    void handleValueChange();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    juce::String getValueText() const;

    std::unique_ptr<juce::Component> control;
    juce::Label nameLabel, valueLabel;
};

/** Controls in a grid under a title. Without any it shows a hint. */
class ParameterGroup : public juce::Component
{
public:
    enum class LayoutStyle
    {
        Column,
        Row,
        Grid2, ///< Two rows of two.
        Grid3, ///< Two rows of three.
        Grid4  ///< Two rows of four.
    };

    explicit ParameterGroup (const juce::String& groupTitle);

    ParameterCallback onParameterChanged;
    const juce::String title;

    void addParameter (const ParameterSpec& spec);
    void removeParameter (const juce::String& id);
    void clearParameters();

    /** Notifies. An id without a control is ignored, and reads as 0. */
    void setParameterValue (const juce::String& id, float value);
    float getParameterValue (const juce::String& id) const;

    void setLayoutStyle (LayoutStyle style);
    void layoutParameters();

    /** Below this height the controls are too flat to be used. */
    int getMinimumHeight() const;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    struct Grid
    {
        int numRows, numColumns;
    };

    Grid getGrid() const;

    LayoutStyle layoutStyle = LayoutStyle::Column;
    std::vector<std::unique_ptr<ParameterControl>> controls;
    std::map<juce::String, ParameterControl*> controlsById;
};

/** Shows the parameters of the selected effect, and scrolls when they need more room than it has. */
class ParameterPanel : public juce::Component
{
public:
    ParameterPanel();

    /** After a change by the user or by setParameterValue(). */
    ParameterCallback onParameterChanged;

    /** Every control starts at its default, without a notification. */
    void loadEffect (const juce::String& effectName, const std::vector<ParameterSpec>& specs);
    void clearEffect();

    /** Notifies. An id without a control is ignored, and reads as 0. */
    void setParameterValue (const juce::String& id, float value);
    float getParameterValue (const juce::String& id) const;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void createEmptyState();
    void createEffectParameters (const juce::String& effectName, const std::vector<ParameterSpec>& specs);
    void replaceGroup (const juce::String& title);

    juce::Component content;
    juce::Viewport viewport;
    std::unique_ptr<ParameterGroup> group;
    juce::String currentEffect;
};

} // namespace kv4juce

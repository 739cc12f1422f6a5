#pragma once

#include "editor/ColourTools.h"

namespace kv5
{

/** A selector that gives every colour it shows to a component, for as long as that exists. */
class LiveColourSelector : public juce::ColourSelector, private juce::ChangeListener
{
public:
    LiveColourSelector (juce::Component* component, int idToChange, juce::Colour start, int sections, int edgeGap, int gapAroundColourSpace);

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override;

    const SafePointer<juce::Component> target;
    const int colourId;
};

/** The content of the call-out in which one colour is picked. */
class ColourPickHost : public juce::Component
{
public:
    ColourPickHost (juce::Component* target, int colourId, juce::Colour current, std::function<void()> whenClosed);
    ~ColourPickHost() override;

    void resized() override;

private:
    LiveColourSelector selector;
    const std::function<void()> onClose;
};

/** A selector for the main colour of each outlined component. */
class ColourPanelComp : public juce::Component
{
public:
    explicit ColourPanelComp (const std::vector<OverlayRecord>& records);
    ~ColourPanelComp() override;

    /** Replaces the rows. */
    void build (const std::vector<OverlayRecord>& records);

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    class Row;

    juce::Component content;
    juce::Viewport viewport;
    juce::OwnedArray<Row> rows;
};

} // namespace kv5

#include "pages/smode/SequencerLaneComponent.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"
#include "pages/smode/SlotRender.h"

namespace kv5
{
namespace
{
    using Notify = juce::NullCheckedInvocation;

    constexpr TaggedLog logLine { "[SequencerLane] " };

    constexpr float mutationIntensity = 0.2f;
    constexpr int dotPitch = 17;
    constexpr juce::uint32 unmutedColour = 0xff3d3d3d, mutedColour = 0xffcc4444, restoredUnmutedColour = 0xff2d3d2d;

    /** In the order of GeneratorMode. */
    constexpr struct
    {
        const char* name;
        juce::uint32 colour;
    } generatorModes[] { { "Shuffle", 0xff3d3d6a }, { "Mutate", 0xff5a3d6a }, { "Slice", 0xff6a5a2d } };

    /** What a selector offers; the item ids count from 1. */
    using Choices = std::vector<std::pair<int, juce::String>>;

    Choices getPatternChoices()
    {
        const auto patterns = PatternGenerator::getAllPatterns();
        return { patterns.begin(), patterns.end() };
    }

    Choices getBarChoices()
    {
        return { { 2, "2 bars" }, { 4, "4 bars" }, { 8, "8 bars" }, { 16, "16 bars" } };
    }

    Choices getSubdivisionChoices()
    {
        return { { 1, "x1 (bar)" }, { 2, "x2 (half)" }, { 4, "x4 (beat)" }, { 8, "x8 (8th)" }, { 16, "x16 (16th)" } };
    }

    void selectQuietly (juce::ComboBox& selector, const Choices& choices, int value)
    {
        for (size_t i = 0; i < choices.size(); ++i)
            if (choices[i].first == value)
                selector.setSelectedItemIndex ((int) i, juce::dontSendNotification);
    }

    juce::Rectangle<int> getDotBounds (size_t stemIndex)
    {
        return { 8 + dotPitch * (int) stemIndex, 8, 14, 14 };
    }

    juce::String getStemLetter (const juce::String& name)
    {
        constexpr std::pair<const char*, const char*> letters[] { { "vocal", "V" }, { "bass", "B" }, { "drum", "D" }, { "melody", "M" }, { "other", "M" } };

        for (const auto& [word, letter] : letters)
            if (name.containsIgnoreCase (word))
                return letter;

        return name.substring (0, 1).toUpperCase();
    }
} // namespace

SequencerLaneComponent::SequencerLaneComponent (SModeSegmentModel& segmentModel, int index) : laneIndex (index), model (segmentModel)
{
    logLine ("=== constructor lane=" + juce::String (laneIndex) + " ===");
    setUpButtons();
    setUpSelectors();

    dragArea.setHasContent (true);
    dragArea.onCanRender = [this] { return ! slots.empty(); };
    addAndMakeVisible (dragArea);
}

SequencerLaneComponent::~SequencerLaneComponent()
{
    for (auto* control : getChildren())
        control->setLookAndFeel (nullptr);
}

void SequencerLaneComponent::SelectorLookAndFeel::positionComboBoxText (juce::ComboBox& selector, juce::Label& label)
{
    label.setBounds (selector.getLocalBounds().withTrimmedRight (24));
    label.setFont (juce::Font (13.0f));
}

void SequencerLaneComponent::setUpButtons()
{
    const auto add = [this] (juce::TextButton& button, const char* text, juce::uint32 colour, const char* tooltip, std::function<void()> onClick)
    {
        button.setButtonText (utf8 (text));
        button.setColour (juce::TextButton::buttonColourId, juce::Colour (colour));
        button.setTooltip (tooltip);
        button.onClick = std::move (onClick);
        addAndMakeVisible (button);
    };

    add (generatorButton, "", 0, "Right-Click for options | Left-Click to activate", [this] { runGenerator(); });
    add (muteButton, "M", unmutedColour, "Mute/unmute this lane", [this] { toggleMute(); });
    add (playButton, "▶", 0xff2d6d3a, "Play this lane", [this] { Notify::invoke (onPlay, laneIndex); });
    add (stopButton, "■", 0xff6d2d2d, "Stop playback", [this] { Notify::invoke (onStop, laneIndex); });
    add (removeButton, "X", 0xff6d2d2d, "Remove this lane", [this] { Notify::invoke (onRemove, laneIndex); });
    add (clearButton, "CLR", 0xff4a2d2d, "Clear all slots in this lane", [this]
    {
        model.pushUndoState ("Lane clear");
        clearAll();
    });

    setGeneratorMode (generatorMode);
    generatorButton.setMouseClickGrabsKeyboardFocus (false);
    generatorButton.onMenuRequested = [this] { showGeneratorMenu(); };
    playButton.setLookAndFeel (&symbolLookAndFeel);
    stopButton.setLookAndFeel (&symbolLookAndFeel);
}

void SequencerLaneComponent::setUpSelectors()
{
    const auto add = [this] (juce::ComboBox& selector, const Choices& choices, auto& setting, const char* undoLabel)
    {
        for (const auto& choice : choices)
            selector.addItem (choice.second, selector.getNumItems() + 1);

        selector.onChange = [this, &selector, choices, &setting, undoLabel]
        {
            const auto index = selector.getSelectedItemIndex();

            if (index < 0 || choices[(size_t) index].first == setting)
                return;

            model.pushUndoState (undoLabel);
            setting = (std::decay_t<decltype (setting)>) choices[(size_t) index].first;

            // The other two wait for the next shuffle.
            if (&selector == &barsSelector)
            {
                resized();
                reportChange();
            }
        };

        selector.setLookAndFeel (&selectorLookAndFeel);
        addAndMakeVisible (selector);
    };

    add (patternSelector, getPatternChoices(), patternType, "Lane pattern");
    add (barsSelector, getBarChoices(), numBars, "Lane bars");
    add (subdivisionSelector, getSubdivisionChoices(), slotsPerBar, "Lane subdivision");
    showSettings();
}

void SequencerLaneComponent::showSettings()
{
    selectQuietly (patternSelector, getPatternChoices(), patternType);
    selectQuietly (barsSelector, getBarChoices(), numBars);
    selectQuietly (subdivisionSelector, getSubdivisionChoices(), slotsPerBar);
}

void SequencerLaneComponent::showRestoredState()
{
    showSettings();
    muteButton.setColour (juce::TextButton::buttonColourId, muted ? juce::Colours::darkred : juce::Colour (restoredUnmutedColour));
    buildSlotComponents();
}

void SequencerLaneComponent::toggleMute()
{
    model.pushUndoState ("Lane mute");
    muted = ! muted;
    muteButton.setColour (juce::TextButton::buttonColourId, juce::Colour (muted ? mutedColour : unmutedColour));
    reportChange();
}

void SequencerLaneComponent::setBpm (double newBpm)
{
    if (std::abs (newBpm - bpm) < 0.001)
        return;

    bpm = newBpm;
    resized();
    reportChange();
}

void SequencerLaneComponent::reportChange()
{
    dragArea.invalidate();
    repaint();
    Notify::invoke (onLaneChanged, laneIndex);
}

//==============================================================================
void SequencerLaneComponent::setGeneratorMode (GeneratorMode newMode)
{
    generatorMode = newMode;

    const auto& mode = generatorModes[(size_t) generatorMode];
    generatorButton.setButtonText (juce::String (mode.name).toUpperCase());
    generatorButton.setColour (juce::TextButton::buttonColourId, juce::Colour (mode.colour));
}

void SequencerLaneComponent::showGeneratorMenu()
{
    juce::PopupMenu menu;

    for (int i = 0; i < (int) std::size (generatorModes); ++i)
        menu.addItem (i + 1, generatorModes[i].name, true, i == (int) generatorMode);

    menu.showMenuAsync (juce::PopupMenu::Options().withTargetComponent (generatorButton), [lane = SafePointer (this)] (int itemId)
    {
        if (lane != nullptr && itemId > 0)
            lane.getComponent()->setGeneratorMode ((GeneratorMode) (itemId - 1));
    });
}

void SequencerLaneComponent::runGenerator()
{
    switch (generatorMode)
    {
        case GeneratorMode::Shuffle: shuffle(); break;
        case GeneratorMode::Mutate: mutate(); break;
        case GeneratorMode::Slice: slice(); break;
    }
}

void SequencerLaneComponent::shuffle()
{
    model.pushUndoState ("Lane shuffle");
    logLine ("shuffle: lane=" + juce::String (laneIndex) + " pattern=" + PatternGenerator::getPatternString (patternType)
             + " bars=" + juce::String (numBars) + " slotsPerBar=" + juce::String (slotsPerBar));

    slots = PatternGenerator::generate (availableSegments(), patternType, numBars, slotsPerBar);

    for (size_t i = 0; i < slots.size(); ++i)
    {
        slots[i].cellSpan = std::max (1, getNumCells() / (int) slots.size());
        slots[i].startCell = (int) i * slots[i].cellSpan;
    }

    buildSlotComponents();
}

void SequencerLaneComponent::mutate()
{
    if (slots.empty())
        return;

    model.pushUndoState ("Lane mutate");
    PatternGenerator::mutate (slots, availableSegments(), mutationIntensity);
    buildSlotComponents();
}

void SequencerLaneComponent::slice()
{
    if (slots.empty())
        return;

    model.pushUndoState ("Lane slice");

    if (auto sliced = PatternGenerator::slice (slots, numBars * smode::cellsPerBar); ! sliced.empty())
    {
        slots = std::move (sliced);
        buildSlotComponents();
    }
}

void SequencerLaneComponent::fillWithSegments (const std::vector<std::pair<int, int>>& stemsAndSegments)
{
    if (stemsAndSegments.empty())
        return;

    model.pushUndoState ("Lane fill");
    slots = PatternGenerator::fill (stemsAndSegments, numBars * smode::cellsPerBar);
    buildSlotComponents();
}

void SequencerLaneComponent::clearAll()
{
    slots.clear();
    slotComponents.clear();
    reportChange();
    logLine ("Cleared lane " + juce::String (laneIndex));
}

PatternGenerator::Segments SequencerLaneComponent::availableSegments() const
{
    PatternGenerator::Segments available;
    collectAvailableSegments (available);
    return available;
}

void SequencerLaneComponent::collectAvailableSegments (std::vector<PatternGenerator::SegmentRef>& available) const
{
    available.clear();

    for (size_t stemIndex = 0; stemIndex < model.stems.size(); ++stemIndex)
    {
        const auto& stem = model.stems[stemIndex];

        if (stem.muted || (stemIndex < stemDots.size() && ! stemDots[stemIndex].active))
            continue;

        for (size_t index = 0; index < stem.segments.size(); ++index)
            if (const auto& segment = stem.segments[index]; audibleSegments->isAudible (stem, segment))
                available.push_back ({ (int) stemIndex, (int) index, segment.endSample - segment.startSample });
    }
}

//==============================================================================
void SequencerLaneComponent::setStemInfo (int stemCount, std::function<juce::Colour (int)> colourOfStem)
{
    stemColour = std::move (colourOfStem);
    stemDots.clear();

    for (int stemIndex = 0; stemIndex < stemCount; ++stemIndex)
        stemDots.push_back ({ true, getColourOfStem (stemIndex) });

    resized();
    repaint();
}

juce::Colour SequencerLaneComponent::getColourOfStem (int stemIndex) const
{
    return stemColour != nullptr && stemIndex >= 0 ? stemColour (stemIndex) : juce::Colours::grey;
}

void SequencerLaneComponent::setStemDotActive (int stemIndex, bool active)
{
    if (juce::isPositiveAndBelow (stemIndex, (int) stemDots.size()))
    {
        stemDots[(size_t) stemIndex].active = active;
        repaint();
    }
}

int SequencerLaneComponent::findDot (juce::Point<int> position, int reach) const
{
    for (size_t i = 0; i < stemDots.size(); ++i)
        if (getDotBounds (i).expanded (reach).contains (position))
            return (int) i;

    return -1;
}

void SequencerLaneComponent::mouseDown (const juce::MouseEvent& event)
{
    if (const auto dot = findDot (event.getPosition(), 2); dot >= 0)
        setStemDotActive (dot, ! stemDots[(size_t) dot].active);
}

void SequencerLaneComponent::mouseMove (const juce::MouseEvent& event)
{
    Notify::invoke (onStemHover, findDot (event.getPosition(), 3));
}

void SequencerLaneComponent::mouseExit (const juce::MouseEvent&)
{
    Notify::invoke (onStemHover, -1);
}

//==============================================================================
int SequencerLaneComponent::getNumCells() const noexcept
{
    return (numBars > 0 ? numBars : 4) * smode::cellsPerBar;
}

float SequencerLaneComponent::getCellWidth() const noexcept
{
    return slotArea.getWidth() > 0 ? (float) slotArea.getWidth() / (float) getNumCells() : 20.0f;
}

void SequencerLaneComponent::resized()
{
    slotArea = getLocalBounds().reduced (4);
    auto header = slotArea.removeFromTop (22);
    slotArea.removeFromTop (4);

    struct Place
    {
        juce::Component& control;
        int width, gap;
    };

    const Place fromLeft[] { { playButton, 24, 2 },      { stopButton, 24, 2 },   { muteButton, 22, 4 },         { generatorButton, 62, 4 },
                             { patternSelector, 78, 2 }, { barsSelector, 75, 2 }, { subdivisionSelector, 82, 3 } };
    const Place fromRight[] { { removeButton, 22, 2 }, { dragArea, 70, 2 }, { clearButton, 45, 0 } };

    header.removeFromLeft (dotPitch * (int) stemDots.size() + 8);

    for (const auto& [control, width, gap] : fromLeft)
    {
        control.setBounds (header.removeFromLeft (width));
        header.removeFromLeft (gap);
    }

    for (const auto& [control, width, gap] : fromRight)
    {
        control.setBounds (header.removeFromRight (width));
        header.removeFromRight (gap);
    }

    for (auto& component : slotComponents)
        place (*component);
}

void SequencerLaneComponent::movePlayhead (float position)
{
    repaint (getPlayheadBounds().getSmallestIntegerContainer());
    playheadPosition = position;
    repaint (getPlayheadBounds().getSmallestIntegerContainer());
}

juce::Rectangle<float> SequencerLaneComponent::getPlayheadBounds() const
{
    if (playheadPosition < 0.0f || playheadPosition > 1.0f)
        return {};

    return slotArea.toFloat().translated (playheadPosition * (float) slotArea.getWidth() - 1.0f, 0.0f).withWidth (2.5f);
}

void SequencerLaneComponent::paint (juce::Graphics& g)
{
    g.setColour (juce::Colour (0xff0e0e1e));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 4.0f);
    g.setColour (juce::Colour (0xff3a3a5a));
    g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (0.5f), 4.0f, 1.0f);

    g.setColour (juce::Colours::white.withAlpha (0.4f));
    g.setFont (9.0f);
    g.drawText ("SEQ " + juce::String (laneIndex + 1), getLocalBounds().reduced (4, 2), juce::Justification::topLeft);

    drawStemDots (g);

    if (! slotArea.isEmpty() && numBars > 0)
        drawGrid (g);
}

void SequencerLaneComponent::drawStemDots (juce::Graphics& g) const
{
    g.setFont (juce::Font (9.0f, juce::Font::bold));

    for (size_t i = 0; i < stemDots.size(); ++i)
    {
        const auto& dot = stemDots[i];
        g.setColour (dot.active ? dot.colour : dot.colour.withAlpha (0.3f));

        if (dot.active)
            g.fillEllipse (getDotBounds (i).toFloat());
        else
            g.drawEllipse (getDotBounds (i).toFloat(), 1.5f);

        if (const auto* stem = model.getStem ((int) i))
        {
            g.setColour (juce::Colours::white.withAlpha (dot.active ? 0.9f : 0.4f));
            g.drawText (getStemLetter (stem->name), getDotBounds (i), juce::Justification::centred);
        }
    }
}

void SequencerLaneComponent::drawGrid (juce::Graphics& g) const
{
    g.setFont (juce::Font (8.0f));

    for (int cell = 0; cell <= getNumCells(); ++cell)
    {
        const auto line = slotArea.toFloat().translated ((float) cell * getCellWidth(), 0.0f).withWidth (1.0f);
        const auto isBarLine = cell % smode::cellsPerBar == 0;

        g.setColour (juce::Colours::white.withAlpha (isBarLine ? 0.4f : 0.13f));
        g.fillRect (isBarLine ? line.withLeft (line.getX() - 0.5f) : line);

        if (isBarLine && cell < getNumCells())
        {
            g.setColour (juce::Colours::white.withAlpha (0.25f));
            g.drawText (juce::String (cell / smode::cellsPerBar + 1), (int) (line.getX() + 2.0f), slotArea.getY(), 12, 10, juce::Justification::centredLeft);
        }
    }

    g.setColour (juce::Colours::cyan.withAlpha (0.9f));
    g.fillRect (getPlayheadBounds());
}

void SequencerLaneComponent::paintOverChildren (juce::Graphics& g)
{
    if (! muted || slotArea.isEmpty())
        return;

    g.setColour (juce::Colour (0xdd1a1a1a));
    g.fillRect (slotArea);
    g.setColour (juce::Colour (0xaa888888));
    g.setFont (juce::Font (14.0f, juce::Font::bold));
    g.drawText ("MUTED", slotArea, juce::Justification::centred);
}

} // namespace kv5

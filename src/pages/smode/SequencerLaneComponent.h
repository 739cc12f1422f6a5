#pragma once

#include "pages/smode/AudibleSegmentCache.h"
#include "pages/smode/PatternGenerator.h"
#include "pages/smode/SequencerSlotComponent.h"
#include "sequencer/WaveDragArea.h"
#include "ui/LookAndFeels.h"
#include "ui/ModeButton.h"
#include "ui/SymbolLookAndFeel.h"

namespace kv5
{

/** A lane that arranges the stems' segments into bars of four cells: a row of controls above its slots.

    Playing, exporting and removing it are the page's work. Its controls record an undo point on the model before
    they change anything; the page puts captureState() into every such point.
*/
class SequencerLaneComponent : public juce::Component
{
public:
    /** A stem whose dot is off is left out of the next shuffle or mutation. */
    struct StemDot
    {
        bool active = true;
        juce::Colour colour;
    };

    enum class GeneratorMode
    {
        Shuffle,
        Mutate,
        Slice
    };

    SequencerLaneComponent (SModeSegmentModel&, int laneIndex);
    ~SequencerLaneComponent() override;

    std::function<void (int laneIndex)> onRemove, onPlay, onStop, onLaneChanged;
    std::function<void (int stemIndex, int segmentIndex)> onPreviewSegment;

    /** The stem whose dot is under the mouse, or -1. */
    std::function<void (int stemIndex)> onStemHover;
    std::function<juce::Colour (int stemIndex)> stemColour;

    int laneIndex;
    std::vector<StemDot> stemDots;
    PatternGenerator::PatternType patternType = PatternGenerator::AABA;
    int numBars = 4;
    int slotsPerBar = 1; ///< only for the next shuffle
    double bpm = 120.0;
    bool muted = false;
    std::vector<PatternSlot> slots; ///< in no order; may hold empty ones, and some beyond the last bar
    float playheadPosition = -1.0f; ///< 0 to 1 across the bars, or -1

    /** The page gives it its render. The lane invalidates it when slots or bars change, not for the page's tempo or segments. */
    WaveDragArea dragArea;

    void setStemInfo (int stemCount, std::function<juce::Colour (int)> colourOfStem);
    void setStemDotActive (int stemIndex, bool active);
    void setBpm (double newBpm);
    void setGeneratorMode (GeneratorMode);

    /** -1 marks none. */
    void setPlayingSlot (int slotIndex, float progress);

    /** Sets playheadPosition and repaints no more than the line. */
    void movePlayhead (float position);

    void shuffle();
    void mutate();
    void slice();
    void clearAll();
    void setSlot (int slotIndex, int stemIndex, int segmentIndex);
    void fillWithSegments (const std::vector<std::pair<int, int>>& stemsAndSegments);

    /** For a segment that these stems have lost: its slots go, and those of later segments keep their sound. */
    void followDeletedSegment (const std::vector<int>& stemIndices, int segmentIndex);

    /** The audible segments of the stems that are neither muted nor switched off here. */
    void collectAvailableSegments (std::vector<PatternGenerator::SegmentRef>& available) const;

    /** Shows `slots` anew and calls onLaneChanged. */
    void buildSlotComponents();

    juce::var captureState() const;
    void restoreState (const juce::var& state);

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;

private:
    /** In the usual size the longer items don't fit their selectors. */
    struct SelectorLookAndFeel : Kv5LookAndFeel
    {
        void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    };

    // SequencerLaneComponent.cpp
    void setUpButtons();
    void setUpSelectors();
    void showSettings();
    void showRestoredState();
    void showGeneratorMenu();
    void runGenerator();
    void toggleMute();
    void reportChange();
    PatternGenerator::Segments availableSegments() const;
    juce::Colour getColourOfStem (int stemIndex) const;
    int findDot (juce::Point<int> position, int reach) const;
    int getNumCells() const noexcept;
    float getCellWidth() const noexcept;
    juce::Rectangle<float> getPlayheadBounds() const;
    void drawStemDots (juce::Graphics&) const;
    void drawGrid (juce::Graphics&) const;

    // SequencerLaneSlots.cpp: the slot components and their requests
    void addSlotComponent (int slotIndex);
    void place (SequencerSlotComponent&);
    void handBack (int slotIndex);
    SequencerSlotComponent* findSlotComponent (int slotIndex) const;
    bool hasSlot (int slotIndex) const noexcept { return juce::isPositiveAndBelow (slotIndex, (int) slots.size()); }
    bool isFree (int startCell, int cellSpan, int exceptSlotIndex) const;
    void pushUndoOncePerEdit();
    void tryToPut (int slotIndex, const PatternSlot&);
    void replaceSlot (int slotIndex, PatternSlot);
    void moveSlot (int slotIndex, int startCell);
    void resizeSlot (int slotIndex, int startCell, int cellSpan);
    void changeSlotSpeed (int slotIndex, float speed, int baseCells);
    void addCopy (PatternSlot);

    SModeSegmentModel& model;
    juce::SharedResourcePointer<smode::AudibleSegmentCache> audibleSegments;
    GeneratorMode generatorMode = GeneratorMode::Shuffle;

    SymbolLookAndFeel symbolLookAndFeel;
    SelectorLookAndFeel selectorLookAndFeel;
    ModeButton generatorButton;
    juce::TextButton muteButton, clearButton, playButton, stopButton, removeButton;
    juce::ComboBox patternSelector, barsSelector, subdivisionSelector;

    std::vector<std::unique_ptr<SequencerSlotComponent>> slotComponents;
    juce::Rectangle<int> slotArea;
    bool slotEditHasUndoPoint = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SequencerLaneComponent)
};

} // namespace kv5

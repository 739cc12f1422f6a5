#pragma once

#include "sequencer/Accordion.h"
#include "sequencer/MidiDragArea.h"
#include "sequencer/TempoField.h"
#include "sequencer/WaveDragArea.h"

namespace kv5
{

/** The column at the right of the step sequencer: the drag-out areas over three sections of which at most one is open.
    It dresses and places the controls; the sequencer says what they do.
*/
class SequencerControlPanel : public juce::Component
{
public:
    SequencerControlPanel();
    ~SequencerControlPanel() override;

    /** What the headers of closed sections show. */
    void showPreviews (double tempo, const juce::String& genre);

    void resized() override;

    MidiDragArea midiDragArea;
    WaveDragArea waveDragArea;
    TempoField tempoEditor;
    juce::ComboBox barsBox, gridBox; ///< Their ids are the numbers of bars and of steps per bar.
    juce::ComboBox bufferBox;        ///< Never shown. Its ids are the sizes.
    juce::Slider swingSlider, variationSlider;
    juce::TextButton patternsButton { "Patterns" }, generateButton { "Generate" }, clearButton { "Clear" }, learnButton { "Learn" };

private:
    struct Section
    {
        Section (const char* title, int heightWhenOpen, juce::ConcertinaPanel& panel) : openHeight (heightWhenOpen), header (title, panel, content) {}

        const int openHeight;
        juce::Component content;
        AccordionPanelHeader header;
    };

    void fillTimingSection();
    void fillPatternAndActionsSections();
    void setupAccordionPanel();

    /** Closes the others; null closes all. */
    void openSection (const Section* section);

    juce::Label tempoLabel_ { {}, "Tempo" }, barsLabel_ { {}, "Bars" }, gridLabel_ { {}, "Grid" }, swingLabel_ { {}, "Swing" };
    juce::Label variationLabel_ { {}, "Variation" };

    AccordionLookAndFeel accordionLookAndFeel_;
    juce::ConcertinaPanel accordion_;
    Section timingSection_ { "Timing", 105, accordion_ }, patternSection_ { "Pattern", 90, accordion_ }, actionsSection_ { "Actions", 85, accordion_ };
    const std::array<Section*, 3> sections_ { &timingSection_, &patternSection_, &actionsSection_ };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SequencerControlPanel)
};

} // namespace kv5

#pragma once

#include "audio/AudioFileIO.h"
#include "sequencer/SequencerControlPanel.h"
#include "sequencer/StepSequencerComponent.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

/** A step sequencer without a window, whose clock the test sets and whose messages and menus it reads. */
class SequencerFixture : public kv5::StepSequencerComponent
{
public:
    SequencerFixture()
    {
        setSize (1000, 300);
        onPatternChanged = [this] { ++numPushes; };
    }

    ~SequencerFixture() override { clearMidiFile(); }

    kv5::SequencerControlPanel& getPanel() { return *findWidgets<kv5::SequencerControlPanel> (*this).front(); }

    /** As "x...x...". */
    juce::String getRowText (int row) const
    {
        juce::String text;

        for (int step = 0; step < getNumSteps(); ++step)
            text << (getCell (row, step) ? 'x' : '.');

        return text;
    }

    void setRowText (int row, const juce::String& text)
    {
        for (int step = 0; step < text.length(); ++step)
            if (text[step] == 'x')
                setCell (row, step, true);
    }

    /** A mono file that holds one level throughout. */
    juce::File makeSample (const juce::String& name, float level = 0.5f, int numFrames = 100) const
    {
        juce::AudioBuffer<float> audio (1, numFrames);
        juce::FloatVectorOperations::fill (audio.getWritePointer (0), level, numFrames);
        kv5::writeWav (folder.getChildFile (name), audio, 0, numFrames, 44100.0, 24, 1);
        return folder.getChildFile (name);
    }

    void click (juce::Point<int> position, int modifiers = juce::ModifierKeys::leftButtonModifier)
    {
        mouseDown (mouseEventAt (*this, position, modifiers));
        mouseUp (mouseEventAt (*this, position, modifiers));
    }

    const TemporaryFolder folder;
    int numPushes = 0;
    double clockMs = 0.0;
    juce::StringArray messages;
    juce::PopupMenu shownMenu;
    std::function<void (int)> answerMenu;

private:
    void clearMidiFile() const
    {
        if (getMidiFile().existsAsFile())
            getMidiFile().deleteFile();
    }

    void showMessage (juce::MessageBoxIconType, const juce::String& title, const juce::String& text) override { messages.add (title + ": " + text); }

    void showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options&, std::function<void (int)> onChosen) override
    {
        shownMenu = std::move (menu);
        answerMenu = std::move (onChosen);
    }

    double getClockMs() const override { return clockMs; }
};

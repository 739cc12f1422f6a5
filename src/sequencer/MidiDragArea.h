#pragma once

#include "sequencer/DragOutArea.h"

namespace kv5
{

/** "Drag MIDI": offers a file that its owner keeps up to date. */
class MidiDragArea : public DragOutArea
{
public:
    MidiDragArea();

    /** Comes before every drag: the last moment to change the file. */
    std::function<void()> onPress;

    /** Empty when there is nothing to drag. */
    void setMidiFilePath (const juce::String& path);
    bool hasMidiFile() const noexcept { return hasMidiFile_; }

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;

private:
    Look getLook() const override;
    void drawIcon (juce::Graphics&, juce::Rectangle<float> square) const override;

    juce::String midiFilePath_;
    bool hasMidiFile_ = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MidiDragArea)
};

} // namespace kv5

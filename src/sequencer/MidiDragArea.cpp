#include "sequencer/MidiDragArea.h"

namespace kv5
{

MidiDragArea::MidiDragArea() : DragOutArea ({ "[MidiDragArea] " }, "MIDI") {}

void MidiDragArea::setMidiFilePath (const juce::String& path)
{
    midiFilePath_ = path;
    hasMidiFile_ = juce::File (path).existsAsFile();
    repaint();

    if (hasMidiFile_)
        logLine ("MIDI file updated: " + path);
}

void MidiDragArea::mouseDown (const juce::MouseEvent& event)
{
    DragOutArea::mouseDown (event);
    juce::NullCheckedInvocation::invoke (onPress);
}

void MidiDragArea::mouseDrag (const juce::MouseEvent& event)
{
    if (hasMidiFile_)
        dragOut (event, juce::File (midiFilePath_));
    else
        logLine ("Drag ignored: sequence is empty");
}

DragOutArea::Look MidiDragArea::getLook() const
{
    return hasMidiFile_ ? Look::available ("Drag MIDI") : Look::unavailable ("Drag MIDI");
}

void MidiDragArea::drawIcon (juce::Graphics& g, juce::Rectangle<float> square) const
{
    // A five-pin socket, in sides of the square from its centre.
    constexpr juce::Point<float> pins[] = { { 0.17f, -0.17f }, { 0.0f, -0.24f }, { -0.17f, -0.17f }, { 0.109f, 0.107f }, { -0.109f, 0.107f } };
    const auto side = square.getWidth();

    g.drawEllipse (square.withSizeKeepingCentre (0.8f * side, 0.8f * side), 1.5f);

    for (const auto pin : pins)
        g.fillEllipse (square.withSizeKeepingCentre (0.12f * side, 0.12f * side) + pin * side);
}

} // namespace kv5

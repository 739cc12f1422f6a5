#pragma once

#include "ui/DriftingBackdrop.h"

namespace kv5
{

/** A large target for clicks and dropped audio files, with a picture that drifts behind its label.

    Without a callback for files it leaves them to whatever lies behind it.
*/
class AnimatedBackdropButton : public juce::Component,
                               public juce::FileDragAndDropTarget
{
public:
    explicit AnimatedBackdropButton (const juce::String& labelText);

    /** For any mouse button. */
    std::function<void()> onClick;

    /** For one file; without onFilesDropped also for the first of several. */
    std::function<void (const juce::File&)> onFileDropped;
    std::function<void (const std::vector<juce::File>&)> onFilesDropped;

    /** A smaller line below the label. */
    void setCaption (const juce::String& text);

    /** The button is a plain card until it has one. */
    void setBackdrop (const DriftingBackdrop& newBackdrop);

    /** Where nothing shows through, in the parent's coordinates. */
    juce::Rectangle<int> getOpaqueArea() const;

    /** One step of the drift: the button has no timer of its own. */
    void updateAnimation();

    bool isValidAudioFile (const juce::String& path) const;

    void paint (juce::Graphics&) override;

    void mouseEnter (const juce::MouseEvent&) override { setLook (hovered, true); }
    void mouseExit (const juce::MouseEvent&) override { setLook (hovered, false); }
    void mouseDown (const juce::MouseEvent&) override { setLook (pressed, true); }
    void mouseUp (const juce::MouseEvent&) override;

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray& paths, int x, int y) override;
    void fileDragExit (const juce::StringArray& paths) override;
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

private:
    void setLook (bool& flag, bool isOn);

    void paintBackground (juce::Graphics&, juce::Rectangle<float> bounds) const;
    void paintLabel (juce::Graphics&, juce::Rectangle<float> bounds) const;

    const juce::String label;
    juce::String caption;
    DriftingBackdrop backdrop;
    bool hovered = false, pressed = false, draggedOver = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AnimatedBackdropButton)
};

} // namespace kv5

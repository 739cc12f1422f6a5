#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A transparent layer that draws a drop zone, and takes clicks and dropped audio files over its whole area.
    It traces what reaches it, for finding out where a host or a window manager swallows drags.
*/
class DropZoneOverlay : public juce::Component,
                        public juce::FileDragAndDropTarget
{
public:
    DropZoneOverlay();

    /** For one file; without onFilesDropped also for the first of several. */
    std::function<void (const juce::File&)> onFileDropped;
    std::function<void (const std::vector<juce::File>&)> onFilesDropped;
    std::function<void()> onClicked;

    /** Nothing is drawn while it is empty. */
    juce::Rectangle<int> dropZoneBounds;
    juce::String promptText { "DROP DRUM STEM OR CLICK TO BROWSE" };

    void paint (juce::Graphics&) override;
    bool hitTest (int x, int y) override;
    void mouseUp (const juce::MouseEvent&) override;

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray&, int, int) override { setDragging (true); }
    void fileDragMove (const juce::StringArray& paths, int x, int y) override;
    void fileDragExit (const juce::StringArray&) override { setDragging (false); }
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

private:
    void setDragging (bool isDragging);

    bool dragging = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (DropZoneOverlay)
};

/** Appends a line to the overlay's trace file. Message thread only. */
void logToFile (const juce::String& message);

} // namespace kv5

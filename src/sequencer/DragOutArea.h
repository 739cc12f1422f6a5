#pragma once

#include "core/TaggedLog.h"

namespace kv5
{

/** A small framed box with an icon and a label, from which a file is dragged into another program. */
class DragOutArea : public juce::Component,
                    public juce::FileDragAndDropTarget
{
public:
    /** Hands the file to the system. Tests put their own in its place. */
    std::function<void (const juce::File&)> performDrag;

    void paint (juce::Graphics&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;

    /** Takes what is dropped here and does nothing: after a click that slipped, the row at this height would get the beat for its sample. */
    bool isInterestedInFileDrag (const juce::StringArray&) override { return true; }
    void filesDropped (const juce::StringArray&, int, int) override {}

protected:
    struct Look
    {
        juce::Colour background, border, icon, text;
        const char* label;
        bool reactsToHover = true;
        std::optional<float> progress = {};

        static Look unavailable (const char* label);
        static Look available (const char* label);
    };

    /** The kind of file is for the log. */
    DragOutArea (TaggedLog log, const char* fileKind);

    virtual Look getLook() const = 0;
    virtual void drawIcon (juce::Graphics&, juce::Rectangle<float> square) const = 0;

    /** Starts one drag for each press, once the pointer has moved far enough. */
    void dragOut (const juce::MouseEvent&, const juce::File& file);

    const TaggedLog logLine;

private:
    const char* const fileKind_;
    bool isHovering_ = false, dragStarted_ = false;
};

} // namespace kv5

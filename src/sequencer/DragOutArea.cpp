#include "sequencer/DragOutArea.h"
#include "ui/DragFilesOut.h"

namespace kv5
{
namespace
{
    constexpr int dragThresholdPixels = 5;

    void drawProgress (juce::Graphics& g, juce::Rectangle<float> frame, float progress)
    {
        auto bar = frame.reduced (1.0f);
        bar.setWidth (bar.getWidth() * progress);
        g.setColour (juce::Colours::cyan.withAlpha (0.25f));
        g.fillRoundedRectangle (bar, 3.0f);

        if (progress > 0.01f && progress < 0.99f)
        {
            g.setColour (juce::Colours::cyan.withAlpha (0.7f));
            g.drawLine (bar.getRight(), frame.getY() + 3.0f, bar.getRight(), frame.getBottom() - 3.0f, 2.0f);
        }
    }
} // namespace

DragOutArea::Look DragOutArea::Look::unavailable (const char* label)
{
    const auto grey = juce::Colours::grey;
    return { juce::Colour (0xff1a1a1a), grey.withAlpha (0.3f), grey.withAlpha (0.5f), grey.withAlpha (0.6f), label, false };
}

DragOutArea::Look DragOutArea::Look::available (const char* label)
{
    const auto cyan = juce::Colours::cyan;
    return { juce::Colour (0xff1a1a2e), cyan.withAlpha (0.6f), cyan, juce::Colours::white.withAlpha (0.9f), label };
}

DragOutArea::DragOutArea (TaggedLog log, const char* fileKind)
    : performDrag ([] (const juce::File& file) { dragCopyOut (file, file.getFileNameWithoutExtension()); }),
      logLine (log),
      fileKind_ (fileKind)
{
    setMouseCursor (juce::MouseCursor::DraggingHandCursor);
}

void DragOutArea::paint (juce::Graphics& g)
{
    const auto look = getLook();
    const auto frame = getLocalBounds().reduced (2);
    const auto side = std::min (frame.getWidth(), frame.getHeight());

    g.setColour (isHovering_ && look.reactsToHover ? look.background.brighter (0.15f) : look.background);
    g.fillRoundedRectangle (frame.toFloat(), 4.0f);

    if (look.progress)
        drawProgress (g, frame.toFloat(), *look.progress);

    g.setColour (look.border);
    g.drawRoundedRectangle (frame.toFloat(), 4.0f, 1.0f);

    const auto iconSide = (float) std::max (side - 12, 0);
    g.setColour (look.icon);
    drawIcon (g, { 8.0f, 8.0f, iconSide, iconSide });

    g.setColour (look.text);
    g.setFont (11.0f);
    g.drawFittedText (look.label, frame.withTrimmedLeft (side + 4).withTrimmedRight (4), juce::Justification::centredLeft, 1);
}

void DragOutArea::mouseEnter (const juce::MouseEvent&)
{
    isHovering_ = true;
    repaint();
}

void DragOutArea::mouseExit (const juce::MouseEvent&)
{
    isHovering_ = false;
    repaint();
}

void DragOutArea::mouseDown (const juce::MouseEvent&)
{
    dragStarted_ = false;
}

void DragOutArea::dragOut (const juce::MouseEvent& event, const juce::File& file)
{
    if (dragStarted_ || event.getDistanceFromDragStart() < dragThresholdPixels)
        return;

    dragStarted_ = true;

    if (! file.existsAsFile())
        return logLine (juce::String (fileKind_) + " file not found: " + file.getFullPathName());

    logLine ("Starting external drag: " + file.getFullPathName());
    performDrag (file);
    logLine ("External drag completed");
}

} // namespace kv5

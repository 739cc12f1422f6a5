#include "pages/start/DropZoneOverlay.h"
#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/start/DropFilter.h"
#include "pages/start/StartPageLook.h"

namespace kv5
{

namespace
{
using namespace StartPageLook;

constexpr TaggedLog logLine { "[DropZoneOverlay] " };

// Frequent events are traced once in so many, counted over all overlays.
constexpr int paintsPerTrace = 60;
constexpr int hitTestsPerTrace = 500;
constexpr int dragMovesPerTrace = 50;

void trace (const juce::String& text)
{
    logToFile (logLine.tag + text);
}
} // namespace

void logToFile (const juce::String& message)
{
    static const auto file = getLogDirectory().getChildFile ("kv5_overlay_debug.txt");
    file.appendText (message + "\n", false, false, "\r\n");
}

DropZoneOverlay::DropZoneOverlay()
{
    trace ("========== CONSTRUCTOR ==========");
    trace ("Constructor called");
    setAlwaysOnTop (true);
    trace ("Constructor complete - overlay ready");
}

void DropZoneOverlay::paint (juce::Graphics& g)
{
    static juce::int64 numPaints = 0;

    if (++numPaints % paintsPerTrace == 0)
    {
        const auto line = "paint #" + juce::String (numPaints) + ", bounds=" + getLocalBounds().toString()
                          + ", dropZone=" + dropZoneBounds.toString() + ", visible=" + yesOrNo (isVisible());
        trace (line);
        logLine (line);
    }

    if (dropZoneBounds.isEmpty())
    {
        trace ("WARNING: dropZoneBounds EMPTY!");
        logLine ("WARNING: dropZoneBounds is EMPTY! Not painting.");
        return;
    }

    const auto zone = dropZoneBounds.toFloat();
    g.setColour (card);
    g.fillRoundedRectangle (zone, dropZoneCorner);

    if (dragging)
    {
        highlightDropZone (g, zone, 3.0f);
    }
    else
    {
        g.setColour (cyan.withAlpha (0.3f));
        g.drawRoundedRectangle (zone, dropZoneCorner, 1.5f);
    }

    g.setColour (gold);
    g.setFont (juce::Font (14.0f, juce::Font::bold));
    g.drawText (promptText, zone, juce::Justification::centred, true);
}

bool DropZoneOverlay::hitTest (int x, int y)
{
    static juce::int64 numHitTests = 0;
    const auto isInside = getLocalBounds().contains (x, y);

    if (++numHitTests % hitTestsPerTrace == 0 || dragging)
        logLine ("hitTest(" + juce::Point<int> (x, y).toString() + ") = " + (isInside ? "TRUE" : "FALSE")
                 + ", dragging=" + yesOrNo (dragging) + ", bounds=" + getLocalBounds().toString());

    return isInside;
}

void DropZoneOverlay::mouseUp (const juce::MouseEvent& event)
{
    if (dragging || ! getLocalBounds().contains (event.getPosition()))
        return;

    logLine ("Click detected - triggering onClicked callback");
    juce::NullCheckedInvocation::invoke (onClicked);
}

void DropZoneOverlay::setDragging (bool isDragging)
{
    dragging = isDragging;
    repaint();
}

bool DropZoneOverlay::isInterestedInFileDrag (const juce::StringArray& paths)
{
    const auto rule = juce::String::repeatedString ("!", 42);
    const auto count = " - " + juce::String (paths.size()) + " files";

    logToFile (rule);
    trace ("isInterestedInFileDrag" + count);
    logToFile (rule);

    juce::Logger::writeToLog (rule);
    logLine ("isInterestedInFileDrag CALLED" + count);
    juce::Logger::writeToLog (rule);

    const auto interested = commonAudioFiles.acceptsAny (paths);
    logLine (interested ? ">>> INTERESTED! <<<" : "NOT interested");
    return interested;
}

void DropZoneOverlay::fileDragMove (const juce::StringArray&, int x, int y)
{
    static juce::int64 numMoves = 0;

    if (++numMoves % dragMovesPerTrace == 0)
        logLine ("fileDragMove #" + juce::String (numMoves) + " at (" + juce::Point<int> (x, y).toString() + ")");
}

void DropZoneOverlay::filesDropped (const juce::StringArray& paths, int x, int y)
{
    logLine ("===== FILES DROPPED =====");
    logLine ("Position: " + juce::Point<int> (x, y).toString() + ", files: " + juce::String (paths.size()));
    setDragging (false);

    const auto files = commonAudioFiles.pick (paths);

    if (files.empty())
    {
        logLine ("No valid audio files found");
    }
    else if (files.size() > 1 && onFilesDropped)
    {
        logLine ("BATCH MODE - " + juce::String (files.size()) + " files");
        onFilesDropped (files);
    }
    else if (onFileDropped)
    {
        logLine ("SUCCESS! Dropping: " + files.front().getFullPathName());
        onFileDropped (files.front());
    }
    else
    {
        logLine ("WARNING: No callback set!");
    }
}

} // namespace kv5

#include "pages/browser/standalone/FileListBox.h"
#include "core/TaggedLog.h"
#include "ui/DragFilesOut.h"
#include "pages/browser/BrowserColours.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[FileBrowser] " };

constexpr int checkColumnWidth = 34, playColumnWidth = 28, dragThreshold = 5;

const juce::Colour cyan (BrowserColours::cyan), background (0xff1a1a1a), lineColour (0xff333333);

/** Name, size and date; the first two take their shares of the measure. */
std::array<juce::Rectangle<int>, 3> splitIntoColumns (juce::Rectangle<int> area, int measure)
{
    area.removeFromLeft (checkColumnWidth);
    area.removeFromRight (playColumnWidth);
    const auto name = area.removeFromLeft (std::max (0, (int) (measure * 0.52)));
    const auto size = area.removeFromLeft (std::max (0, (int) (measure * 0.18)));
    return { name, size, area };
}

juce::Point<float> getPlayCentre (juce::Rectangle<int> area)
{
    return area.removeFromRight (playColumnWidth).toFloat().getCentre();
}

void fillPlayTriangle (juce::Graphics& g, juce::Point<float> centre, float radius)
{
    juce::Path triangle;
    triangle.addTriangle (centre.translated (-0.6f * radius, -radius), centre.translated (-0.6f * radius, radius), centre.translated (radius, 0.0f));
    g.fillPath (triangle);
}

void paintCheckbox (juce::Graphics& g, juce::Rectangle<float> box, bool checked)
{
    if (! checked)
    {
        g.setColour (cyan.withAlpha (0.4f));
        g.drawRoundedRectangle (box, 2.5f, 1.5f);
        return;
    }

    g.setColour (cyan);
    g.fillRoundedRectangle (box, 2.5f);

    const auto inner = box.reduced (4.0f);
    juce::Path tick;
    tick.startNewSubPath (inner.getX(), inner.getCentreY());
    tick.lineTo (inner.getCentreX(), inner.getBottom());
    tick.lineTo (inner.getTopRight());
    g.setColour (background);
    g.strokePath (tick, juce::PathStrokeType (2.0f));
}
} // namespace

//==============================================================================
DraggableListBox::DraggableListBox()
{
    getViewport()->getViewedComponent()->addMouseListener (&rowListener_, true);
}

void DraggableListBox::mouseDown (const juce::MouseEvent& event)
{
    pressedRow_ = getRowContainingPosition (event.x, event.y);
}

void DraggableListBox::mouseDrag (const juce::MouseEvent& event)
{
    if (pressedRow_ >= 0 && event.getDistanceFromDragStart() > dragThreshold)
        juce::NullCheckedInvocation::invoke (onRowDragged, std::exchange (pressedRow_, -1));
}

//==============================================================================
using FileListBox = FileBrowserComponent::FileListBox;

FileListBox::FileListBox (FileBrowserComponent& owner) : owner_ (owner)
{
    addAndMakeVisible (list_);
    list_.setModel (this);
    list_.setRowHeight (28);
    list_.setRowSelectedOnMouseDown (false); // or the start of a drag would toggle the row's check
    list_.setColour (juce::ListBox::backgroundColourId, background);
    list_.setColour (juce::ListBox::outlineColourId, cyan.withAlpha (0.3f));
    list_.onRowDragged = [this] (int row) { startDraggingFiles (row); };
}

void FileListBox::setFiles (const juce::Array<juce::File>& files)
{
    files_.clearQuick();
    addFiles (files);
}

void FileListBox::addFiles (const juce::Array<juce::File>& files)
{
    files_.addArray (files);
    list_.updateContent();
    repaint();
}

juce::StringArray FileListBox::getPathsToDrag (int row) const
{
    juce::StringArray paths;

    if (juce::isPositiveAndBelow (row, files_.size()))
        for (const auto& file : owner_.hasSelection() ? owner_.getSelectedFiles() : std::vector { files_[row] })
            paths.add (file.getFullPathName());

    return paths;
}

void FileListBox::startDraggingFiles (int row)
{
    if (const auto paths = getPathsToDrag (row); ! paths.isEmpty())
    {
        logLine (owner_.hasSelection() ? "Dragging " + juce::String (paths.size()) + " selected files" : "Dragging single file: " + paths[0]);
        dragFilesOut (paths, this);
    }
}

void FileListBox::listBoxItemClicked (int row, const juce::MouseEvent& event)
{
    if (! juce::isPositiveAndBelow (row, files_.size()) || event.getDistanceFromDragStart() > dragThreshold)
        return;

    const auto file = files_[row];

    if (event.x < list_.getVisibleRowWidth() - playColumnWidth)
        return owner_.toggleFileSelection (file.getFullPathName());

    logLine ("Play button clicked: " + file.getFullPathName());
    owner_.previewFile (file);
}

void FileListBox::listBoxItemDoubleClicked (int row, const juce::MouseEvent&)
{
    if (! juce::isPositiveAndBelow (row, files_.size()))
        return;

    logLine ("Double-clicked: " + files_[row].getFullPathName());
    juce::NullCheckedInvocation::invoke (owner_.onFileDoubleClicked, files_[row]);
}

//==============================================================================
juce::String FileListBox::formatFileSize (juce::int64 numBytes)
{
    constexpr juce::int64 kilo = 1024, mega = kilo * kilo;

    if (numBytes < kilo)
        return juce::String (numBytes) + "B";

    return numBytes < mega ? juce::String ((double) numBytes / kilo, 1) + "KB" : juce::String ((double) numBytes / mega, 1) + "MB";
}

juce::String FileListBox::formatDate (const juce::Time& modified)
{
    const auto days = (int) (juce::Time::getCurrentTime() - modified).inDays();

    if (days < 0 || days >= 7)
        return modified.formatted ("%Y-%m-%d");

    if (days < 2)
        return days == 0 ? "Today" : "Yesterday";

    return juce::String (days) + " days ago";
}

void FileListBox::paintColumnHeader (juce::Graphics& g, juce::Rectangle<int> strip)
{
    g.setColour (juce::Colour (0xff222222));
    g.fillRect (strip);
    g.setColour (lineColour);
    g.fillRect (strip.withTop (strip.getBottom() - 1));

    const auto [name, size, date] = splitIntoColumns (strip.reduced (0, 1), strip.getWidth() - checkColumnWidth - playColumnWidth);
    g.setColour (juce::Colour (0xff585858));
    g.setFont (juce::Font (9.5f, juce::Font::bold));
    g.drawText ("FILE", name, juce::Justification::centredLeft);
    g.drawText ("SIZE", size, juce::Justification::centredLeft);
    g.drawText ("MODIFIED", date, juce::Justification::centredLeft);

    g.setColour (juce::Colour (playColour).withAlpha (0.5f));
    fillPlayTriangle (g, getPlayCentre (strip), 4.0f);
}

void FileListBox::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isRowSelected)
{
    if (! juce::isPositiveAndBelow (row, files_.size()))
        return;

    const auto& file = files_.getReference (row);
    const auto isChecked = owner_.isFileSelected (file.getFullPathName());
    const juce::Rectangle area (width, height);

    g.fillAll (row % 2 == 1 ? juce::Colour (0xff1f1f1f) : background);
    g.fillAll (cyan.withAlpha (isChecked ? 0.1f : 0.0f));
    g.fillAll (juce::Colours::white.withAlpha (isRowSelected ? 0.06f : 0.0f));
    paintCheckbox (g, juce::Rectangle (8, (height - 18) / 2, 18, 18).toFloat(), isChecked);

    const auto [name, size, date] = splitIntoColumns (area, width - playColumnWidth);
    g.setColour (juce::Colour (0xffe0e0e0));
    g.setFont (juce::Font (13.0f, isChecked ? juce::Font::bold : juce::Font::plain));
    g.drawText (file.getFileName(), name, juce::Justification::centredLeft);
    g.setColour (juce::Colour (0xffa0a0a0));
    g.setFont (juce::Font (11.0f));
    g.drawText (formatFileSize (file.getSize()), size, juce::Justification::centredLeft);
    g.drawText (formatDate (file.getLastModificationTime()), date, juce::Justification::centredLeft);

    g.setColour (lineColour);
    g.drawVerticalLine (width - playColumnWidth, 4.0f, (float) height - 4.0f);

    const auto isPlaying = owner_.isFilePreviewing (file.getFullPathName());
    g.setColour (juce::Colour (playColour).withAlpha (isPlaying ? 0.9f : 0.65f));

    if (isPlaying)
        g.fillRect (juce::Rectangle (6.0f, 6.0f).withCentre (getPlayCentre (area)));
    else
        fillPlayTriangle (g, getPlayCentre (area), 5.5f);
}

} // namespace kv5

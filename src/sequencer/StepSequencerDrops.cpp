#include "sequencer/StepSequencerComponent.h"
#include "core/SafeFiles.h"

namespace kv5
{
namespace
{
    using DropMode = SequencerGeometry::DropMode;
    constexpr int rowHeight = SequencerGeometry::rowHeight;

    bool isAcceptedAudio (const juce::String& path)
    {
        return juce::File::isAbsolutePath (path) && juce::File (path).hasFileExtension ("wav;aif;aiff");
    }

    juce::String getDraggedPath (const juce::DragAndDropTarget::SourceDetails& details)
    {
        const auto& path = details.description["file"];
        return path.isString() ? path.toString() : juce::String();
    }
} // namespace

bool StepSequencerComponent::isInterestedInFileDrag (const juce::StringArray& files)
{
    return std::any_of (files.begin(), files.end(), isAcceptedAudio);
}

void StepSequencerComponent::fileDragMove (const juce::StringArray& files, int, int y)
{
    if (isInterestedInFileDrag (files))
        showDropMark (getGeometry().dropMarkAt (y, 0.3f * rowHeight));
}

bool StepSequencerComponent::isInterestedInDragSource (const SourceDetails& details)
{
    return isAcceptedAudio (getDraggedPath (details));
}

void StepSequencerComponent::itemDragEnter (const SourceDetails& details)
{
    showDropMark ({ rowAtPosition (details.localPosition), DropMode::Replace });
}

void StepSequencerComponent::itemDragMove (const SourceDetails& details)
{
    showDropMark (getGeometry().dropMarkAt (details.localPosition.y, (float) (int) (rowHeight / 3)));
}

void StepSequencerComponent::itemDropped (const SourceDetails& details)
{
    filesDropped (juce::StringArray (getDraggedPath (details)), details.localPosition.x, details.localPosition.y);
}

void StepSequencerComponent::showDropMark (SequencerGeometry::DropMark mark)
{
    dropMark_ = mark;
    repaint();
}

void StepSequencerComponent::filesDropped (const juce::StringArray& files, int, int y)
{
    auto row = getGeometry().rowAt (y);
    const auto mode = dropMark_.dropMode_;
    auto replaces = mode == DropMode::Replace || mode == DropMode::None;

    if (! grid_.hasRow (row))
    {
        row = getNumRows();
        replaces = false;
    }
    else if (mode == DropMode::InsertBelow)
    {
        ++row;
    }

    showDropMark ({});

    if (! isInterestedInFileDrag (files))
        return;

    for (const auto& path : files)
    {
        if (! isAcceptedAudio (path))
            continue;

        if (! std::exchange (replaces, false))
            grid_.rows.emplace (grid_.rows.begin() + row, getNumSteps(), SequencerRow::getDefaultName (row));

        const auto file = asListed (juce::File (path));
        registerLaneSampleWithMidiMap (file);
        setRowSample (row++, file);
    }

    rowsChanged();
    pushPattern();
}

//==============================================================================
void StepSequencerComponent::setRowSample (int row, const juce::File& file)
{
    grid_[row].file = file;
    grid_[row].name = file.getFileNameWithoutExtension();
    juce::NullCheckedInvocation::invoke (onRowSampleChanged, row, file);
    updateRowThumbnail (row, file);
}

void StepSequencerComponent::updateRowThumbnail (int index, const juce::File& file)
{
    logLine ("updateRowThumbnail: row=" + juce::String (index) + ", file=" + file.getFileName());

    if (! grid_.hasRow (index))
        return;

    auto& row = grid_[index];
    row.colour = juce::Colours::cyan;
    row.sampleIndex = -1;
    samples_.forgetUnused (grid_);
    invalidateRender();
    repaint();

    if (! file.existsAsFile())
        return;

    logLine ((samples_.load (file) ? "Loaded thumbnail for: " : "Failed to create reader for: ") + file.getFileName());
    row.colour = DrumMapping::getCategoryColour (row.category);

    if (onGetSampleColour)
    {
        row.colour = onGetSampleColour (file);
        logLine ("Got color for row " + juce::String (index));
    }

    if (onGetSampleIndex)
    {
        row.sampleIndex = onGetSampleIndex (file);
        logLine ("Sample index for row " + juce::String (index) + ": " + juce::String (row.sampleIndex));
    }
}

void StepSequencerComponent::relocateRowSample (int row, const juce::File& file)
{
    if (! grid_.hasRow (row))
        return;

    grid_[row].file = file;
    updateRowThumbnail (row, file);
    juce::NullCheckedInvocation::invoke (onRowSampleChanged, row, file);
}

void StepSequencerComponent::updateThumbnailForFile (const juce::String& samplePath, const juce::File& displayFile)
{
    logLine ("updateThumbnailForFile: original=" + samplePath + ", display=" + displayFile.getFileName());

    for (int row = 0; row < getNumRows(); ++row)
    {
        if (grid_[row].file.getFullPathName() == samplePath)
        {
            logLine ("Found matching row " + juce::String (row) + " - updating thumbnail with edited file");
            samples_.showAs (grid_[row].file, displayFile);
            invalidateRender();
        }
    }

    repaint();
}

} // namespace kv5

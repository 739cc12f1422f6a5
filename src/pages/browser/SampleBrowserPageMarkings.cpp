#include "audio/MidiMappingService.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/SampleTile.h"

namespace kv5
{

using Moves = std::vector<std::pair<juce::File, juce::File>>;

static juce::String& pathOf (std::set<juce::String>::node_type& entry)
{
    return entry.value();
}

template <class MapEntry>
static juce::String& pathOf (MapEntry& entry)
{
    return entry.key();
}

/** All entries are taken out first, since one file may have moved to where another lay. What was left under a new
    path by a file that is gone is dropped.
*/
template <class ByPath>
static void moveEntries (ByPath& entries, const Moves& moves)
{
    std::vector<typename ByPath::node_type> taken;

    for (const auto& move : moves)
        taken.push_back (entries.extract (move.first.getFullPathName()));

    for (size_t i = 0; i < moves.size(); ++i)
    {
        const auto& newPath = moves[i].second.getFullPathName();
        entries.erase (newPath);

        if (taken[i])
        {
            pathOf (taken[i]) = newPath;
            entries.insert (std::move (taken[i]));
        }
    }
}

template <class Map>
static void copyEntry (Map& entries, const juce::String& from, const juce::String& to)
{
    if (const auto found = entries.find (from); found != entries.end())
        entries.insert_or_assign (to, typename Map::mapped_type (found->second));
}

//==============================================================================
void SampleBrowserPage::copyMarkings (const juce::File& source, const juce::File& copy)
{
    const auto &from = source.getFullPathName(), &to = copy.getFullPathName();

    if (manuallyClassifiedPaths_.count (from) > 0)
        manuallyClassifiedPaths_.insert (to);

    copyEntry (manualCategoryOverridesByPath_, from, to);
    copyEntry (eqWaveColorsByPath_, from, to);
}

void SampleBrowserPage::followMovedFiles (const Moves& moves)
{
    moveEntries (manuallyClassifiedPaths_, moves);
    moveEntries (manualCategoryOverridesByPath_, moves);
    moveEntries (eqWaveColorsByPath_, moves);
    moveEntries (mlResultsByPath_, moves);
    moveEntries (analysisCache_, moves);
    moveEntries (songByFilePath_, moves);
    moveEntries (editedFilesByPath_, moves);
    moveEntries (trimBackups_, moves);
    moveEntries (rewrittenVersions_, moves);
    moveCorrections (moves);

    std::unordered_map<juce::String, juce::File> newFileByOldPath;

    for (const auto& [oldFile, newFile] : moves)
    {
        newFileByOldPath[oldFile.getFullPathName()] = newFile;

        for (const auto& file : { oldFile, newFile })
        {
            forgetAudioOf (file);
            versionsInUse_.erase (file.getFullPathName()); // another drive may round the time, which is no change of content
        }
    }

    for (auto* listing : { &files_, &savedBrowserFiles_ })
        for (auto& file : *listing)
            if (const auto moved = newFileByOldPath.find (file.getFullPathName()); moved != newFileByOldPath.end())
                file = moved->second;

    for (int row = 0; row < stepSequencer_->getNumRows(); ++row)
        if (const auto moved = newFileByOldPath.find (stepSequencer_->getFileForRow (row).getFullPathName()); moved != newFileByOldPath.end())
            stepSequencer_->relocateRowSample (row, moved->second);

    if (midiService_ != nullptr)
        for (const auto& slot : midiService_->getOccupiedSlotsMeta())
            if (const auto moved = newFileByOldPath.find (slot.file.getFullPathName()); slot.locked && moved != newFileByOldPath.end())
                midiService_->mapSampleToNote (slot.note, moved->second);
}

void SampleBrowserPage::applyStoredMarkings (Tile& tile) const
{
    const auto& path = tile.file_.getFullPathName();
    const auto before = std::make_tuple (tile.waveformColour_, tile.isManual_, tile.manualCategory_);

    if (const auto colour = eqWaveColorsByPath_.find (path); colour != eqWaveColorsByPath_.end())
        tile.waveformColour_ = colour->second;

    if (const auto learned = mlResultsByPath_.find (path); learned != mlResultsByPath_.end())
    {
        tile.mlCategory_ = learned->second.category;
        tile.mlConfidence_ = learned->second.confidence;
        tile.wasMLConfident_ = learned->second.confident;
    }

    if (manuallyClassifiedPaths_.count (path) > 0)
    {
        tile.isManual_ = true;
        tile.manualCategory_ = shownCategoryOf (path);
    }

    if (before != std::tie (tile.waveformColour_, tile.isManual_, tile.manualCategory_))
        tile.repaint();
}

} // namespace kv5

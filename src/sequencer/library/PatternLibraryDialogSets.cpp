#include "sequencer/library/PatternLibraryDialog.h"

#include "patterns/RandomChoice.h"
#include "sequencer/library/PatternPreviewEngine.h"
#include "sequencer/library/PatternSetItem.h"

namespace kv5
{

void PatternLibraryDialog::loadGenres()
{
    logLine ("=== loadGenres START ===");
    PatternLibraryContents::loadShippedPatterns (shipped_);
    genres_ = PatternLibraryContents::listGenres (learned_, shipped_);
    logLine ("  Loaded " + juce::String (genres_.size()) + " genres");
    logLine ("=== loadGenres END ===");

    genreList_.updateContent();
    selectGenre (0);
}

void PatternLibraryDialog::selectGenre (int index)
{
    if (! juce::isPositiveAndBelow (index, genres_.size()))
        return;

    selectedGenreIndex_ = index;
    genreList_.selectRow (index);
    logLine ("=== selectGenre: " + genres_[(size_t) index].name + " ===");
    reloadGenre();
}

void PatternLibraryDialog::reloadGenre()
{
    const auto& genre = genres_[(size_t) selectedGenreIndex_].name;
    logLine ("=== loadPatternsForGenre: " + genre + " ===");

    basePatternSets_ = PatternLibraryContents::assembleSets (genre, learned_, shipped_);
    logLine ("Saved " + juce::String (basePatternSets_.size()) + " base patterns");

    selectedPatternIndex_ = -1;
    applyVariationToPatterns();
    patternViewport_.setViewPosition (0, 0);
}

void PatternLibraryDialog::applyVariationToPatterns()
{
    logLine ("=== applyVariationToPatterns ===");
    logLine ("  Variation: " + juce::String (variationAmount_, 2));
    logLine ("  Base patterns: " + juce::String (basePatternSets_.size()));

    previewEngine_->setPattern (nullptr);
    patternItems_.clear();
    currentPatternSets_.clear();

    for (const auto& set : basePatternSets_)
        currentPatternSets_.push_back (PatternLibraryContents::vary (set, variationAmount_));

    logLine ("  Applied variation to " + juce::String (currentPatternSets_.size()) + " patterns");
    updatePatternList();
}

void PatternLibraryDialog::updatePatternList()
{
    for (const auto& set : currentPatternSets_)
    {
        const auto index = (int) patternItems_.size();
        auto& item = *patternItems_.emplace_back (std::make_unique<PatternSetItem> (set, index));

        item.onPress = [this, index] (const juce::MouseEvent& event) { itemPressed (index, event); };
        item.onDoubleClick = [this, index]
        {
            juce::Logger::writeToLog ("[PatternSetItem] Double-click on pattern " + juce::String (index));
            selectPattern (index);
            useSelected();
        };

        patternContainer_.addChildComponent (item);
    }

    layOutItems();
    selectPattern (std::max (selectedPatternIndex_, 0));
    keepSelectionInSight();
}

void PatternLibraryDialog::keepSelectionInSight()
{
    const auto firstShown = std::find_if (patternItems_.begin(), patternItems_.end(), [] (const auto& item) { return item->isVisible(); });

    if (firstShown == patternItems_.end())
    {
        selectedPatternIndex_ = -1;
        previewEngine_->setPattern (nullptr);
    }
    else if (selectedPatternIndex_ < 0 || ! patternItems_[(size_t) selectedPatternIndex_]->isVisible())
    {
        selectPattern ((int) (firstShown - patternItems_.begin()));
    }
}

const PatternSet* PatternLibraryDialog::findSet (int index) const noexcept
{
    return juce::isPositiveAndBelow (index, currentPatternSets_.size()) ? &currentPatternSets_[(size_t) index] : nullptr;
}

void PatternLibraryDialog::selectPattern (int index)
{
    const auto* set = findSet (index);

    if (set == nullptr)
        return;

    if (previewEngine_->isPlaying())
        previewEngine_->stop();

    selectedPatternIndex_ = index;
    previewEngine_->setPattern (set);

    for (size_t i = 0; i < patternItems_.size(); ++i)
        patternItems_[i]->setSelected ((int) i == index);
}

void PatternLibraryDialog::selectRandom()
{
    std::vector<int> shown;

    for (size_t i = 0; i < patternItems_.size(); ++i)
        if (patternItems_[i]->isVisible())
            shown.push_back ((int) i);

    if (shown.empty())
        return;

    auto engine = makeSeededEngine();
    selectPattern (pickAtRandom (shown, engine));
    patternViewport_.setViewPosition (0, patternItems_[(size_t) selectedPatternIndex_]->getY());
}

void PatternLibraryDialog::filterPatterns (const juce::String& text)
{
    searchText_ = text.trim();
    layOutItems();
    keepSelectionInSight();
}

void PatternLibraryDialog::itemPressed (int index, const juce::MouseEvent& event)
{
    selectPattern (index);

    if (event.mods.isPopupMenu() || event.mods.isCtrlDown())
        showPatternContextMenu (index, event.getScreenPosition());
    else
        playPreview();
}

} // namespace kv5

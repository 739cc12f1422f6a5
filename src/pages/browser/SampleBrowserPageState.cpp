#include "pages/browser/SampleBrowserPage.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[sampleBrowser-binding] " };

static constexpr int restoreDelaysMs[] = { 500, 2000, 4000 };

static juce::String describeView (const juce::ValueTree& tree)
{
    const auto expandedPath = tree["expandedSamplePath"].toString();

    return "batchIndex=" + juce::String ((int) tree["batchIndex"]) + " showSelectedOnly=" + yesOrNo (tree["showSelectedOnly"])
           + " expandedPath=" + (expandedPath.isEmpty() ? "<none>" : expandedPath);
}

void SampleBrowserPage::bindViewState()
{
    sampleBrowserBinding_ = bindToAppState ({ "sampleBrowser", 1,
                                              [this] (juce::ValueTree& tree) { writeViewState (tree); },
                                              [this] (const juce::ValueTree& tree) { readViewState (tree); } });

    if (sampleBrowserBinding_ != nullptr)
        juce::Logger::writeToLog ("[SampleBrowserPage] sampleBrowser AppState binding registered");
}

void SampleBrowserPage::writeViewState (juce::ValueTree& tree) const
{
    tree.setProperty ("batchIndex", pages_.currentPage_, nullptr);
    tree.setProperty ("showSelectedOnly", pages_.showSelectedOnly_, nullptr);
    tree.setProperty ("expandedSamplePath", files_[variations_.getSampleIndex()].getFullPathName(), nullptr);

    juce::ValueTree selected ("selected");

    for (const auto index : pages_.selectedIndices_)
        if (juce::isPositiveAndBelow (index, files_.size()))
            selected.appendChild ({ "item", { { "path", files_[index].getFullPathName() } } }, nullptr);

    tree.removeAllChildren (nullptr);

    if (selected.getNumChildren() > 0)
        tree.appendChild (selected, nullptr);

    logLine ("saved " + describeView (tree) + " selectedCount=" + juce::String (pages_.selectedIndices_.size()));
}

void SampleBrowserPage::readViewState (const juce::ValueTree& tree)
{
    pages_.currentPage_ = juce::jlimit (0, std::numeric_limits<int>::max() / SamplePages::tilesPerPage_ - 1, (int) tree["batchIndex"]);
    pages_.showSelectedOnly_ = tree["showSelectedOnly"];
    updateShowSelectedToggle();

    std::set<juce::String> selectedPaths;

    for (const auto& item : tree.getChildWithName ("selected"))
        selectedPaths.insert (item["path"].toString());

    const auto restore = [this, alive = alive_.token(), selectedPaths, selectedOnly = pages_.showSelectedOnly_, expandedPath = tree["expandedSamplePath"].toString()]
    {
        if (alive && ! files_.isEmpty())
            restoreView (selectedPaths, selectedOnly, expandedPath);
    };

    juce::MessageManager::callAsync (restore);

    for (const auto delayMs : restoreDelaysMs)
        juce::Timer::callAfterDelay (delayMs, restore);

    logLine ("restored " + describeView (tree) + " selectedPaths=" + juce::String (selectedPaths.size()));
}

void SampleBrowserPage::restoreView (const std::set<juce::String>& selectedPaths, bool selectedOnly, const juce::String& expandedPath)
{
    std::vector<int> selected;
    auto expanded = -1;

    for (int index = 0; index < files_.size(); ++index)
    {
        const auto& path = files_.getReference (index).getFullPathName();

        if (selectedPaths.count (path) > 0)
            selected.push_back (index);

        if (path == expandedPath)
            expanded = index;
    }

    if (! selectedPaths.empty())
    {
        pages_.selectedIndices_.clear();
        setSamplesSelected (selected, true);
        logLine ("selected resolved to " + juce::String (selected.size()) + " tiles");
    }

    // The load of the folder has lifted that filter.
    if (selectedOnly && ! selected.empty() && ! pages_.showSelectedOnly_)
        toggleShowSelected();

    if (expanded >= 0 && variations_.getSampleIndex() < 0)
    {
        logLine ("re-expanding variation grid for index " + juce::String (expanded) + " (" + expandedPath + ")");
        expandAndGenerateFor (expanded);
    }
}

} // namespace kv5

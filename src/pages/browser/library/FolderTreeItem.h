#pragma once

#include "core/Liveness.h"

namespace kv5
{

/** One folder of the library's tree, with the number of its audio files and the colour of its category.

    Its sub-folders are listed once, when it is first opened, and its files counted when it is first painted; both in a
    DroppableTreeView on that view's worker.
*/
class FolderTreeItem : public juce::TreeViewItem
{
public:
    /** A root lists nothing by itself: its owner adds its items. */
    FolderTreeItem (const juce::File& folder, bool isRoot);

    // The items of the sub-folders get copies of these three.
    std::function<void (const juce::File&)> onFolderSelected;
    std::function<void (const juce::MouseEvent&, const juce::File&)> onRightClick;
    std::function<juce::Colour (const juce::File&)> getFolderColour;

    const juce::File& getFolder() const noexcept { return folder_; }

    /** Transparent for none. */
    void setCategoryColour (juce::Colour colour);
    juce::Colour getCategoryColour() const noexcept { return categoryColour_; }

    void setDropTarget (bool isTarget);
    bool isDropTarget() const noexcept { return isDropTarget_; }

    /** -1 while they aren't counted. */
    int getAudioFileCount() const noexcept { return audioFileCount_; }

    /** Counts them again when it is next painted; until then it shows the old number. */
    void recount();

    /** Of the files directly inside. Reads the folder. */
    int countAudioFiles() const;
    void loadChildren();

    /** This item and all that are loaded below it, depth first. */
    std::vector<FolderTreeItem*> getLoadedItems();

    bool mightContainSubItems() override { return folder_.exists(); }
    juce::String getUniqueName() const override { return folder_.getFullPathName(); }
    void itemOpennessChanged (bool isNowOpen) override;
    int getItemHeight() const override { return 26; }
    void paintItem (juce::Graphics& g, int width, int height) override;
    void itemClicked (const juce::MouseEvent& event) override;
    void itemSelectionChanged (bool isNowSelected) override;

private:
    struct Contents;

    static Contents readContents (const juce::File& folder);
    void showContents (const Contents& contents);

    template <class Result>
    void readFolder (Result (*read) (const juce::File&), std::function<void (const Result&)> onRead);

    bool hasCategory() const noexcept { return ! categoryColour_.isTransparent(); }
    void paintBackground (juce::Graphics& g, juce::Rectangle<float> area) const;
    void paintIconAndName (juce::Graphics& g, juce::Rectangle<float> area) const;
    void paintCategoryMark (juce::Graphics& g, juce::Rectangle<float> area) const;
    void paintCount (juce::Graphics& g, juce::Rectangle<float> area);

    const juce::File folder_;
    const bool isRoot_;
    bool childrenLoaded_ = false, isDropTarget_ = false, isCountDue_ = true;
    juce::Colour categoryColour_;
    int audioFileCount_ = -1;
    Liveness alive_;

    JUCE_DECLARE_WEAK_REFERENCEABLE (FolderTreeItem)
    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (FolderTreeItem)
};

} // namespace kv5

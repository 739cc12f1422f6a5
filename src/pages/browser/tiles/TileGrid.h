#pragma once

#include "core/Liveness.h"

namespace kv5
{

class SampleTile;
struct BrowserLayout;

/** The tiles of the page in view, in the order of their samples. Their owner makes them; they are built at once or, when
    their files are still cold, a few at a time, so that the window answers meanwhile.
*/
class TileGrid : public juce::Component
{
public:
    TileGrid();
    ~TileGrid() override;

    std::function<std::unique_ptr<SampleTile> (int sampleIndex)> createTile;
    std::function<void()> onTilesAdded; ///< They are yet to be laid out. Not called for a build at once.

    /** Tiles for which canStay is true are used again. Ends a build in parts. */
    void build (const std::vector<int>& sampleIndices, const std::function<bool (const SampleTile&)>& canStay);

    /** Calls onBuilt at the end, unless another build or clear() comes before. */
    void buildInParts (std::vector<int> sampleIndices, std::function<void()> onBuilt);
    bool isBuildingInParts() const noexcept { return onBuilt_ != nullptr; }
    void clear();

    void layOut (const BrowserLayout& layout);

    const juce::OwnedArray<SampleTile>& getTiles() const noexcept { return tiles_; }

    /** Null when the sample has no tile here. */
    SampleTile* find (int sampleIndex) const;

private:
    void addTile (int sampleIndex);
    void buildNextPart();

    juce::OwnedArray<SampleTile> tiles_;
    std::vector<int> samplesToBuild_;
    std::function<void()> onBuilt_;
    Liveness alive_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (TileGrid)
};

} // namespace kv5

#include "pages/browser/tiles/TileGrid.h"
#include "pages/browser/tiles/SampleTile.h"
#include "pages/browser/BrowserLayout.h"

namespace kv5
{

static constexpr size_t tilesPerPart = 4;

TileGrid::TileGrid() = default;
TileGrid::~TileGrid() = default;

void TileGrid::build (const std::vector<int>& sampleIndices, const std::function<bool (const SampleTile&)>& canStay)
{
    std::map<int, std::unique_ptr<SampleTile>> staying;

    for (auto i = tiles_.size(); --i >= 0;)
        if (const auto* tile = tiles_[i]; canStay (*tile))
            staying[tile->index_].reset (tiles_.removeAndReturn (i));

    clear();

    for (const auto index : sampleIndices)
    {
        if (auto tile = staying.extract (index))
            tiles_.add (std::move (tile.mapped()));
        else
            addTile (index);
    }
}

void TileGrid::buildInParts (std::vector<int> sampleIndices, std::function<void()> onBuilt)
{
    clear();
    samplesToBuild_ = std::move (sampleIndices);
    onBuilt_ = std::move (onBuilt);
    buildNextPart();
}

void TileGrid::buildNextPart()
{
    if (! isBuildingInParts())
        return;

    const auto end = samplesToBuild_.begin() + (std::ptrdiff_t) std::min (samplesToBuild_.size(), tilesPerPart);
    std::for_each (samplesToBuild_.begin(), end, [this] (int index) { addTile (index); });
    samplesToBuild_.erase (samplesToBuild_.begin(), end);
    onTilesAdded();

    if (samplesToBuild_.empty())
        std::exchange (onBuilt_, nullptr)();
    else
        callAsyncWhileAlive (alive_, [this] { buildNextPart(); });
}

void TileGrid::addTile (int sampleIndex)
{
    addAndMakeVisible (tiles_.add (createTile (sampleIndex)));
}

void TileGrid::clear()
{
    onBuilt_ = nullptr;
    samplesToBuild_.clear();
    tiles_.clear();
}

//==============================================================================
void TileGrid::layOut (const BrowserLayout& layout)
{
    setSize (layout.getGridContentWidth(), layout.grid.getHeight());

    for (int position = 0; position < tiles_.size(); ++position)
        tiles_[position]->setBounds (layout.getTileBounds (position));
}

SampleTile* TileGrid::find (int sampleIndex) const
{
    const auto found = std::find_if (tiles_.begin(), tiles_.end(), [sampleIndex] (const SampleTile* tile) { return tile->index_ == sampleIndex; });
    return found != tiles_.end() ? *found : nullptr;
}

} // namespace kv5

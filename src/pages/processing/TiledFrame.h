#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A picture frame laid from the tiles of a tileset, or drawn in plain lines when there is none. */
class TiledFrame
{
public:
    static constexpr int thickness = 32;

    /** Cuts the tiles from a sheet of 5 x 5 cells of any size, each without its margin. The sheet isn't kept. */
    void extractBorderTiles (const juce::Image& tileset);

    int getNumTiles() const noexcept { return (int) tiles.size(); }

    /** Draws the frame along the inside of the area. */
    void drawStoneBorder (juce::Graphics&, juce::Rectangle<int> area) const;

private:
    std::vector<juce::Image> tiles;
};

} // namespace kv5

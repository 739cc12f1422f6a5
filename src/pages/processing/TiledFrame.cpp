#include "pages/processing/TiledFrame.h"

namespace kv5
{

namespace
{
constexpr int cellsPerSide = 5, marginsPerSide = 40, tileSize = TiledFrame::thickness;
constexpr float tileCorner = 3.0f;

juce::Image roundedTile (const juce::Image& content)
{
    juce::Image tile (juce::Image::ARGB, tileSize, tileSize, true);
    juce::Path outline;
    outline.addRoundedRectangle (tile.getBounds(), tileCorner);

    juce::Graphics g (tile);
    g.reduceClipRegion (outline);
    g.drawImageAt (content.rescaled (tileSize, tileSize, juce::Graphics::mediumResamplingQuality), 0, 0);
    return tile;
}

void drawOutlines (juce::Graphics& g, juce::Rectangle<int> area, juce::Rectangle<int> inner)
{
    const std::pair<juce::Rectangle<int>, juce::uint32> outlines[] {
        { area, 0xff1a1a2e }, { area.reduced (2), 0xff2d2d44 }, { area.reduced (4), 0xff3d3d5c }, { inner.expanded (2), 0xff0f0f1a }
    };

    for (const auto& [bounds, colour] : outlines)
    {
        g.setColour (juce::Colour (colour));
        g.drawRect (bounds, 2);
    }
}
} // namespace

void TiledFrame::extractBorderTiles (const juce::Image& tileset)
{
    const auto cell = tileset.getBounds() / cellsPerSide;
    const auto content = cell.reduced (tileset.getWidth() / marginsPerSide, tileset.getHeight() / marginsPerSide);
    tiles.clear();

    for (int row = 0; row < cellsPerSide; ++row)
        for (int column = 0; column < cellsPerSide; ++column)
            tiles.push_back (roundedTile (tileset.getClippedImage (content.translated (column * cell.getWidth(), row * cell.getHeight()))));
}

void TiledFrame::drawStoneBorder (juce::Graphics& g, juce::Rectangle<int> area) const
{
    const auto inner = area.reduced (thickness);

    if (tiles.empty())
    {
        drawOutlines (g, area, inner);
        return;
    }

    size_t numLaid = 0;

    const auto layPiece = [&] (int x, int y, int width, int height)
    {
        g.drawImage (tiles[numLaid++ % tiles.size()], x, y, width, height, 0, 0, width, height);
    };

    g.setOpacity (1.0f);

    for (const auto y : { area.getY(), inner.getBottom() })
        for (auto x = area.getX(); x < area.getRight(); x += tileSize)
            layPiece (x, y, std::min (tileSize, area.getRight() - x), tileSize);

    for (const auto x : { area.getX(), inner.getRight() })
        for (auto y = inner.getY(); y < inner.getBottom(); y += tileSize)
            layPiece (x, y, tileSize, std::min (tileSize, inner.getBottom() - y));
}

} // namespace kv5

#include "ui/DriftingBackdrop.h"

namespace kv5
{

namespace
{
constexpr juce::Point<float> driftPerTick { -0.5f, 0.3f };

float wrapped (float offset, int tileSize) noexcept
{
    const auto size = (float) tileSize;
    return std::abs (offset) >= size ? offset - std::copysign (size, offset) : offset;
}
} // namespace

DriftingBackdrop::DriftingBackdrop (const juce::Image& picture)
{
    if (picture.isValid())
        tile = picture.rescaled (std::max (1, picture.getWidth() / 2), std::max (1, picture.getHeight() / 2), juce::Graphics::highResamplingQuality);
}

void DriftingBackdrop::advance() noexcept
{
    if (isValid())
        drift = { wrapped (drift.x + driftPerTick.x, tile.getWidth()), wrapped (drift.y + driftPerTick.y, tile.getHeight()) };
}

void DriftingBackdrop::paint (juce::Graphics& g) const
{
    if (! isValid())
        return;

    const juce::Graphics::ScopedSaveState state (g);
    g.setTiledImageFill (tile, (int) drift.x, (int) drift.y, 1.0f);
    g.fillAll();
}

} // namespace kv5

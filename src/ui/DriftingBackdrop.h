#pragma once

#include "core/Juce.h"

namespace kv5
{

/** A picture, tiled at half its size, that drifts left and down. Its owner has the timer and repaints. */
class DriftingBackdrop
{
public:
    DriftingBackdrop() = default;

    /** An invalid picture gives a backdrop that neither draws nor drifts. */
    explicit DriftingBackdrop (const juce::Image& picture);

    bool isValid() const noexcept { return tile.isValid(); }
    const juce::Image& getTile() const noexcept { return tile; }

    /** The anchor of the tiling; less than a tile away from the origin. */
    juce::Point<float> getDrift() const noexcept { return drift; }

    /** One tick of the owner's timer. */
    void advance() noexcept;

    /** Fills the whole clip region. */
    void paint (juce::Graphics&) const;

private:
    juce::Image tile;
    juce::Point<float> drift;
};

} // namespace kv5

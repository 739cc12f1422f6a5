#pragma once

#include "core/Juce.h"

#include <string_view>

namespace kv5::gif
{

struct Frame
{
    juce::Image image; ///< The whole canvas after this frame was drawn on it.
    int delayMs = 0;
};

/** The frames of an animated GIF. Of a damaged file, those before the damage; of anything else, none.

    Unlike the standard, disposal method 2 clears an image's own rectangle before the image is drawn.
*/
std::vector<Frame> decode (std::string_view bytes, int defaultDelayMs);

/** Where the stored row of an interlaced image is displayed. A row beyond the image stays as it is. */
int displayRowOfInterlaced (int row, int height) noexcept;

} // namespace kv5::gif

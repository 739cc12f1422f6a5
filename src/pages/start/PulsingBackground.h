#pragma once

#include "core/DataPaths.h"
#include "core/Juce.h"

namespace kv5
{

/** The start page's background: a large picture that swells and brightens every five seconds, and dots at the drop zone. */
class PulsingBackground
{
public:
    PulsingBackground() = default;

    /** An invalid picture leaves the plain colour. Converts all its pixels: work for the thread that decoded it. */
    explicit PulsingBackground (const juce::Image& sourcePicture);

    /** The first "REF.png" in a "plugins" or "Resources" folder of the folder or its seven nearest parents, else that in
        the user's data folder. The embedded picture stands in when there is none or it can't be decoded. Any thread.
    */
    static juce::Image findPicture (const juce::File& folder = DataPaths::getExecutableFile().getParentDirectory());

    bool hasPicture() const noexcept { return picture.isValid(); }

    /** A sixtieth of a second. */
    void advance() noexcept;

    /** Draws only the parts of the page that are uncovered. The page starts at the origin. */
    void paint (juce::Graphics&, juce::Rectangle<int> page, const juce::RectangleList<int>& uncovered, juce::Rectangle<int> dropZone);

private:
    juce::Rectangle<float> placePicture (juce::Rectangle<int> page, double swell) const;
    void renderFrame (juce::Rectangle<int> area, juce::Rectangle<float> place, juce::Colour veil);

    juce::Image picture, frame; ///< RGB.
    double phase = -juce::MathConstants<double>::halfPi;
};

} // namespace kv5

#pragma once

#include "core/DataPaths.h"
#include "core/Juce.h"

namespace kv5
{

/** The start page's background: a large picture that swells and brightens every five seconds, and dots at the drop zone. */
class PulsingBackground
{
public:
    /** An invalid picture leaves the plain colour. */
    explicit PulsingBackground (const juce::Image& sourcePicture) : picture (sourcePicture) {}

    /** The first "REF.png" in a "plugins" or "Resources" folder of the folder or its seven nearest parents, else that in
        the user's data folder. The embedded picture stands in when there is none or it can't be decoded.
    */
    static juce::Image findPicture (const juce::File& folder = DataPaths::getExecutableFile().getParentDirectory());

    /** One tick of a 60 Hz timer. */
    void advance() noexcept;

    void paint (juce::Graphics&, juce::Rectangle<int> page, juce::Rectangle<int> dropZone) const;

private:
    const juce::Image picture;
    double phase = -juce::MathConstants<double>::halfPi;
};

} // namespace kv5

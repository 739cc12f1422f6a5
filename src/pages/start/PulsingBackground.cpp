#include "pages/start/PulsingBackground.h"
#include "core/DataPaths.h"
#include "pages/start/StartPageLook.h"
#include "ui/Artwork.h"

namespace kv5
{

namespace
{
constexpr double radiansPerTick = 0.02;

constexpr int maxBaseSize = 420;
constexpr double smallestScale = 3.63, largestScale = 4.27;
constexpr juce::Point<int> pictureOffset { 7, -58 };
constexpr double darkestVeil = 0.4725, lightestVeil = 0.0675;

/** Sizes and heights follow from the positions, so that every frame shows the same dots. */
struct DotRow
{
    int indent, spacing;
    int seedPerPixel;
    int smallestDiameter, numDiameters;
    double heightProportion;
    int lift, scatter;
};

constexpr DotRow dotRows[] = { { 0, 26, 37, 2, 3, 0.25, 19, 14 },
                               { 17, 34, 53, 1, 4, 0.7, 23, 22 } };

void paintDots (juce::Graphics& g, juce::Rectangle<int> dropZone)
{
    const auto area = dropZone.expanded (12);
    const juce::Graphics::ScopedSaveState unclipped (g);
    g.reduceClipRegion (area);
    g.setColour (StartPageLook::cyan.withAlpha (0.22f));

    for (const auto& row : dotRows)
    {
        for (int x = area.getX() + row.indent; x < area.getRight(); x += row.spacing)
        {
            const auto diameter = (float) (x / row.spacing % row.numDiameters + row.smallestDiameter);
            const auto top = dropZone.getY() + (int) (area.getHeight() * row.heightProportion) - row.lift + x * row.seedPerPixel % row.scatter;

            if (diameter > 0.0f)
                g.fillEllipse ((float) x, (float) top, diameter, diameter);
        }
    }
}

juce::File findPictureFile (juce::File folder)
{
    constexpr int numFolders = 8;

    for (int i = 0; i < numFolders; ++i, folder = folder.getParentDirectory())
        for (const auto* path : { "plugins/REF.png", "plugins/ref.png", "Resources/REF.png" })
            if (const auto file = folder.getChildFile (path); file.existsAsFile())
                return file;

    return DataPaths::getUserDataDirectory().getChildFile ("REF.png");
}
} // namespace

juce::Image PulsingBackground::findPicture (const juce::File& folder)
{
    const auto fromDisk = juce::ImageFileFormat::loadFrom (findPictureFile (folder));
    return fromDisk.isValid() ? fromDisk : loadEmbeddedImage ("REF_png");
}

void PulsingBackground::advance() noexcept
{
    phase += radiansPerTick;

    if (phase > juce::MathConstants<double>::twoPi)
        phase -= juce::MathConstants<double>::twoPi;
}

void PulsingBackground::paint (juce::Graphics& g, juce::Rectangle<int> page, juce::Rectangle<int> dropZone) const
{
    const auto swell = 0.5 + 0.5 * std::sin (phase);
    const auto baseSize = std::min ({ page.getWidth() - 40, page.getHeight() / 2, maxBaseSize });
    const auto size = (int) std::lround (juce::jmap (swell, smallestScale, largestScale) * baseSize);

    g.fillAll (juce::Colour (0xff0d1117));

    if (picture.isValid() && size > 0)
    {
        const auto corner = page.getCentre() + pictureOffset - juce::Point<int> (size / 2, size / 2);
        const juce::Graphics::ScopedSaveState usualQuality (g);
        g.setImageResamplingQuality (juce::Graphics::lowResamplingQuality);
        g.drawImageWithin (picture, corner.x, corner.y, size, size, juce::RectanglePlacement::centred, false);
    }

    paintDots (g, dropZone);
    g.fillAll (juce::Colours::black.withAlpha ((float) juce::jmap (swell, darkestVeil, lightestVeil)));
}

} // namespace kv5

#include "pages/start/PulsingBackground.h"
#include "core/DataPaths.h"
#include "pages/start/StartPageLook.h"
#include "ui/Artwork.h"
#include "ui/ForeignImage.h"

namespace kv5
{

namespace
{
constexpr double radiansPerTick = 0.02;

const juce::Colour ground { 0xff0d1117 };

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

void paintDots (juce::Graphics& g, juce::Rectangle<int> dropZone, juce::Colour veil)
{
    const auto area = dropZone.expanded (12);
    const juce::Graphics::ScopedSaveState unclipped (g);
    g.reduceClipRegion (area);
    g.setColour (StartPageLook::cyan.overlaidWith (veil).withAlpha (0.22f));

    for (const auto& row : dotRows)
    {
        for (int x = area.getX() + row.indent; x < area.getRight(); x += row.spacing)
        {
            const auto diameter = x / row.spacing % row.numDiameters + row.smallestDiameter;
            const auto top = dropZone.getY() + (int) (area.getHeight() * row.heightProportion) - row.lift + x * row.seedPerPixel % row.scatter;

            if (diameter > 0 && g.clipRegionIntersects ({ x, top, diameter, diameter }))
                g.fillEllipse (juce::Rectangle<int> (x, top, diameter, diameter).toFloat());
        }
    }
}

/** Of three bytes a pixel on every platform; without alpha it is copied to the window rather than blended. */
juce::Image makeRgbImage (juce::Rectangle<int> bounds)
{
    return { juce::Image::RGB, bounds.getWidth(), bounds.getHeight(), true, juce::SoftwareImageType() };
}

/** Which of the picture's columns or rows lies under a pixel's centre; out of range beside the picture. */
int sourceIndexAt (int position, float start, float length, int numSourcePixels) noexcept
{
    return length > 0.0f ? (int) std::floor (((float) position + 0.5f - start) * (float) numSourcePixels / length) : -1;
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

PulsingBackground::PulsingBackground (const juce::Image& sourcePicture)
{
    if (! sourcePicture.isValid())
        return;

    picture = makeRgbImage (sourcePicture.getBounds());

    juce::Graphics g (picture);
    g.fillAll (ground);
    g.drawImageAt (sourcePicture, 0, 0);
}

juce::Image PulsingBackground::findPicture (const juce::File& folder)
{
    const auto fromDisk = decodeForeignImage (findPictureFile (folder));
    return fromDisk.isValid() ? fromDisk : decodeEmbeddedImage ("REF_png");
}

void PulsingBackground::advance() noexcept
{
    phase += radiansPerTick;

    if (phase > juce::MathConstants<double>::twoPi)
        phase -= juce::MathConstants<double>::twoPi;
}

void PulsingBackground::paint (juce::Graphics& g, juce::Rectangle<int> page, const juce::RectangleList<int>& uncovered, juce::Rectangle<int> dropZone)
{
    const auto swell = 0.5 + 0.5 * std::sin (phase);
    const auto veil = juce::Colours::black.withAlpha ((float) juce::jmap (swell, darkestVeil, lightestVeil));
    const juce::Graphics::ScopedSaveState unclipped (g);

    if (! g.reduceClipRegion (uncovered))
        return;

    if (hasPicture())
    {
        if (frame.getBounds() != page)
            frame = makeRgbImage (page);

        for (const auto& area : uncovered)
            renderFrame (area.getIntersection (page).getIntersection (g.getClipBounds()), placePicture (page, swell), veil);

        g.setImageResamplingQuality (juce::Graphics::lowResamplingQuality);
        g.drawImageAt (frame, 0, 0);
    }
    else
    {
        g.fillAll (ground.overlaidWith (veil));
    }

    paintDots (g, dropZone, veil);
}

juce::Rectangle<float> PulsingBackground::placePicture (juce::Rectangle<int> page, double swell) const
{
    const auto baseSize = juce::jlimit (0, maxBaseSize, std::min (page.getWidth() - 40, page.getHeight() / 2));
    const auto size = (int) std::lround (juce::jmap (swell, smallestScale, largestScale) * baseSize);
    const auto square = juce::Rectangle<int> (size, size).withCentre (page.getCentre() + pictureOffset);

    return juce::RectanglePlacement (juce::RectanglePlacement::centred).appliedTo (picture.getBounds().toFloat(), square.toFloat());
}

/** Scales and veils row by row: the framework's software renderer takes several times as long for the same pixels. */
void PulsingBackground::renderFrame (juce::Rectangle<int> area, juce::Rectangle<float> place, juce::Colour veil)
{
    const juce::Image::BitmapData from (picture, juce::Image::BitmapData::readOnly), to (frame, juce::Image::BitmapData::readWrite);
    const auto light = (juce::uint16) (256 - veil.getAlpha());
    std::vector<int> columns;

    for (auto x = area.getX(); x < area.getRight(); ++x)
        columns.push_back (sourceIndexAt (x, place.getX(), place.getWidth(), from.width));

    const auto numColumns = (int) columns.size();
    const auto numColumnsBefore = [&] (int column) { return (int) (std::lower_bound (columns.begin(), columns.end(), column) - columns.begin()); };
    const auto first = numColumnsBefore (0), end = numColumnsBefore (from.width);

    juce::PixelRGB groundPixel;
    groundPixel.set (ground.getPixelARGB());

    for (auto y = area.getY(); y < area.getBottom(); ++y)
    {
        const auto row = sourceIndexAt (y, place.getY(), place.getHeight(), from.height);
        auto* const bytes = to.getPixelPointer (area.getX(), y);
        auto* const pixels = reinterpret_cast<juce::PixelRGB*> (bytes);
        auto* next = std::fill_n (pixels, first, groundPixel);

        if (juce::isPositiveAndBelow (row, from.height))
            next = std::transform (columns.data() + first, columns.data() + end, next,
                                   [source = reinterpret_cast<const juce::PixelRGB*> (from.getLinePointer (row))] (int column) { return source[column]; });

        std::fill (next, pixels + numColumns, groundPixel);
        std::transform (bytes, bytes + numColumns * to.pixelStride, bytes, [light] (juce::uint8 level) { return (juce::uint8) (level * light >> 8); });
    }
}

} // namespace kv5

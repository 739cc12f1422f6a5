#include "sequencer/CellPainter.h"

namespace kv5
{
namespace
{
    constexpr float cornerSize = 3.0f;
    constexpr size_t maxImages = 256;

    /** What a cell shows, apart from its outline. */
    struct Face
    {
        Face (juce::Colour base, const StepData* detail) : fill (base)
        {
            if (detail == nullptr || detail->rollCount < 2 || detail->rollStyle == RollStyle::None || detail->rollStyle > RollStyle::Buzz)
                return;

            // From Triplet on.
            constexpr juce::uint32 rollColours[] = { 0xffffaa00, 0xffff66ff, 0xff66ff66, 0xffff6666 };

            rollStyle = detail->rollStyle;
            rollCount = detail->rollCount;
            fill = rollStyle == RollStyle::Roll ? base.brighter (0.2f) : juce::Colour (rollColours[(int) rollStyle - (int) RollStyle::Triplet]);
        }

        void draw (juce::Graphics& g, juce::Rectangle<int> cell, juce::Colour outline, float outlineThickness) const
        {
            const auto inside = cell.reduced (1).toFloat();
            g.setColour (fill);
            g.fillRoundedRectangle (inside, cornerSize);
            g.setColour (outline);
            g.drawRoundedRectangle (inside, cornerSize, outlineThickness);

            if (rollStyle != RollStyle::None)
            {
                g.setColour (juce::Colours::black);
                g.setFont (juce::Font (std::min (0.6f * (float) cell.getHeight(), 10.0f), juce::Font::bold));
                g.drawFittedText (juce::String (rollCount) + " RTFDB"[(int) rollStyle], cell.reduced (1), juce::Justification::centred, 1);
            }
        }

        juce::Colour fill;
        RollStyle rollStyle = RollStyle::None;
        int rollCount = 1;
    };
} // namespace

void CellPainter::paint (juce::Graphics& g, juce::Rectangle<int> cell, juce::Colour base, const StepData* detail, juce::Colour outline)
{
    const auto scale = g.getInternalContext().getPhysicalPixelScaleFactor();
    const auto pixels = juce::roundToInt ((float) cell.getWidth() * scale);

    if (pixels <= 0)
        return;

    if (cellSide != cell.getWidth() || pixelScale != scale || images.size() > maxImages)
        images.clear();

    cellSide = cell.getWidth();
    pixelScale = scale;

    const Face face (base, detail);
    const auto pixelsPerPoint = (float) pixels / (float) cellSide;
    auto& image = images[{ face.fill.getARGB(), outline.getARGB(), face.rollStyle, face.rollCount }];

    if (image.isNull())
    {
        image = juce::Image (juce::Image::ARGB, pixels, pixels, true);
        juce::Graphics canvas (image);
        canvas.addTransform (juce::AffineTransform::scale (pixelsPerPoint));
        face.draw (canvas, cell.withZeroOrigin(), outline, 1.0f);
    }

    g.setOpacity (1.0f);
    g.drawImageTransformed (image, juce::AffineTransform::scale (1.0f / pixelsPerPoint).translated (cell.getPosition()));
}

void CellPainter::paintPlaying (juce::Graphics& g, juce::Rectangle<int> cell, juce::Colour base, const StepData* detail, float fraction)
{
    const auto strength = 1.0f - 0.7f * fraction;
    Face face (base, detail);

    if (detail != nullptr)
        face.fill = face.fill.brighter (0.6f - 0.3f * fraction);

    // The outline lies on the inner half of the white frame.
    const auto outline = face.fill.brighter (0.5f).withAlpha (strength);
    face.draw (g, cell, juce::Colours::transparentBlack, 0.0f);
    g.setColour (juce::Colours::white.withAlpha (0.9f * strength));
    g.drawRoundedRectangle (cell.toFloat(), cornerSize, 2.5f);
    g.setColour (outline);
    g.drawRoundedRectangle (cell.reduced (1).toFloat(), cornerSize, 1.5f);
}

} // namespace kv5

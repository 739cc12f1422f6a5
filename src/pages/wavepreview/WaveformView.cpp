#include "pages/wavepreview/WaveformView.h"

#include "pages/wavepreview/WavePreviewLook.h"

namespace kv5
{

namespace
{
using Look = WavePreviewLook;

/** A file is drawn as high as the view, unless it is quieter than this. */
constexpr float lowestFullScale = 0.25f;

double chooseTickSeconds (const Timeline& timeline)
{
    constexpr double leastTickPixels = 80.0;

    for (const auto tick : { 0.01, 0.02, 0.05, 0.1, 0.2, 0.5, 1.0, 2.0, 5.0, 10.0, 15.0, 30.0, 60.0, 120.0, 300.0, 600.0 })
        if (tick * timeline.getPixelsPerSecond() >= leastTickPixels)
            return tick;

    return 1800.0;
}
} // namespace

WaveformView::WaveformView()
{
    setInterceptsMouseClicks (false, false);
    setBufferedToImage (true); // the playhead moves over it
}

void WaveformView::show (std::shared_ptr<const PreviewAudio> newAudio, juce::Range<double> newSeconds, const juce::String& textWithoutAudio)
{
    if (newAudio == audio && newSeconds == seconds && (audio != nullptr || textWithoutAudio == placeholder))
        return;

    audio = std::move (newAudio);
    seconds = newSeconds;
    placeholder = textWithoutAudio;
    repaint();
}

void WaveformView::paint (juce::Graphics& g)
{
    const Timeline timeline { seconds, getWidth() };
    auto area = getLocalBounds();

    if (audio == nullptr || timeline.isEmpty())
    {
        g.setColour (Look::dimText);
        g.setFont (18.0f);
        g.drawFittedText (placeholder, area.reduced (20), juce::Justification::centred, 2);
        return;
    }

    paintRuler (g, timeline, area.removeFromBottom (Timeline::rulerHeight));
    paintWave (g, timeline, area.withTrimmedTop (Timeline::laneHeight).reduced (0, 18).toFloat());
}

void WaveformView::paintWave (juce::Graphics& g, const Timeline& timeline, juce::Rectangle<float> area) const
{
    const auto columnWidth = 1.0f / g.getInternalContext().getPhysicalPixelScaleFactor();
    const auto scale = area.getHeight() / 2.0f / std::max (lowestFullScale, audio->getPeak());
    const auto middle = area.getCentreY();

    juce::RectangleList<float> peaks, body;

    for (int column = 0; (float) column * columnWidth < area.getWidth(); ++column)
    {
        const auto x = (float) column * columnWidth;
        const auto level = audio->getLevel ({ timeline.toSeconds (x), timeline.toSeconds (x + columnWidth) });
        const auto rms = std::sqrt (level.meanSquare);

        const auto addBar = [&] (juce::RectangleList<float>& bars, juce::Range<float> values)
        { bars.addWithoutMerging ({ x, middle - values.getEnd() * scale - 0.5f, columnWidth, values.getLength() * scale + 1.0f }); };

        addBar (peaks, level.extremes);
        addBar (body, level.extremes.getIntersectionWith ({ -rms, rms }));
    }

    auto glow = juce::ColourGradient::vertical (Look::violet, area.getY(), Look::violet, area.getBottom());
    glow.addColour (0.5, Look::accent.darker (0.6f));
    g.setGradientFill (glow);
    g.fillRectList (peaks);

    g.setColour (Look::accent.withAlpha (0.45f));
    g.fillRectList (body);
}

void WaveformView::paintRuler (juce::Graphics& g, const Timeline& timeline, juce::Rectangle<int> area)
{
    constexpr int labelWidth = 56;
    const auto tick = chooseTickSeconds (timeline);
    const auto numDecimals = std::max (0, (int) std::ceil (-std::log10 (tick) - 1.0e-6));

    g.setColour (Look::edge);
    g.fillRect (area.withHeight (1));
    g.setColour (Look::dimText);
    g.setFont (12.0f);

    for (auto index = std::ceil (timeline.seconds.getStart() / tick); index * tick < timeline.seconds.getEnd(); ++index)
    {
        const auto x = juce::roundToInt (timeline.toX (index * tick));
        g.fillRect (x, area.getY(), 1, 6);

        if (x + labelWidth <= area.getRight())
            g.drawText (formatClock (index * tick, numDecimals), area.withX (x + 4).withWidth (labelWidth).withTrimmedTop (3), juce::Justification::centredLeft);
    }
}

} // namespace kv5

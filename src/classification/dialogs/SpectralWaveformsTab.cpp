#include "classification/dialogs/SpectralWaveformsTab.h"

namespace kv5
{

using WaveformsTab = SpectralSeparateDialog::WaveformsTab;

namespace
{
constexpr int waveformLeft = 88, helpHeight = 20, gateToggleWidth = 50;

// In fractions of a waveform's width.
constexpr float handleReach = 0.03f, edgeZone = 0.05f, largestAmount = 0.9f, smallestShownAmount = 0.001f;

constexpr float boostDbPerPixel = 0.5f, largestBoostDb = 100.0f;

/** Exaggerates the peaks above a tenth, so that a boost is seen while it is dragged. */
float drawnHeight (float peak, float boostDb)
{
    if (boostDb <= 0.0f || peak <= 0.1f)
        return peak;

    return std::min (peak + (peak - 0.1f) * peak * (juce::Decibels::decibelsToGain (boostDb) - 1.0f), 1.0f);
}

/** One closed outline, standing on the bottom edge, for each run of points that the function takes. */
template <typename Predicate>
juce::Path outlineOf (const SpectralSeparateDialog::BandInfo& band, juce::Rectangle<float> area, Predicate takes)
{
    const auto& peaks = band.waveformPeaks;
    juce::Path path;
    auto isOpen = false;

    for (size_t point = 0; point <= peaks.size(); ++point)
    {
        const auto position = (float) point / (float) std::max (peaks.size(), size_t { 1 });
        const auto x = area.getX() + position * area.getWidth();

        if (point < peaks.size() && takes (position, peaks[point]))
        {
            if (! std::exchange (isOpen, true))
                path.startNewSubPath (x, area.getBottom());

            path.lineTo (x, area.getBottom() - drawnHeight (peaks[point], band.settings.transientBoostDb) * 0.9f * area.getHeight());
        }
        else if (std::exchange (isOpen, false))
        {
            path.lineTo (x, area.getBottom());
            path.closeSubPath();
        }
    }

    return path;
}

void paintPeaks (juce::Graphics& g, const SpectralSeparateDialog::BandInfo& band, juce::Rectangle<float> area)
{
    const auto& settings = band.settings;
    const auto isCutAway = [&] (float position, float) { return position < settings.highPassAmount || position > 1.0f - settings.lowPassAmount; };

    const auto isKept = [&] (float position, float peak)
    {
        return ! isCutAway (position, peak) && (! settings.floorGateEnabled || peak > settings.floorThreshold)
            && (! settings.ceilingGateEnabled || peak < settings.ceilingThreshold);
    };

    const auto paintShape = [&] (const juce::Path& shape, float fillAlpha, float lineAlpha, float lineWidth)
    {
        g.setColour (band.colour.withAlpha (fillAlpha));
        g.fillPath (shape);
        g.setColour (band.colour.withAlpha (lineAlpha));
        g.strokePath (shape, juce::PathStrokeType (lineWidth, juce::PathStrokeType::beveled));
    };

    paintShape (outlineOf (band, area, isCutAway), 0.25f, 0.4f, 0.5f);
    paintShape (outlineOf (band, area, isKept), 0.7f, 1.0f, 1.0f);
}

void paintFilter (juce::Graphics& g, juce::Colour colour, juce::Rectangle<float> cutAway, float handleX)
{
    g.setColour (colour.withAlpha (0.08f));
    g.fillRect (cutAway);
    g.setColour (colour.withAlpha (0.6f));
    g.fillRect (cutAway.withX (handleX - 2.0f).withWidth (4.0f));
}
} // namespace

WaveformsTab::WaveformsTab (SpectralSeparateDialog& dialog) : owner (dialog)
{
    for (int band = 0; band < numBands; ++band)
        addControls (band);
}

void WaveformsTab::addControls (int band)
{
    auto& controls = bandControls[(size_t) band];
    auto& info = owner.bands[(size_t) band];
    auto& settings = info.settings;

    controls.playButton.onClick = [this, band] { owner.playBand (band); };
    addAndMakeVisible (controls.playButton);

    addGate (controls.floorToggle, settings.floorGateEnabled, controls.floorSlider, settings.floorThreshold, { 0.0, 0.5, 0.001 });
    addGate (controls.ceilingToggle, settings.ceilingGateEnabled, controls.ceilingSlider, settings.ceilingThreshold, { 0.1, 1.0, 0.01 });
    addMark (controls.soloButton, info.solo);
    addMark (controls.muteButton, info.mute);
}

void WaveformsTab::addGate (juce::ToggleButton& toggle, bool& isEnabled, juce::Slider& slider, float& threshold, juce::NormalisableRange<double> range)
{
    slider.setTextBoxStyle (juce::Slider::TextBoxRight, false, 40, 14);
    slider.setNormalisableRange (range);
    slider.setValue (threshold, juce::dontSendNotification);

    toggle.onClick = slider.onValueChange = [&]
    {
        isEnabled = toggle.getToggleState();
        threshold = (float) slider.getValue();
        owner.updateBandDisplayBuffers();
    };

    addAndMakeVisible (toggle);
    addAndMakeVisible (slider);
}

void WaveformsTab::addMark (juce::TextButton& button, bool& isSet)
{
    button.setClickingTogglesState (true);
    button.setColour (juce::TextButton::textColourOnId, juce::Colours::yellow);
    button.onClick = [&]
    {
        isSet = button.getToggleState();
        repaint();
    };

    addAndMakeVisible (button);
}

//==============================================================================
juce::Rectangle<int> WaveformsTab::getRowArea (int band) const
{
    const auto content = getLocalBounds().reduced (5).withTrimmedBottom (helpHeight).withTrimmedTop (5);
    const auto height = content.getHeight() / numBands;
    return content.withHeight (height).translated (0, band * height);
}

juce::Rectangle<int> WaveformsTab::getUpperPart (int band) const
{
    const auto row = getRowArea (band);
    return row.withHeight (2 * row.getHeight() / 3);
}

juce::Rectangle<int> WaveformsTab::getBandWaveformArea (int band) const
{
    if (! juce::isPositiveAndBelow (band, numBands))
        return {};

    return getUpperPart (band).withLeft (waveformLeft).withTrimmedRight (60).reduced (0, 3);
}

void WaveformsTab::resized()
{
    const auto layOutGate = [] (juce::ToggleButton& toggle, juce::Slider& slider, juce::Rectangle<int> area)
    {
        // The toggle's text grows with its height, and its cell is narrow.
        const auto cell = area.removeFromLeft (gateToggleWidth);
        toggle.setBounds (cell.withSizeKeepingCentre (gateToggleWidth, std::min (cell.getHeight(), 15)));
        slider.setBounds (area.reduced (2, 0));
    };

    for (int band = 0; band < numBands; ++band)
    {
        auto& controls = bandControls[(size_t) band];
        const auto upper = getUpperPart (band);

        controls.playButton.setBounds (7, upper.getCentreY() - 11, 24, 22);
        controls.soloButton.setBounds (getWidth() - 63, upper.getY() + 2, 24, upper.getHeight() - 4);
        controls.muteButton.setBounds (controls.soloButton.getBounds().translated (28, 0));

        auto gates = getRowArea (band).withTop (upper.getBottom()).withLeft (waveformLeft).reduced (0, 2);
        layOutGate (controls.floorToggle, controls.floorSlider, gates.removeFromLeft (gates.getWidth() / 2));
        layOutGate (controls.ceilingToggle, controls.ceilingSlider, gates);
    }
}

//==============================================================================
int WaveformsTab::getBandAtPosition (juce::Point<int> position) const
{
    for (int band = 0; band < numBands; ++band)
        if (getBandWaveformArea (band).contains (position))
            return band;

    return -1;
}

WaveformsTab::DragType WaveformsTab::getDragTypeAtPosition (juce::Point<int> position, int band) const
{
    const auto area = getBandWaveformArea (band);

    if (! area.contains (position))
        return DragType::None;

    const auto& settings = owner.getBand (band).settings;
    const auto fraction = (float) (position.x - area.getX()) / (float) area.getWidth();

    if (fraction < edgeZone || std::abs (fraction - settings.highPassAmount) < handleReach)
        return DragType::HighPass;

    if (fraction > 1.0f - edgeZone || std::abs (fraction - (1.0f - settings.lowPassAmount)) < handleReach)
        return DragType::LowPass;

    return DragType::TransientBoost;
}

void WaveformsTab::mouseMove (const juce::MouseEvent& event)
{
    const auto band = getBandAtPosition (event.getPosition());

    if (std::exchange (hoverBand, band) != band)
        repaint();

    const auto type = getDragTypeAtPosition (event.getPosition(), band);
    setMouseCursor (type == DragType::None             ? juce::MouseCursor::NormalCursor
                    : type == DragType::TransientBoost ? juce::MouseCursor::UpDownResizeCursor
                                                       : juce::MouseCursor::LeftRightResizeCursor);
}

void WaveformsTab::mouseExit (const juce::MouseEvent&)
{
    hoverBand = -1;
    setMouseCursor (juce::MouseCursor::NormalCursor);
    repaint();
}

void WaveformsTab::mouseDown (const juce::MouseEvent& event)
{
    dragStartPosition = event.getPosition();
    dragBand = getBandAtPosition (dragStartPosition);
    dragType = getDragTypeAtPosition (dragStartPosition, dragBand);

    if (dragBand >= 0)
        dragStartSettings = owner.getBand (dragBand).settings;
}

void WaveformsTab::mouseDrag (const juce::MouseEvent& event)
{
    const auto width = getBandWaveformArea (dragBand).getWidth();

    if (width <= 0)
        return;

    auto& settings = owner.bands[(size_t) dragBand].settings;
    const auto moved = (event.getPosition() - dragStartPosition).toFloat();

    if (dragType == DragType::HighPass)
        settings.highPassAmount = juce::jlimit (0.0f, largestAmount, dragStartSettings.highPassAmount + moved.x / (float) width);
    else if (dragType == DragType::LowPass)
        settings.lowPassAmount = juce::jlimit (0.0f, largestAmount, dragStartSettings.lowPassAmount - moved.x / (float) width);
    else
        settings.transientBoostDb = juce::jlimit (0.0f, largestBoostDb, dragStartSettings.transientBoostDb - moved.y * boostDbPerPixel);

    owner.updateBandDisplayBuffers();
    repaint();
}

void WaveformsTab::mouseUp (const juce::MouseEvent&)
{
    dragBand = -1;
    dragType = DragType::None;
    repaint();
}

//==============================================================================
void WaveformsTab::paint (juce::Graphics& g)
{
    auto panel = getLocalBounds().reduced (5);
    g.setColour (juce::Colour (Palette::panel));
    g.fillRoundedRectangle (panel.toFloat(), 6.0f);

    g.setColour (juce::Colour (0xff606080));
    g.setFont (10.0f);
    g.drawText ("Drag HP/LP handles on waveform edges | Drag UP on waveform to boost transients (max +100 dB)", panel.removeFromBottom (helpHeight),
                juce::Justification::centred);

    for (int band = 0; band < numBands; ++band)
    {
        paintName (g, band);
        paintWaveform (g, band);
    }
}

void WaveformsTab::paintName (juce::Graphics& g, int band) const
{
    const auto& info = owner.getBand (band);
    const auto boostDb = info.settings.transientBoostDb;

    g.setColour ((boostDb > 0.0f ? juce::Colours::yellow : info.colour).withAlpha (info.mute ? 0.3f : 1.0f));
    g.setFont (11.0f);
    g.drawFittedText (boostDb > 0.0f ? info.name + "\n+" + juce::String ((int) boostDb) + "dB" : info.name,
                      getUpperPart (band).withX (33).withWidth (53), juce::Justification::centredRight, 2);
}

void WaveformsTab::paintWaveform (juce::Graphics& g, int band) const
{
    const auto& info = owner.getBand (band);
    const auto area = getBandWaveformArea (band).toFloat();

    g.setColour (juce::Colour (0xff151525));
    g.fillRoundedRectangle (area, 3.0f);

    if (band == (dragBand >= 0 ? dragBand : hoverBand))
    {
        g.setColour (dragBand >= 0 ? juce::Colours::yellow.withAlpha (0.15f) : juce::Colours::white.withAlpha (0.08f));
        g.fillRoundedRectangle (area, 3.0f);
    }

    paintPeaks (g, info, area);

    if (const auto cutAway = area.withWidth (info.settings.highPassAmount * area.getWidth()); info.settings.highPassAmount > smallestShownAmount)
        paintFilter (g, juce::Colours::red, cutAway, cutAway.getRight());

    if (const auto cutAway = area.withTrimmedLeft ((1.0f - info.settings.lowPassAmount) * area.getWidth()); info.settings.lowPassAmount > smallestShownAmount)
        paintFilter (g, juce::Colours::cyan, cutAway, cutAway.getX());

    auto captions = area.reduced (2.0f).withHeight (12.0f);
    g.setFont (9.0f);
    g.setColour (juce::Colours::red.withAlpha (0.7f));
    g.drawText ("->HP", captions.removeFromLeft (30.0f), juce::Justification::centredLeft);
    g.setColour (juce::Colours::cyan.withAlpha (0.7f));
    g.drawText ("LP<-", captions.removeFromRight (30.0f), juce::Justification::centredRight);
}

} // namespace kv5

#include "sequencer/StepSequencerComponent.h"

namespace kv5
{
namespace
{
    constexpr size_t cellOffColour = 1, lineColour = 2; // in the palette
    constexpr float cornerSize = 3.0f;

    void paintLockMark (juce::Graphics& g, juce::Rectangle<float> area, bool locked)
    {
        const auto diameter = 0.8f * std::min (area.getWidth(), area.getHeight());
        const auto circle = area.withSizeKeepingCentre (diameter, diameter);
        g.setColour (locked ? juce::Colours::cyan : juce::Colours::grey.withAlpha (0.5f));

        if (locked)
            g.fillEllipse (circle);
        else
            g.drawEllipse (circle, 1.5f);
    }

    void paintSoloMark (juce::Graphics& g, juce::Rectangle<float> box, bool soloed)
    {
        g.setColour (soloed ? juce::Colour (0xffffd700) : juce::Colours::grey.withAlpha (0.5f));

        if (soloed)
            g.fillRoundedRectangle (box, cornerSize);
        else
            g.drawRoundedRectangle (box, cornerSize, 1.0f);

        g.setColour (soloed ? juce::Colours::black : juce::Colours::grey.withAlpha (0.6f));
        g.setFont (juce::Font (10.0f, juce::Font::bold));
        g.drawText ("S", box, juce::Justification::centred);
    }

    void paintWaveform (juce::Graphics& g, juce::Rectangle<int> area, juce::AudioThumbnail& waveform, juce::Colour colour)
    {
        g.setColour (juce::Colour (0xff1a1a1a));
        g.fillRoundedRectangle (area.toFloat(), cornerSize);
        g.setColour (colour);
        waveform.drawChannel (g, area.reduced (2, 3), 0.0, waveform.getTotalLength(), 0, 1.0f);
        g.setColour (colour.withAlpha (0.4f));
        g.drawRoundedRectangle (area.toFloat(), cornerSize, 1.0f);
    }

    void paintName (juce::Graphics& g, juce::Rectangle<int> area, const juce::String& name)
    {
        g.setColour (juce::Colours::grey.withAlpha (0.3f));
        g.fillRoundedRectangle (area.toFloat(), cornerSize);
        g.setColour (juce::Colours::whitesmoke.withAlpha (0.5f));
        g.setFont (juce::Font (10.0f));
        g.drawFittedText (name, area.reduced (3, 0), juce::Justification::centredLeft, 1);
    }

    void paintTopHandle (juce::Graphics& g, juce::Rectangle<float> handle)
    {
        g.setColour (juce::Colours::darkgrey.withAlpha (0.9f));
        g.fillRoundedRectangle (handle, cornerSize);
        g.setColour (juce::Colours::lightgrey.withAlpha (0.9f));
        g.drawRoundedRectangle (handle, cornerSize, 1.0f);
        g.setColour (juce::Colours::whitesmoke.withAlpha (0.9f));
        g.setFont (juce::Font (12.0f));
        g.drawText ("^", handle, juce::Justification::centred);
    }
} // namespace

void StepSequencerComponent::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colours::black);

    if (grid_.rows.empty())
        return;

    const auto geometry = getGeometry();
    paintRowMarks (g, geometry);

    for (int row = 0; row < getNumRows(); ++row)
        if (g.clipRegionIntersects (geometry.labelBounds (row)))
            paintLabel (g, geometry, row);

    paintBeatLines (g, geometry);
    paintCells (g, geometry);

    g.setColour (juce::Colours::grey.withAlpha (0.8f));
    g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (0.5f), 8.0f, 1.0f);
    paintTopHandle (g, geometry.topHandleBounds().toFloat());
}

void StepSequencerComponent::paintRowMarks (juce::Graphics& g, const SequencerGeometry& geometry) const
{
    if (grid_.hasRow (dropRow_) && dropMode_ != DropMode::None)
    {
        const auto band = geometry.rowBounds (dropRow_);
        const auto edge = dropMode_ == DropMode::InsertBelow ? band.getBottom() : band.getY();
        const auto replaces = dropMode_ == DropMode::Replace;

        g.setColour (config_.palette[lineColour].withAlpha (replaces ? 0.25f : 0.9f));
        g.fillRect (replaces ? band : band.withY (edge - 1).withHeight (2));
    }

    for (int row = 0; row < getNumRows(); ++row)
    {
        if (const auto level = grid_[row].highlight; level > 0.01f)
        {
            g.setColour (juce::Colours::cyan.withAlpha (level * 0.4f));
            g.fillRect (geometry.rowBounds (row));
        }
    }
}

void StepSequencerComponent::paintLabel (juce::Graphics& g, const SequencerGeometry& geometry, int index) const
{
    const auto& row = grid_[index];
    paintLockMark (g, geometry.lockIconBounds (index).toFloat(), row.locked);
    paintSoloMark (g, geometry.soloIconBounds (index).toFloat(), row.soloed);

    if (auto* waveform = samples_.getWaveform (row.file))
        paintWaveform (g, geometry.sampleBounds (index), *waveform, row.colour);
    else
        paintName (g, geometry.sampleBounds (index), row.name);
}

void StepSequencerComponent::paintBeatLines (juce::Graphics& g, const SequencerGeometry& geometry) const
{
    g.setColour (config_.palette[lineColour].withAlpha (0.6f));

    for (int step = 0; step <= geometry.getStepsPerLine(); step += SequencerGeometry::stepsPerBeat)
        g.fillRect (geometry.labelWidth + geometry.getStepPitch() * step, geometry.getBandTop (0), 1, geometry.getGridHeight());
}

void StepSequencerComponent::paintCells (juce::Graphics& g, const SequencerGeometry& geometry)
{
    const auto outline = config_.palette[lineColour].withAlpha (0.65f);
    std::vector<juce::Colour> onColours;

    for (const auto& row : grid_.rows)
        onColours.push_back (samples_.exists (row.file) ? row.colour : config_.cellOnColour);

    for (int step = 0; step < getNumSteps(); ++step)
    {
        if (! g.clipRegionIntersects (geometry.columnBounds (step)))
            continue;

        for (int row = 0; row < getNumRows(); ++row)
        {
            const auto isOn = grid_[row].isOn (step);
            const auto colour = isOn ? onColours[(size_t) row] : config_.palette[cellOffColour];
            const auto* detail = isOn ? &getStepData (row, step) : nullptr;

            if (isPlaying_ && step == currentStep_)
                CellPainter::paintPlaying (g, geometry.cellBounds (row, step), colour, detail, (float) playheadFraction_);
            else
                cellPainter_.paint (g, geometry.cellBounds (row, step), colour, detail, outline);
        }
    }
}

void StepSequencerComponent::paintOverChildren (juce::Graphics& g)
{
    if (! playButton_.isVisible())
        return;

    const auto play = playButton_.getBounds().reduced (6).toFloat();
    juce::Path triangle;
    triangle.addTriangle (play.getTopLeft(), play.getBottomLeft(), { play.getRight(), play.getCentreY() });
    g.setColour (juce::Colour (0xff00ff88));
    g.fillPath (triangle);

    g.setColour (juce::Colour (0xffff4444));
    g.fillRoundedRectangle (stopButton_.getBounds().toFloat().reduced (7.5f), 1.5f);
}

} // namespace kv5

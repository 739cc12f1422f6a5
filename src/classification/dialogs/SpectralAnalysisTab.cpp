#include "classification/dialogs/SpectralAnalysisTab.h"
#include "classification/CustomCategoryManager.h"

namespace kv5
{

using AnalysisTab = SpectralSeparateDialog::AnalysisTab;

static constexpr DrumCategory builtInCategories[] = { DrumCategory::Kick, DrumCategory::Snare,  DrumCategory::HiHat,
                                                      DrumCategory::Perc, DrumCategory::Cymbal, DrumCategory::Tom,
                                                      DrumCategory::Clap, DrumCategory::Ride,   DrumCategory::Other };
static constexpr juce::uint32 lineColour = 0xff3a3a5e;
static constexpr int infoHeight = 25;

AnalysisTab::AnalysisTab (SpectralSeparateDialog& dialog) : owner (dialog)
{
    for (size_t i = 0; i < owner.bands.size(); ++i)
    {
        includeToggles[i].setToggleState (true, juce::dontSendNotification);
        includeToggles[i].onClick = [this, i]
        {
            owner.bands[i].included = includeToggles[i].getToggleState();
            repaint();
        };

        categoryBoxes[i].onChange = [this, i]
        {
            owner.bands[i].category = categoryBoxes[i].getText();
            logLine ("Band " + juce::String (i) + " category changed to: " + owner.bands[i].category);
        };

        addAndMakeVisible (includeToggles[i]);
        addAndMakeVisible (categoryBoxes[i]);
    }

    refreshCategoryComboBoxes();

    infoLabel.setJustificationType (juce::Justification::centred);
    infoLabel.setColour (juce::Label::textColourId, juce::Colour (Palette::dimText));
    addAndMakeVisible (infoLabel);
}

void AnalysisTab::updatePatterns()
{
    infoLabel.setText ("Patterns detected! Click 'Apply' to transfer to PatternPreview.", juce::dontSendNotification);
    repaint();
}

void AnalysisTab::refreshCategoryComboBoxes()
{
    for (int band = 0; band < numBands; ++band)
        populateCategoryComboBox (categoryBoxes[(size_t) band], band);
}

void AnalysisTab::populateCategoryComboBox (juce::ComboBox& box, int band)
{
    juce::StringArray names;

    for (const auto category : builtInCategories)
        names.add (DrumMapping::getCategoryName (category));

    box.clear (juce::dontSendNotification);
    box.addItemList (names, 1);
    box.addSeparator();

    for (const auto& category : CustomCategoryManager::getInstance().getCategories())
    {
        if (category.enabled && category.name.isNotEmpty())
        {
            names.add (category.name);
            box.addItem (category.name, names.size());
        }
    }

    auto& chosen = owner.bands[(size_t) band].category;
    box.setSelectedItemIndex (std::max (names.indexOf (chosen), 0), juce::dontSendNotification);
    chosen = box.getText();
}

//==============================================================================
AnalysisTab::Columns::Columns (juce::Rectangle<int> line)
    : include (line.removeFromLeft (26)),
      name (line.removeFromLeft (65)),
      category (line.removeFromLeft (85)),
      activity (line.removeFromLeft (65)),
      rms (line.removeFromLeft (45)),
      hits (line.removeFromLeft (40)),
      pattern (line)
{
}

juce::Rectangle<int> AnalysisTab::getRowArea (int band) const
{
    const auto rows = getContentArea().withTop (getHeaderArea().getBottom()).withTrimmedBottom (infoHeight + 10);
    const auto height = std::min (35, rows.getHeight() / numBands);
    return rows.withHeight (height).translated (0, band * height);
}

void AnalysisTab::resized()
{
    infoLabel.setBounds (getContentArea().removeFromBottom (infoHeight));

    for (int band = 0; band < numBands; ++band)
    {
        const Columns cells (getRowArea (band));

        // The tick box is drawn 4 px in, and would lose its right edge in a narrower button.
        includeToggles[(size_t) band].setBounds (cells.include.reduced (0, 6));
        categoryBoxes[(size_t) band].setBounds (cells.category.reduced (2, 5));
    }
}

void AnalysisTab::paint (juce::Graphics& g)
{
    const auto panel = getLocalBounds().reduced (5).toFloat();
    g.setColour (juce::Colour (Palette::panel));
    g.fillRoundedRectangle (panel, 6.0f);
    g.setColour (juce::Colour (lineColour));
    g.drawRoundedRectangle (panel, 6.0f, 1.0f);

    paintHeader (g);

    for (int band = 0; band < numBands; ++band)
        paintBand (g, owner.getBand (band), Columns (getRowArea (band)));
}

void AnalysisTab::paintHeader (juce::Graphics& g) const
{
    g.setColour (juce::Colour (Palette::dimText));
    g.setFont (12.0f);
    g.drawText ("BAND ANALYSIS", getContentArea().withHeight (25), juce::Justification::centredLeft);

    const auto header = getHeaderArea();
    const Columns cells (header);
    g.setFont (10.0f);
    g.drawText ("BAND", cells.name, juce::Justification::centredLeft);
    g.drawText ("CATEGORY", cells.category, juce::Justification::centredLeft);
    g.drawText ("ACTIVITY", cells.activity, juce::Justification::centred);
    g.drawText ("RMS", cells.rms, juce::Justification::centred);
    g.drawText ("HITS", cells.hits, juce::Justification::centred);
    g.drawText ("PATTERN", cells.pattern, juce::Justification::centredLeft);

    g.setColour (juce::Colour (lineColour));
    g.fillRect (header.withTop (header.getBottom() - 1));
}

void AnalysisTab::paintBand (juce::Graphics& g, const BandInfo& band, const Columns& cells) const
{
    g.setColour (band.colour.withAlpha (band.included ? 1.0f : 0.4f));
    g.setFont (11.0f);
    g.drawText (band.name, cells.name, juce::Justification::centredLeft);

    const auto meter = cells.activity.reduced (4, 8).toFloat();
    g.setColour (juce::Colour (0xff303050));
    g.fillRoundedRectangle (meter, 3.0f);

    if (band.hasSignal)
    {
        g.setColour (band.colour.withAlpha (band.included ? 0.8f : 0.3f));
        g.fillRoundedRectangle (meter.withWidth (meter.getWidth() * std::min (10.0f * band.rms, 1.0f)), 3.0f);
    }

    g.setColour (juce::Colour (band.included ? 0xffe0e0e0 : Palette::dimText));
    g.setFont (10.0f);
    g.drawText (juce::String (band.rms, 3), cells.rms, juce::Justification::centred);
    g.drawText (juce::String (band.hitCount), cells.hits, juce::Justification::centred);

    paintPattern (g, band, cells.pattern);
}

void AnalysisTab::paintPattern (juce::Graphics& g, const BandInfo& band, juce::Rectangle<int> cell) const
{
    const auto area = cell.reduced (5, 6).toFloat();

    // Whole pixels, unless there are more steps than pixels.
    const auto exactWidth = area.getWidth() / (float) std::max (owner.numSteps, 1);
    const auto stepWidth = exactWidth >= 1.0f ? std::floor (exactWidth) : exactWidth;
    const auto stepAt = [&] (int step, float width) { return area.withX (area.getX() + (float) step * stepWidth).withWidth (width); };

    g.setColour (juce::Colour (0xff404060));

    for (int step = 4; step < owner.numSteps; step += 4)
        g.fillRect (stepAt (step, 1.0f));

    g.setColour (band.colour.withAlpha (band.included ? 0.7f : 0.25f));

    for (size_t step = 0; step < band.pattern.size(); ++step)
        if (band.pattern[step])
            g.fillRoundedRectangle (stepAt ((int) step, std::max (stepWidth - 1.0f, 1.0f)), 2.0f);
}

} // namespace kv5

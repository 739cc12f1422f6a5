#include "pages/settings/LearningModelPanel.h"
#include "pages/settings/SettingsLook.h"

namespace kv5
{

namespace
{
using namespace SettingsLook;
using Area = juce::Rectangle<int>;

constexpr int subTabBarHeight = 36;
constexpr int cleanUpStripHeight = 40;
constexpr int customTableTop = 85, customHeaderHeight = 22, customRowHeight = 25;

const juce::Colour trackColour { 0xff2a2a3e }, activeColour { 0xff44ff44 };
const TextStyle sectionStyle { 13.0f, juce::Font::bold, textColour };
const TextStyle noteStyle { 12.0f, juce::Font::plain, dimTextColour };

/** Takes a gap and then a strip off the top of the area, and returns the strip. */
Area nextStrip (Area& area, int gap, int height)
{
    area.removeFromTop (gap);
    return area.removeFromTop (height);
}

void layOutCleanUp (juce::Button& button, Area content, int top, int width)
{
    button.setBounds (nextStrip (content, top, cleanUpStripHeight).withSizeKeepingCentre (width, 35));
}

void paintIntroduction (juce::Graphics& g, Area& area, const juce::String& heading, const juce::String& text, int textHeight)
{
    headingStyle.draw (g, heading, area.removeFromTop (30));
    noteStyle.use (g);
    g.drawFittedText (text, nextStrip (area, 10, textHeight), juce::Justification::centredLeft, 3);
}

void paintDot (juce::Graphics& g, juce::Point<int> corner, juce::Colour colour)
{
    g.setColour (colour);
    g.fillEllipse ((float) corner.x, (float) corner.y, 12.0f, 12.0f);
}

//==============================================================================
void paintBar (juce::Graphics& g, const CategoryStats& stats, Area row, int labelWidth)
{
    const auto name = stats.name.length() > 10 ? stats.name.substring (0, 9) + "..." : stats.name;
    const TextStyle nameStyle { row.getHeight() >= 19 ? 12.0f : 10.0f, juce::Font::bold, stats.colour };
    nameStyle.draw (g, name, row.removeFromLeft (labelWidth), juce::Justification::centredRight);
    row.removeFromLeft (10);

    const auto bar = row.removeFromLeft (std::min (row.getWidth(), 480) - 80).toFloat();
    g.setColour (trackColour);
    g.fillRoundedRectangle (bar, 3.0f);

    if (stats.ratio > 0.0f)
    {
        g.setColour (stats.colour);
        g.fillRoundedRectangle (bar.withWidth (bar.getWidth() * stats.ratio), 3.0f);
    }

    noteStyle.draw (g, juce::String (stats.count), row.withTrimmedLeft (10));
}

void paintBars (juce::Graphics& g, const std::vector<CategoryStats>& rows, Area area)
{
    constexpr int roomyPitch = 28, smallestPitch = 16;
    const auto numRows = (int) rows.size();
    const auto isCompact = roomyPitch * numRows > area.getHeight();
    const auto gap = isCompact ? 2 : 6;
    const auto rowHeight = (isCompact ? std::max (area.getHeight() / numRows, smallestPitch) : roomyPitch) - gap;

    for (auto row = rows.begin(); row != rows.end() && area.getHeight() >= rowHeight; ++row)
        paintBar (g, *row, area.removeFromTop (rowHeight + gap).withHeight (rowHeight), isCompact ? 70 : 80);
}

//==============================================================================
void paintLegend (juce::Graphics& g, Area row)
{
    constexpr std::pair<const char*, ml::HitTags> items[] = { { "Kick", ml::HitTag::K }, { "Snare", ml::HitTag::S }, { "HiHat", ml::HitTag::H },
                                                              { "Tom", ml::HitTag::T }, { "Perc", ml::HitTag::P }, { "Crash", ml::HitTag::C } };

    for (const auto& [name, tag] : items)
    {
        const auto corner = row.removeFromLeft (71).getPosition();
        paintDot (g, corner.translated (0, 4), labelColour (tag));
        hintStyle.draw (g, name, { corner.x + 16, corner.y, 50, 20 });
    }
}

void paintAxes (juce::Graphics& g, Area plot)
{
    g.setColour (backgroundColour);
    g.fillRect (plot);
    g.setColour (trackColour);

    for (int line = 1; line < 4; ++line)
    {
        g.fillRect (plot.withX (plot.getX() + plot.getWidth() * line / 4).withWidth (1));
        g.fillRect (plot.withY (plot.getY() + plot.getHeight() * line / 4).withHeight (1));
    }

    g.setColour (dimTextColour);
    g.drawRect (plot);

    hintStyle.draw (g, "LOW", { plot.getX() - 40, plot.getCentreY() - 8, 35, 16 }, juce::Justification::centredRight);
    hintStyle.draw (g, "HIGH", { plot.getRight() + 5, plot.getCentreY() - 8, 35, 16 });
    hintStyle.draw (g, "LOOSE", { plot.getCentreX() - 25, plot.getY() - 18, 50, 16 }, juce::Justification::centred);
    hintStyle.draw (g, "TIGHT", { plot.getCentreX() - 25, plot.getBottom() + 5, 50, 16 }, juce::Justification::centred);
}

//==============================================================================
struct CustomColumns
{
    explicit CustomColumns (Area row) : letter (row.removeFromLeft (60)), name (row.removeFromLeft (140)), range (row.removeFromLeft (140)), status (row) {}

    Area letter, name, range, status;
};

void paintCustomHeader (juce::Graphics& g, const CustomColumns& columns)
{
    const TextStyle style { 11.0f, juce::Font::bold, accentColour.withAlpha (0.5f) };
    style.draw (g, "Letter", columns.letter);
    style.draw (g, "Name", columns.name);
    style.draw (g, "Frequency Range", columns.range);
    style.draw (g, "Status", columns.status);
}

void paintCustomRow (juce::Graphics& g, const CustomCategory& category, CustomColumns columns)
{
    g.setColour (category.color);
    g.fillRoundedRectangle (columns.letter.removeFromLeft (20).reduced (2).toFloat(), 3.0f);
    TextStyle { 12.0f, juce::Font::bold, category.color }.draw (g, category.letter, columns.letter);

    noteStyle.in (textColour).draw (g, category.name, columns.name);
    noteStyle.draw (g, juce::String (category.minFrequency) + " - " + juce::String (category.maxFrequency) + " Hz", columns.range);
    noteStyle.in (category.enabled ? activeColour : juce::Colour (0xff888888)).draw (g, category.enabled ? "Active" : "Disabled", columns.status);
}
} // namespace

//==============================================================================
Area LearningModelPanel::getFrame() const
{
    return getLocalBounds().withTrimmedTop (subTabBarHeight).reduced (10);
}

Area LearningModelPanel::getContentArea() const
{
    return getFrame().reduced (15);
}

void LearningModelPanel::resized()
{
    std::vector<juce::Button*> tabs;

    for (auto& button : subTabButtons)
        tabs.push_back (&button);

    layOutTabs (tabs, getLocalBounds().withHeight (subTabBarHeight));

    const auto content = getContentArea();
    layOutConfigTab (content);
    layOutDataTab (content);
    layOutCleanUp (clearManualButton, content, 120, 320);

    // Below the table, however long that is; the rows that don't fit give way to the button.
    const auto tableHeight = customRowHeight * (int) customCategories.size() + customHeaderHeight;
    layOutCleanUp (clearCustomButton, content, std::min (customTableTop + tableHeight + 10, content.getHeight() - cleanUpStripHeight), 320);
}

void LearningModelPanel::layOutConfigTab (Area content)
{
    const auto layOutChoice = [&content] (int gap, juce::Label& label, juce::ComboBox& box, int boxWidth, juce::Label& hint)
    {
        auto row = nextStrip (content, gap, 30);
        label.setBounds (row.removeFromLeft (200));
        box.setBounds (row.removeFromLeft (boxWidth));
        hint.setBounds (nextStrip (content, 5, 20));
    };

    layOutChoice (40, thresholdLabel, thresholdBox, 120, thresholdHint);
    layOutChoice (30, retrainLabel, retrainBox, 150, retrainHint);
    retrainButton.setBounds (nextStrip (content, 40, 35).withWidth (200));
}

void LearningModelPanel::layOutDataTab (Area content)
{
    const auto row = nextStrip (content, 100, 40);
    exportButton.setBounds (row.withWidth (180));
    importButton.setBounds (exportButton.getBounds().translated (200, 0));
    layOutCleanUp (clearButton, content, 80, 300);
}

//==============================================================================
void LearningModelPanel::paint (juce::Graphics& g)
{
    g.setColour (boxColour);
    g.fillRect (getLocalBounds().withHeight (subTabBarHeight));
    paintSection (g, getFrame(), 0.3f);

    using Panel = LearningModelPanel;
    constexpr std::array painters { &Panel::paintStatusTab, &Panel::paintVisualTab, &Panel::paintConfigTab,
                                    &Panel::paintDataTab, &Panel::paintManualTab, &Panel::paintCustomTab };

    if (juce::isPositiveAndBelow (currentSubTab, painters.size()))
        (this->*painters[(size_t) currentSubTab]) (g, getContentArea());
}

void LearningModelPanel::paintStatusTab (juce::Graphics& g, Area content) const
{
    headingStyle.draw (g, "ML MODEL STATUS", content.removeFromTop (35));

    const auto statusRow = nextStrip (content, 10, 30);
    paintDot (g, statusRow.getPosition().translated (0, 8), modelReady ? activeColour : juce::Colour (0xffffaa00));
    valueStyle.draw (g, statusText, statusRow.withTrimmedLeft (20));

    noteStyle.draw (g, "Total Training Samples: " + juce::String (totalSamples), content.removeFromTop (25));
    captionStyle.draw (g, "LABELED SAMPLES BY CATEGORY", nextStrip (content, 25, 30));
    paintBars (g, categoryStats, content.withTrimmedTop (10));
}

void LearningModelPanel::paintVisualTab (juce::Graphics& g, Area content) const
{
    headingStyle.draw (g, "FEATURE SPACE (2D Projection)", content.removeFromTop (35));
    paintLegend (g, nextStrip (content, 10, 25));

    const auto plot = content.withTrimmedTop (15).reduced (45, 10);
    paintAxes (g, plot);

    for (const auto& point : featurePoints)
    {
        const auto circle = juce::Rectangle<float> (10.0f, 10.0f).withCentre (plot.getRelativePoint (point.x, point.y).toFloat());
        g.setColour (point.colour);
        g.fillEllipse (circle);
        g.setColour (point.colour.darker (0.3f));
        g.drawEllipse (circle, 1.0f);
    }

    if (featurePoints.empty())
        valueStyle.in (dimTextColour).draw (g, "No labeled samples yet", plot, juce::Justification::centred);
}

void LearningModelPanel::paintConfigTab (juce::Graphics& g, Area content) const
{
    headingStyle.draw (g, "MODEL CONFIGURATION", content.removeFromTop (35));
}

void LearningModelPanel::paintDataTab (juce::Graphics& g, Area content) const
{
    headingStyle.draw (g, "DATA MANAGEMENT", content.removeFromTop (35));
    sectionStyle.draw (g, "Export / Import", nextStrip (content, 5, 25));
    hintStyle.draw (g, "Save or load the hits you labeled in the learn dialog, to share across machines.", nextStrip (content, 5, 20));
    hintStyle.draw (g, "The file holds neither your corrections from the browser nor the trained model.", nextStrip (content, 55, 20));
    sectionStyle.in (juce::Colour (0xffff6666)).draw (g, "Danger Zone", nextStrip (content, 5, 25));
    hintStyle.in (juce::Colour (0xffff8888)).draw (g, "This action cannot be undone.", nextStrip (content, 5, 20));
}

void LearningModelPanel::paintManualTab (juce::Graphics& g, Area content) const
{
    paintIntroduction (g, content, "Manual Classifications",
                       "Per-file category overrides you've set via right-click > Classify as...\nThese are stored in Korvane5.settings and override ML predictions.", 40);
    valueStyle.draw (g, "Files with manual classification: " + juce::String (manualCount), nextStrip (content, 15, 25));
}

void LearningModelPanel::paintCustomTab (juce::Graphics& g, Area content) const
{
    auto table = content.withTrimmedTop (customTableTop).withBottom (clearCustomButton.getY());
    paintIntroduction (g, content, "Custom Categories",
                       "Custom drum categories you've created with their own letters, colors, and frequency ranges.\nStored in custom_categories.json.", 35);

    if (customCategories.empty())
        return TextStyle { 13.0f, juce::Font::italic, dimTextColour }.draw (g, "No custom categories defined.", table.removeFromTop (customRowHeight));

    paintCustomHeader (g, CustomColumns (table.removeFromTop (customHeaderHeight)));

    for (auto category = customCategories.begin(); category != customCategories.end() && table.getHeight() >= customRowHeight; ++category)
        paintCustomRow (g, *category, CustomColumns (table.removeFromTop (customRowHeight)));
}

} // namespace kv5

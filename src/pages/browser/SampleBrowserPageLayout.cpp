#include "pages/browser/SampleBrowserPage.h"
#include "sequencer/StepSequencerComponent.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "pages/browser/BrowserColours.h"
#include "pages/browser/BrowserLayout.h"

namespace kv5
{

namespace
{
/** A control of a row, and the space left free after it. */
struct RowItem
{
    juce::Component& control;
    int width, gap;
};

void place (juce::Component* component, std::optional<juce::Rectangle<int>> area)
{
    if (component == nullptr)
        return;

    component->setVisible (area.has_value());

    if (area)
        component->setBounds (*area);
}

void addRoundedAtTop (juce::Path& path, juce::Rectangle<float> area, float corner)
{
    path.addRoundedRectangle (area.getX(), area.getY(), area.getWidth(), area.getHeight(), corner, corner, true, true, false, false);
}

void paintLibraryFrame (juce::Graphics& g, juce::Rectangle<float> frame, juce::Rectangle<float> header)
{
    constexpr float corner = 8.0f;
    const juce::Colour lineColour (0xff3a3a45);

    g.setColour (juce::Colours::black);
    g.fillRoundedRectangle (frame, corner);
    g.setColour (lineColour);
    g.drawRoundedRectangle (frame.reduced (0.5f), corner, 1.0f);

    juce::Path headerShape;
    addRoundedAtTop (headerShape, header, corner);
    g.setColour (juce::Colour (0xff2a2a35));
    g.fillPath (headerShape);
    g.setColour (lineColour);
    g.drawHorizontalLine ((int) header.getBottom(), header.getX() + 8.0f, std::max (header.getX() + 8.0f, header.getRight() - 8.0f));
}

void paintLibraryHeading (juce::Graphics& g, juce::Rectangle<float> header, size_t numFolders)
{
    const auto left = header.getX() + 12.0f, middle = header.getCentreY();
    juce::Path icon;
    icon.addRoundedRectangle (left, middle - 3.75f, 15.0f, 11.25f, 2.0f);
    addRoundedAtTop (icon, { left, middle - 7.5f, 6.0f, 5.75f }, 2.0f);

    g.setColour (juce::Colour (BrowserColours::gold));
    g.fillPath (icon);
    g.setFont (juce::Font (13.0f, juce::Font::bold));
    g.drawText ("FOLDERS", header.withTrimmedLeft (34.0f).withTrimmedRight (4.0f), juce::Justification::centredLeft);

    if (numFolders > 0)
    {
        g.setColour (juce::Colour (0xff888899));
        g.setFont (juce::Font (11.0f));
        g.drawText (juce::String (numFolders), header.withTrimmedRight (14.0f), juce::Justification::centredRight);
    }
}
} // namespace

//==============================================================================
void SampleBrowserPage::paint (juce::Graphics& g)
{
    auto background = juce::ColourGradient::vertical (juce::Colour (0xff3a3a3a), juce::Colour (0xff0a0a0a), getLocalBounds());
    background.addColour (0.5, juce::Colour (0xff1c1c1c));
    g.setGradientFill (background);
    g.fillAll();

    const auto layout = getLayout();

    if (! layout.folderTree)
        return;

    const auto frame = layout.libraryFrame.toFloat();
    const auto header = frame.withHeight (std::min (frame.getHeight(), 34.0f));
    paintLibraryFrame (g, frame, header);
    paintLibraryHeading (g, header, libraryFolders_.size());

    if (libraryFolders_.empty())
    {
        g.setColour (juce::Colour (0xff666677));
        g.setFont (juce::Font (11.0f, juce::Font::italic));
        g.drawText ("Right-click to add folders", layout.folderTree->reduced (8), juce::Justification::centredTop);
    }
}

//==============================================================================
BrowserLayout SampleBrowserPage::getLayout() const
{
    using Panel = BrowserLayout::LibraryPanel;
    const auto panel = ! libraryMode_ ? Panel::none : (folderTreeCollapsed_ ? Panel::folded : Panel::open);

    return { getLocalBounds(), panel, sequencerHeight_, sequencerMaximised_ };
}

void SampleBrowserPage::resized()
{
    const auto layout = getLayout();

    if (layout.sequencer && ! sequencerMaximised_)
        sequencerHeight_ = std::min (sequencerHeight_, BrowserLayout::maxSequencerHeight);

    if (midiLearnOverlay_.isVisible())
        midiLearnOverlay_.setBounds (layout.midiLearnOverlay);

    layOutTopRow (layout.topRow);
    homeButton_.setBounds (layout.homeButton);
    layOutBottomRow (layout.bottomBar);
    place (eqDivider_.get(), layout.chart);
    place (stepSequencer_.get(), layout.sequencer);
    layOutLibraryPanel (layout);
    layOutGrid (layout);
}

void SampleBrowserPage::layOutTopRow (juce::Rectangle<int> row)
{
    // The window lays its own buttons over the middle of the row and over its right end.
    const auto windowButtonsLeft = row.getCentreX() - 62;
    row.removeFromRight (20);

    row.removeFromLeft (8);
    libraryButton_.setBounds (row.removeFromLeft (120));
    row.removeFromLeft (8);

    for (const auto& item : { RowItem { nextPageButton_, 28, 6 }, { prevPageButton_, 28, 0 }, { selectionLabel_, 140, 0 } })
    {
        item.control.setBounds (row.removeFromRight (item.width));
        row.removeFromRight (item.gap);
    }

    for (const auto& item : { RowItem { samplerModes_, SamplerModeButtons::width, 4 }, { previewLoopToggle_, 55, 4 }, { dawSyncToggle_, 50, 4 } })
    {
        item.control.setBounds (row.removeFromLeft (item.width));
        row.removeFromLeft (item.gap);
    }

    constexpr int labelWidth = 100;
    batchLabel_.setBounds (row.getX() + labelWidth <= windowButtonsLeft ? row.removeFromLeft (labelWidth) : row.removeFromRight (labelWidth));
}

void SampleBrowserPage::layOutBottomRow (juce::Rectangle<int> bar)
{
    constexpr int height = 26;
    const RowItem items[] = { { selectAllButton_, 120, 8 }, { clearAllButton_, 120, 8 }, { exportSelectedButton_, 140, 8 },
                              { exportToLibraryButton_, 140, 8 }, { selectBySongButton_, 130, 8 }, { showSelectedButton_, 140, 0 } };
    auto width = 0;

    for (const auto& item : items)
        width += item.control.isVisible() ? item.width + item.gap : 0;

    const auto leftmost = homeButton_.getRight() + 8;
    const auto room = std::min (width, bar.getRight() - leftmost);
    auto x = std::max (leftmost, bar.getCentreX() - width / 2);

    for (const auto& item : items)
    {
        if (item.control.isVisible())
        {
            item.control.setBounds (x, bar.getCentreY() - height / 2, item.width * room / width, height);
            x += (item.width + item.gap) * room / width;
        }
    }
}

void SampleBrowserPage::layOutLibraryPanel (const BrowserLayout& layout)
{
    (libraryMode_ ? BrowserColours::libraryButtonLit : BrowserColours::libraryButton).applyTo (libraryButton_);
    place (&folderTreeToggleButton_, layout.foldButton);
    place (&addFolderButton_, layout.addFolderButton);
    place (&folderTreeView_, layout.folderTree);
}

void SampleBrowserPage::layOutGrid (const BrowserLayout& layout)
{
    gridViewport_.setVisible (! sequencerMaximised_);
    gridViewport_.setBounds (layout.grid);
    silenceLabel_.setBounds (sequencerMaximised_ ? juce::Rectangle<int>() : layout.grid);
    grid_.layOut (layout);

    if (const auto position = pages_.findOnPage (variations_.getSampleIndex()))
        variations_.layOut (layout, *position);
}

} // namespace kv5

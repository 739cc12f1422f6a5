#include "pages/browser/BrowserLayout.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "support/BrowserFixture.h"
#include "support/HostedProcessor.h"

namespace kv5
{

struct SampleBrowserShellTests : juce::UnitTest
{
    SampleBrowserShellTests() : UnitTest ("SampleBrowserShell", "pages") {}

    using Area = juce::Rectangle<int>;

    void expectArea (std::optional<Area> area, Area expected)
    {
        expectEquals (area ? area->toString() : "hidden", expected.toString());
    }

    void expectShownAt (const juce::Component& component, Area expected)
    {
        expectArea (component.isVisible() ? std::optional (component.getBounds()) : std::nullopt, expected);
    }

    void runTest() override
    {
        testLayout();
        testSmallPages();
        testInput();
        testEngines();
        testViewState();
    }

    void testLayout()
    {
        BrowserFixture f;
        auto& page = *f.page;

        beginTest ("places its controls, the grid and the chart");
        {
            f.show (f.addSamples (8));
            page.setSequencerHeight (900);

            expectEquals (page.sequencerHeight_, 120);
            expectShownAt (page.gridViewport_, { 12, 48, 1176, 466 });
            expectShownAt (*page.grid_.getTiles()[7], { 471, 118, 231, 112 });
            expectShownAt (*page.eqDivider_, { 16, 638, 1168, 112 });
            expectShownAt (page.batchLabel_, { 417, 12, 100, 28 });
            expectShownAt (page.selectionLabel_, { 966, 12, 140, 28 });
            expectShownAt (page.homeButton_, { 10, 766, 100, 28 });
            expectShownAt (page.selectAllButton_, { 254, 758, 120, 26 });
            expectShownAt (page.showSelectedButton_, { 806, 758, 140, 26 });
        }

        beginTest ("a second song makes room for its button");
        {
            page.getSongIndex ("a");
            page.getSongIndex ("b");
            expectShownAt (page.selectBySongButton_, { 185 + 552, 758, 130, 26 });
            expectShownAt (page.showSelectedButton_, { 185 + 690, 758, 140, 26 });

            page.setSize (800, 800);
            expect (page.selectAllButton_.getX() > page.homeButton_.getRight() && page.showSelectedButton_.getRight() <= 800);
            page.setSize (1200, 800);
        }

        beginTest ("the library's panel takes the left of the grid, and folds away");
        {
            page.libraryMode_ = true;
            page.resized();
            expectShownAt (page.gridViewport_, { 260, 48, 928, 466 });
            expectShownAt (*page.grid_.getTiles()[0], { 3, 3, 182, 112 });
            expectShownAt (page.folderTreeView_, { 16, 112, 216, 396 });
            expectShownAt (page.folderTreeToggleButton_, { 232, 251, 20, 60 });

            f.click (page.folderTreeToggleButton_);
            expectShownAt (page.gridViewport_, { 36, 48, 1152, 466 });
            expect (! page.folderTreeView_.isVisible() && page.folderTreeToggleButton_.getButtonText()[0] == 0xbb);
        }

        beginTest ("the maximised sequencer hides grid, chart and a refreshed tree, and closes the variations");
        {
            f.click (page.folderTreeToggleButton_);
            page.setupFolderTreeView();
            page.expandAndGenerateFor (0);
            page.setSequencerMaximised (true);
            expect (! page.folderTreeView_.isParentOf (page.getComponentAt (page.folderTreeView_.getBounds().getCentre())));
            expect (! page.gridViewport_.isVisible() && ! page.eqDivider_->isVisible() && ! page.isVariationGridOpen());
        }
    }

    void testSmallPages()
    {
        const auto layoutOf = [] (int width, int height, int sequencerHeight = 500, bool maximised = false)
        {
            return BrowserLayout ({ width, height }, BrowserLayout::LibraryPanel::none, sequencerHeight, maximised);
        };

        beginTest ("keeps places for the sequencer and the variations");
        expectArea (layoutOf (1200, 800).sequencer, { 16, 518, 1168, 112 });
        expectArea (layoutOf (1200, 800, 80).sequencer, { 16, 558, 1168, 72 });
        expectArea (layoutOf (1200, 800, 500, true).sequencer, { 12, 48, 1176, 706 });

        for (const auto& [position, row] : { std::pair { 4, 1 }, { 7, 2 }, { 12, 0 }, { 19, 1 } })
            expect (layoutOf (1200, 800).getVariationGridOrigin (position) == juce::Point (12, 48 + row * 115 - 15));

        beginTest ("a low page gives up the sequencer and then the chart; tiles keep their least size");
        constexpr int aroundContent = 94;

        for (const auto& [contentHeight, hasChart, hasSequencer] : { std::tuple { 450, true, true }, { 449, true, false }, { 300, true, false }, { 299, false, false } })
        {
            const auto layout = layoutOf (1200, contentHeight + aroundContent);
            expect (layout.chart.has_value() == hasChart && layout.sequencer.has_value() == hasSequencer);
        }

        expectArea (layoutOf (20, 20).getTileBounds (6), { 56, 56, 50, 50 });
        expectEquals (layoutOf (224, 800).getGridContentWidth(), 268);
    }

    void testInput()
    {
        BrowserFixture f;
        auto& page = *f.page;

        beginTest ("the up arrow closes open variations, even as a shortcut; other shortcuts are left to the window");
        {
            f.show (f.addSamples (2));
            const juce::KeyPress commandUp (juce::KeyPress::upKey, juce::ModifierKeys::commandModifier, 0);
            page.expandAndGenerateFor (0);

            expect (page.keyPressed (commandUp) && ! page.findTileForIndex (1)->dimmed_);
            expect (! page.keyPressed (commandUp));
            expect (! page.keyPressed ({ 'q', juce::ModifierKeys::commandModifier, 'q' }));
        }

        beginTest ("there is nothing to export without a selection");
        {
            f.click (page.exportSelectedButton_);
            f.click (page.exportToLibraryButton_);
            expect (page.messages.size() == 2 && page.answerChooser == nullptr);
            expectEquals (page.messages.back().text, juce::String ("Please select samples to export to library first."));
        }

        beginTest ("only a right click on the empty part of the library's tree offers to add a folder");
        {
            constexpr int right = juce::ModifierKeys::rightButtonModifier;
            page.mouseDown (mouseEventAt (page, { 100, 300 }, right));
            page.enterLibraryMode();
            page.mouseDown (mouseEventAt (page, { 600, 300 }, right));
            page.mouseDown (mouseEventAt (page, { 100, 300 }));
            expect (page.getMenuTexts().isEmpty());

            page.mouseDown (mouseEventAt (page.folderTreeView_, { 5, 5 }, right));
            expect (page.getMenuTexts() == juce::StringArray ("Add Folder..."));
        }
    }

    void testEngines()
    {
        beginTest ("a tile has the colour of its engine: the default, or the one chosen for it in this listing");
        BrowserFixture f;
        const auto files = f.addSamples (3);
        const auto colourOf = [&] (size_t sample) { return f.tileOf (files[sample])->accentColour_.toString(); };

        withAppSettings ([] (juce::PropertiesFile& settings) { settings.setValue ("variationDefaultEngine", "power_synth"); });
        f.reopen();
        f.show ({ files[0], files[1] });
        expectEquals (colourOf (0), juce::String ("ffff4500"));

        f.bus.publish ("kv5.variation.engine.changed.ui", makePayload ({ { "sampleIndex", 1 }, { "engine", "creative" } }));
        expect (colourOf (1) == "ffff69b4" && f.tileOf (files[1])->creativeDot_.active);

        f.bus.publish ("kv5.variation.settings.changed", makePayload ({ { "defaultEngine", "no such engine" } }));
        expectEquals (colourOf (0) + " " + colourOf (1), juce::String ("ff00ff88 ffff69b4"));

        f.page->rebuildGrid();
        expect (f.tileOf (files[1])->creativeDot_.active);

        f.show ({ files[0], files[2] });
        expectEquals (colourOf (2), juce::String ("ff00ff88"));
    }

    void testViewState()
    {
        beginTest ("a saved view finds its selection again by path");
        HostedProcessor host;
        AppState state (host);
        const juce::ScopedValueSetter<AppState*> stateInUse (ServiceLocator::appState_, &state);
        BrowserFixture f;
        const auto files = f.addSamples (25);
        f.show (files);
        f.click (f.page->nextPageButton_);
        f.page->pages_.selectedIndices_ = { 0, 3, 24 };

        juce::MemoryBlock saved;
        state.serialize (saved);
        state.serialize (saved);
        expectEquals (state.getOrCreateChild ("sampleBrowser").getNumChildren(), 1);

        f.reopen();
        state.deserialize (saved.getData(), (int) saved.getSize());
        f.show ({ files.begin() + 1, files.end() });
        expect (deliverPostedMessages());
        expect (f.page->pages_.currentPage_ == 1 && f.page->pages_.selectedIndices_ == std::set { 2, 23 } && f.tileOf (files[24])->selected_);
    }
};

static SampleBrowserShellTests sampleBrowserShellTests;

} // namespace kv5

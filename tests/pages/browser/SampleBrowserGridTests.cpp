#include "pages/browser/tiles/ColourBalance.h"
#include "pages/browser/files/SampleListing.h"
#include "support/BrowserFixture.h"

namespace kv5
{

namespace
{
std::set<int> numbersFrom (int first, int last, std::set<int> others = {})
{
    for (int number = first; number <= last; ++number)
        others.insert (number);

    return others;
}

std::set<int> tickedSamples (const OpenBrowserPage& page)
{
    std::set<int> ticked;

    for (const auto* tile : page.grid_.getTiles())
        if (tile->selected_ && tile->selectToggle_.getToggleState())
            ticked.insert (tile->index_);

    return ticked;
}

std::set<int> samplesAt (const OpenBrowserPage& page, int firstPosition, int lastPosition)
{
    return { page.pages_.getVisibleIndices().begin() + firstPosition, page.pages_.getVisibleIndices().begin() + lastPosition + 1 };
}
} // namespace

struct SampleBrowserGridTests : juce::UnitTest
{
    SampleBrowserGridTests() : UnitTest ("SampleBrowserGrid", "pages") {}

    void runTest() override
    {
        testColourBalance();
        testPages();
        testTiles();
        testSelection();
        testSongs();
    }

    void testColourBalance()
    {
        beginTest ("each page takes five of each colour in the order of the files, fills up with what there is, and is shuffled");
        const juce::Colour pink (0xffff0066), cyan (0xff00ffff), yellow (0xffffff00), green (0xff00ff66);

        const struct
        {
            std::vector<std::pair<juce::Colour, int>> runs;
            std::set<int> firstPage;
        } cases[] = {
            { { { pink, 30 }, { cyan, 10 } }, numbersFrom (0, 14, numbersFrom (30, 34)) },
            { { { green, 10 }, { yellow, 10 }, { cyan, 10 }, { pink, 11 } }, numbersFrom (0, 4, numbersFrom (10, 14, numbersFrom (20, 24, numbersFrom (30, 34)))) },
            { { { green, 30 }, { yellow, 2 } }, numbersFrom (0, 17, { 30, 31 }) },
            { { { {}, 10 }, { juce::Colours::white, 10 }, { cyan.withAlpha (0.9f), 10 } }, numbersFrom (0, 19) },
        };

        for (const auto& c : cases)
        {
            ColourBalance balance;
            auto numSamples = 0;

            for (const auto& [colour, count] : c.runs)
                for (int i = 0; i < count; ++i)
                    balance.add (numSamples++, colour);

            const auto dealt = balance.deal (20, 1);
            expect (dealt.size() == numSamples && std::set<int> (dealt.begin(), dealt.end()) == numbersFrom (0, numSamples - 1));
            expect (std::set<int> (dealt.begin(), dealt.begin() + 20) == c.firstPage);
            expect (dealt != balance.deal (20, 1000));
        }
    }

    void testPages()
    {
        BrowserFixture f;
        const auto files = f.addSamples (41);
        auto& page = *f.page;

        beginTest ("turning a page keeps the order and empties the selection, but not at either end");
        {
            f.show (files);
            const auto firstPage = page.getVisibleSampleFiles();
            page.selectAllOnPage();
            f.click (page.prevPageButton_);
            expect (page.pages_.selectedIndices_.size() == 20 && ! page.prevPageButton_.isEnabled());

            for (int turn = 0; turn < 3; ++turn)
                f.click (page.nextPageButton_);

            expectEquals (page.batchLabel_.getText(), juce::String ("Batch 3 of 3"));
            expectEquals (f.namesOnPage(), juce::String ("sample_040.wav"));
            expect (page.pages_.selectedIndices_.empty() && ! page.nextPageButton_.isEnabled());

            f.click (page.prevPageButton_);
            f.click (page.prevPageButton_);
            expect (page.getVisibleSampleFiles() == firstPage && page.grid_.getNumChildComponents() == 20);
        }

        beginTest ("while only the selected are shown, they stay selected over a page turn");
        {
            page.selectAllSamples();
            f.click (page.showSelectedButton_);
            f.click (page.nextPageButton_);
            expect (page.pages_.selectedIndices_.size() == files.size() && page.grid_.getTiles().getFirst()->selected_);
        }

        beginTest ("the page's samples go on the pads by position, around a locked note");
        {
            f.midi.lockSampleToNote (50, files[40]);
            page.rebuildGrid();

            for (int position = 0; position < 20; ++position)
                expectEquals (f.midi.noteForSample (page.grid_.getTiles()[position]->file_), position == 2 ? -1 : 48 + position);

            expect (pumpMessagesUntil ([&] { return page.previewCache_->isCached (page.grid_.getTiles()[2]->file_); }));
        }

        beginTest ("a sample is shown only when it passes every filter");
        {
            page.pages_.currentPage_ = 2;
            page.pages_.hasFrequencyFilter_ = page.pages_.showSelectedOnly_ = true;
            page.pages_.frequencyFilterIndices_ = { 0, 1, 2, 3, 40 };
            page.pages_.selectedIndices_ = { 1, 2, 3, 4, 40 };
            page.pages_.silentIndices_ = { 1 };
            page.pages_.excludedColours_ = { 2 };
            page.refreshGrid();

            expectEquals (f.namesOnPage(), juce::String ("sample_003.wav sample_040.wav"));
            expectEquals (page.batchLabel_.getText(), juce::String ("Batch 1 of 1"));
        }
    }

    void testTiles()
    {
        beginTest ("a new tile shows all that the page knows of its sample");
        BrowserFixture f;
        const auto files = f.addSamples (3);
        auto& page = *f.page;
        f.show (files);

        page.markings_.rememberLearned (files[0].getFullPathName(), LearnedCategory { DrumCategory::Tom, 0.8f, true });
        page.markings_.setManualCategory (files[1].getFullPathName(), DrumCategory::Custom, juce::Colours::red);
        page.playback_ = { true, 0, 0.25f, true, 1, 0.75f, 0.5f };
        page.expandAndGenerateFor (2);
        page.rebuildGrid();

        const auto &playing = *f.tileOf (files[0]), &fading = *f.tileOf (files[1]), &expanded = *f.tileOf (files[2]);
        expect (playing.mlCategory_ == DrumCategory::Tom && playing.wasMLConfident_ && ! playing.isManual_);
        expect (fading.isManual_ && fading.manualCategory_ == DrumCategory::Custom);
        expect (playing.isPlaying_ && playing.playbackProgress_ == 0.25f && ! playing.isFading_);
        expect (fading.isFading_ && fading.playbackProgress_ == 0.75f && fading.fadeAlpha_ == 0.5f);
        expect (playing.dimmed_ && ! playing.recycleButton_.isVisible() && ! expanded.dimmed_ && expanded.recycleButton_.isVisible());
    }

    void testSelection()
    {
        BrowserFixture f;
        auto& page = *f.page;
        const auto files = f.addSamples (30);
        const auto clickAt = [&] (int position, bool shift) { page.grid_.getTiles()[position]->onClick_ (page.grid_.getTiles()[position]->index_, shift); };

        beginTest ("shift-clicks extend from the last plain click by position, and never beyond the page");
        {
            f.show (files);
            clickAt (5, true);
            expect (page.pages_.selectedIndices_.empty());

            clickAt (9, true);
            expect (page.pages_.selectedIndices_ == samplesAt (page, 5, 9));

            clickAt (2, true);
            expect (page.pages_.selectedIndices_ == samplesAt (page, 2, 9) && tickedSamples (page) == page.pages_.selectedIndices_);
            expectEquals (page.selectionLabel_.getText(), juce::String ("8 selected"));

            f.click (page.nextPageButton_);
            clickAt (3, true);
            expect (page.pages_.selectedIndices_ == samplesAt (page, 23, 23));
        }

        beginTest ("all means all that pass the filters, on every page");
        {
            page.pages_.silentIndices_ = { 0 };
            page.refreshGrid();
            f.click (page.selectAllButton_);
            expect (page.pages_.selectedIndices_ == numbersFrom (1, 29) && tickedSamples (page) == numbersFrom (21, 29));

            page.deselectAllOnPage();
            expect (page.pages_.selectedIndices_ == numbersFrom (1, 20) && tickedSamples (page).empty());
        }

        beginTest ("while only the selected are shown, an unticked tile goes once its click is over");
        {
            f.click (page.showSelectedButton_);
            expectEquals (page.showSelectedButton_.getButtonText(), juce::String ("Show All"));
            expect (tickedSamples (page) == numbersFrom (1, 20));

            const juce::Component::SafePointer<SampleBrowserPage::Tile> tile (page.findTileForIndex (7));
            f.click (tile->selectToggle_);
            expect (tile != nullptr && deliverPostedMessages());
            expect (page.grid_.getTiles().size() == 19 && page.findTileForIndex (7) == nullptr);

            f.click (page.clearAllButton_);
            expect (page.grid_.getTiles().isEmpty());
        }
    }

    void testSongs()
    {
        beginTest ("a name's song ends at its earliest marker");
        for (const auto& [file, song] : { std::pair ("kit_sample_1", "kit"), { "kit_LOOP_02_slice_1", "kit" }, { "_slice_1_sample_2", "" }, { "kit_loop_1", "" } })
            expectEquals (songBeforeEarliestMarker (juce::String ("/a_slice_b/") + file + ".wav"), juce::String (song));

        beginTest ("what a slice is called tells whether it is a loop, whatever its song is called, also once it was numbered");
        for (const auto* ending : { "", "_1", "_1_2" })
        {
            expect (isNamedAsLoop (juce::String ("/amen_LOOP_001_1bar_137.0bpm") + ending + ".wav"));
            expect (! isNamedAsLoop (juce::String ("/loop_amen_sample_003") + ending + ".wav"));
            expect (isNamedAsLoop (juce::String ("/White (loop) Sample 3") + ending + ".wav"));
        }

        BrowserFixture f;
        auto& page = *f.page;

        beginTest ("the song menu counts the samples, isolates one song and shows all again");
        {
            f.click (page.selectBySongButton_);
            expect (page.messages.size() == 1 && page.messages[0].title == "No Songs");

            expect (page.getSongColor ({}) == page.songColorPalette_[7] && page.getSongIndex ("zed") == 0);
            f.show ({ f.addSample ("abc_slice_1.wav"), f.addSample ("zed_slice_1.wav"), f.addSample ("zed_LOOP_2_slice_1.wav"), f.addSample ("other.wav") });
            page.selectAllSamples();

            f.click (page.selectBySongButton_);
            expect (page.getMenuTexts() == juce::StringArray ("Isolate samples by song:", "1. zed (2 samples)", "2. abc (1 samples)"));
            expect (page.chooseFromMenu ("1. zed (2 samples)"));
            expectEquals (f.namesOnPage(), juce::String ("zed_LOOP_2_slice_1.wav zed_slice_1.wav"));
            expectEquals (page.selectBySongButton_.getButtonText(), juce::String ("Showing: zed"));

            f.click (page.selectBySongButton_);
            expectEquals (page.getMenuTexts()[0], juce::String ("Currently showing: zed"));
            expect (page.chooseFromMenu ("Show All Songs"));
            expectEquals ((int) tickedSamples (page).size(), 4);
        }

        beginTest ("every one of a thousand songs can be chosen");
        {
            for (int song = 3; song <= 1000; ++song)
                page.getSongIndex ("s" + juce::String (song));

            for (const juce::String song : { "998", "999", "1000" })
            {
                page.showSelectBySongMenu();
                expect (page.chooseFromMenu (song + ". s" + song + " (0 samples)"));
                expectEquals (page.songs_.shownSong_, "s" + song);
            }
        }
    }
};

static SampleBrowserGridTests sampleBrowserGridTests;

} // namespace kv5

#include "pages/browser/tiles/SamplePages.h"

namespace kv5
{

struct SamplePagesTests : juce::UnitTest
{
    SamplePagesTests() : UnitTest ("SamplePages", "pages") {}

    void runTest() override
    {
        SamplePages pages;
        const auto deal = [&pages] { pages.updateVisible (45, [] (int) { return true; }, [] (int) { return juce::Colour(); }); };

        beginTest ("a page that was restored before the listing is kept as far as there is one");
        pages.currentPage_ = 7;
        deal();
        expect (pages.currentPage_ == 2 && pages.getPageCount() == 3 && pages.getIndicesOnPage().size() == 5);
        expect (! pages.turnPage (1) && pages.turnPage (-1));

        beginTest ("a sample that was being worked on gets its place back, also when there are fewer now");
        const auto sample = pages.getVisibleIndices().getLast();
        pages.silentIndices_ = { sample == 0 ? 1 : 0 };
        deal();
        pages.putBack (sample, 44);
        expect (pages.getVisibleIndices().getLast() == sample && pages.currentPage_ == 2 && pages.getVisibleIndices().size() == 44);
    }
};

static SamplePagesTests samplePagesTests;

} // namespace kv5

#include "pages/processing/ProcessingPage.h"
#include "support/FakeWindow.h"
#include "support/MessageLoop.h"

using namespace kv5;

namespace
{
template <typename Child>
Child& childOf (juce::Component& parent)
{
    for (auto* child : parent.getChildren())
        if (auto* found = dynamic_cast<Child*> (child))
            return *found;

    throw std::logic_error ("no such child");
}

struct ProcessingPageTests : juce::UnitTest
{
    ProcessingPageTests() : UnitTest ("ProcessingPage", "pages") {}

    void runTest() override
    {
        ProcessingPage page;
        testLayout (page);
        testTexts (page);
        testAnimations (page);
        testFrame();
    }

    void testLayout (ProcessingPage& page)
    {
        beginTest ("lays out its viewport, never smaller than 400 x 250");
        page.setSize (500, 500);
        expectEquals (childOf<GifAnimatedBackground> (page).getBounds().toString(), juce::String ("50 140 400 250"));

        page.setSize (1000, 700);
        expectEquals (childOf<GifAnimatedBackground> (page).getBounds().toString(), juce::String ("175 140 650 315"));
        expectEquals (childOf<LoadingAnimation> (page).getBounds().toString(), juce::String ("430 267 140 60"));
        expectEquals (childOf<LoadingAnimation> (page).getFrameBounds().toString(), juce::String ("0 0 139 60"));
    }

    void testTexts (ProcessingPage& page)
    {
        beginTest ("shows the progress as a number and as a bar");
        const std::tuple<double, const char*, int> steps[] { { -5.0, "0%", 0 }, { 12.5, "12.5%", 50 }, { 45.0, "45%", 180 }, { 150.0, "100%", 400 }, { NAN, "0%", 0 } };

        for (const auto& [percent, text, barWidth] : steps)
        {
            page.setProgress (percent);
            expectEquals (page.getPercentText(), juce::String (text));

            const auto bar = page.createComponentSnapshot ({ 300, 559, 400, 1 });
            auto numFilled = 0;

            for (int x = 0; x < bar.getWidth(); ++x)
                numFilled += bar.getPixelAt (x, 0).getGreen() > 200;

            expectEquals (numFilled, barWidth);
        }

        beginTest ("the counter and the hint follow the mode and the number of files");
        const std::tuple<int, int, const char*, const char*> jobs[] {
            { 3, 1, "", "" },
            { 2, 1, "", "AI drum separation in progress... This may take several minutes." },
            { 2, 3, "SEPARATING FILE 2 OF 3", "AI drum separation in progress... This may take 5-15 minutes per song." },
            { 4, 4, "SLICING FILE 2 OF 4", "Processing 4 songs... Please wait." },
        };

        for (const auto& [mode, total, counter, hint] : jobs)
        {
            page.jobMode = mode;
            page.currentFile = 2;
            page.totalFiles = total;
            expectEquals (page.getFileCounterText(), juce::String (counter));
            expectEquals (page.getHintText(), juce::String (hint));
        }
    }

    void testAnimations (ProcessingPage& page)
    {
        auto& landscape = childOf<GifAnimatedBackground> (page);
        auto& sprite = childOf<LoadingAnimation> (page);
        const auto numRunning = [&] { return (int) page.isTimerRunning() + (int) landscape.isTimerRunning() + (int) sprite.isTimerRunning(); };

        beginTest ("loads its landscape once and moves only while it is visible");
        expectEquals (numRunning(), 0);
        page.preloadResources();
        expect (pumpMessagesUntil ([&] { return page.isBackdropLoaded() && sprite.isSheetLoaded(); }));
        const auto firstFrame = landscape.getFrames().at (0).image;
        page.setVisible (true);
        expect (landscape.getFrames().at (0).image == firstFrame);
        expectEquals (numRunning(), 3);
        page.setVisible (false);
        expectEquals (numRunning(), 0);

        beginTest ("the sprite has 51 frames, and a second start doesn't rewind it");
        page.setVisible (true);

        for (int tick = 0; tick < 53; ++tick)
        {
            expect (sprite.createComponentSnapshot ({ 70, 30, 1, 1 }).getPixelAt (0, 0).getAlpha() > 200);
            sprite.timerCallback();
        }

        sprite.startAnimation();
        expectEquals (sprite.getCurrentFrame(), 2);

        beginTest ("marks nothing for painting in a minimised window, and all that moves once that is back");
        {
            FakeWindow window (page);

            for (const auto isMinimised : { true, false })
            {
                window.isMinimised = isMinimised;
                page.timerCallback();
                window.marked.clear();
                page.timerCallback();
                landscape.timerCallback();
                sprite.timerCallback();
                expect (isMinimised ? window.marked.isEmpty() : window.marked.containsRectangle (page.getBounds()));
            }
        }

        beginTest ("after HOME it stands still and ignores progress until the next job");
        auto numRunningAtHome = -1;
        page.onBack = [&] { numRunningAtHome = numRunning(); };
        page.setProgress (10.0);
        page.statusText = "Slicing";
        childOf<juce::TextButton> (page).onClick();
        page.setProgress (50.0);
        expectEquals (numRunningAtHome, 0);
        expectEquals (page.getPercentText(), juce::String ("10%"));
        expect (! page.acceptsJobData());

        page.resetForNewJob();
        expectEquals (page.getPercentText() + page.statusText + page.getFileCounterText(), juce::String ("0%Initializing..."));
        expectEquals (page.jobMode, 4);
        page.setProgress (50.0);
        expectEquals (page.getPercentText(), juce::String ("50%"));
    }

    void testFrame()
    {
        beginTest ("the frame's tiles run on over top, bottom, left and right; without tiles it is outlined");
        juce::Image tileset (juce::Image::RGB, 200, 200, true);

        for (int tile = 0; tile < 25; ++tile)
            tileset.clear ({ tile % 5 * 40 + 5, tile / 5 * 40 + 5, 30, 30 }, juce::Colour ((juce::uint8) (tile * 10), 0, 0));

        TiledFrame frame;
        juce::Image picture (juce::Image::ARGB, 130, 130, true);
        const auto draw = [&]
        {
            juce::Graphics g (picture);
            frame.drawStoneBorder (g, { 112, 112 });
        };

        draw();
        expect (picture.getPixelAt (31, 50) == juce::Colour (0xff0f0f1a));

        frame.extractBorderTiles (tileset);
        draw();

        for (const auto& [x, y, tile] : { std::tuple (104, 16, 3), { 16, 96, 4 }, { 16, 72, 9 }, { 96, 48, 10 } })
            expectEquals ((int) picture.getPixelAt (x, y).getRed(), tile * 10);

        expect (picture.getPixelAt (113, 16).isTransparent() && picture.getPixelAt (56, 56).isTransparent());
    }
};

ProcessingPageTests processingPageTests;
} // namespace

#include "core/DataPaths.h"
#include "pages/start/DropZoneOverlay.h"
#include "pages/start/InitialPage.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace kv5
{

namespace
{
/** Audio files to drop, and a start page that has never run. */
struct Desk
{
    Desk()
    {
        StartPageSettings::getFile().deleteFile();

        for (const auto* fileName : { "a.wav", "b.MP3", "c.m4a", "d.ogg", "e.aif", "f.flac", "g.aiff", "notes.txt" })
            folder.getChildFile (fileName).create();
    }

    ~Desk() { StartPageSettings::getFile().deleteFile(); }

    juce::StringArray paths (const juce::String& names) const
    {
        auto list = juce::StringArray::fromTokens (names, false);

        for (auto& entry : list)
            entry = folder.getChildFile (entry).getFullPathName();

        return list;
    }

    void listen (std::function<void (const juce::File&)>& onOne, std::function<void (const std::vector<juce::File>&)>& onSeveral)
    {
        onOne = [this] (const juce::File& file) { delivered << "one " << file.getFileName(); };
        onSeveral = [this] (const std::vector<juce::File>& files)
        {
            delivered << "batch";

            for (const auto& file : files)
                delivered << " " << file.getFileName();
        };
    }

    /** The names of the recent files as they stand on disk. */
    juce::String storedRecents() const
    {
        const juce::PropertiesFile stored (StartPageSettings::getFile(), {});
        return stored.getValue ("recent_files").replace (folder.get().getFullPathName() + "/", {}).replace ("\n", " ");
    }

    TemporaryFolder folder;
    juce::String delivered;
};

juce::String describe (const juce::PopupMenu& menu)
{
    juce::StringArray items;

    for (juce::PopupMenu::MenuItemIterator item (menu); item.next();)
        if (! item.getItem().isSeparator)
            items.add (item.getItem().text + (item.getItem().isEnabled || item.getItem().isSectionHeader ? "" : " (off)"));

    return items.joinIntoString ("|");
}
} // namespace

struct InitialPageTests : juce::UnitTest
{
    InitialPageTests() : UnitTest ("InitialPage", "pages") {}

    void runTest() override
    {
        beginTest ("ignores a stored mode that doesn't exist, and keeps the chosen one for the next run");
        {
            const Desk desk;
            StartPageSettings().setProcessMode (7);
            InitialPage page;
            expectEquals (page.getProcessMode(), 2);

            findButton (page, "S-MODE").onClick();
            expect (findButton (page, "S-MODE").getToggleState() && ! findButton (page, "FULL SONG").getToggleState());
            expectEquals (InitialPage().getProcessMode(), 3);
        }

        beginTest ("delivers and remembers the audio files of a drop");
        {
            const struct { bool onTarget, takesBatches; const char *dropped, *delivered, *recents; } cases[] = {
                { false, true, "a.wav b.MP3 c.m4a missing.wav d.ogg", "batch a.wav b.MP3 d.ogg", "d.ogg b.MP3 a.wav" },
                { true, true, "a.wav b.MP3 c.m4a missing.wav d.ogg", "batch a.wav b.MP3 c.m4a d.ogg", "d.ogg c.m4a b.MP3 a.wav" },
                { false, true, "notes.txt a.wav", "one a.wav", "a.wav" },
                { true, true, "c.m4a", "one c.m4a", "c.m4a" },
                { false, true, "notes.txt missing.wav", "", "" },
                { false, false, "a.wav b.MP3 d.ogg e.aif f.flac g.aiff e.aif", "", "e.aif g.aiff f.flac d.ogg b.MP3" }
            };

            for (const auto& row : cases)
            {
                Desk desk;
                InitialPage page;
                desk.listen (page.onFileSelected, page.onMultipleFilesSelected);

                if (! row.takesBatches)
                    page.onMultipleFilesSelected = nullptr;

                if (row.onTarget)
                    findWidgets<AnimatedBackdropButton> (page)[0]->filesDropped (desk.paths (row.dropped), 0, 0);
                else
                    page.filesDropped (desk.paths (row.dropped), 0, 0);

                expectEquals (desk.delivered, juce::String (row.delivered));
                expectEquals (desk.storedRecents(), juce::String (row.recents));
            }
        }

        beginTest ("the recents menu opens, prunes and clears what an earlier run took");
        {
            Desk desk;
            InitialPage().filesDropped (desk.paths ("a.wav b.MP3 d.ogg"), 0, 0);
            desk.folder.getChildFile ("b.MP3").deleteFile();

            InitialPage page;
            desk.listen (page.onFileSelected, page.onMultipleFilesSelected);
            expectEquals (describe (page.createRecentsMenu()), juce::String ("Recent Files|d.ogg|b.MP3|a.wav|Refresh List|Clear All"));

            for (const auto itemId : { 0, 101, 103, 102 })
                page.handleRecentsMenuResult (itemId);

            expectEquals (desk.delivered, juce::String ("one a.wav"));
            expectEquals (desk.storedRecents(), juce::String ("a.wav d.ogg b.MP3"));

            page.handleRecentsMenuResult (1);
            expectEquals (desk.storedRecents(), juce::String ("a.wav d.ogg"));

            page.handleRecentsMenuResult (2);
            expectEquals (desk.storedRecents(), juce::String());
            expectEquals (describe (page.createRecentsMenu()), juce::String ("(No recent files) (off)|Refresh List|Clear All (off)"));
        }

        beginTest ("keeps a usable drop zone in a small window, and its library button takes no files; clicks count only when released inside");
        {
            InitialPage page;
            page.setSize (400, 300);
            const auto targets = findWidgets<AnimatedBackdropButton> (page);
            expect (targets[0]->getBounds() == juce::Rectangle<int> (40, 218, 320, 160));
            expect (targets[0]->isInterestedInFileDrag ({ "/a.wav" }) && ! targets[1]->isInterestedInFileDrag ({ "/a.wav" }));

            int numClicks = 0;
            page.onBrowseDrumLibrary = [&] { ++numClicks; };
            targets[1]->mouseUp (mouseEventAt (*targets[1], { 5, -1 }));
            targets[1]->mouseUp (mouseEventAt (*targets[1], { 5, 5 }));
            expectEquals (numClicks, 1);
        }

        beginTest ("moves only while it is visible, and leaves no pixel out, with or without its pictures");
        {
            InitialPage page;
            page.setSize (700, 500);
            expect (! page.isTimerRunning() && ! page.arePicturesLoaded());

            const auto isCovered = [&]
            {
                juce::Image shot (juce::Image::ARGB, page.getWidth(), page.getHeight(), true);
                juce::Graphics g (shot);
                page.paintEntireComponent (g, false);

                for (int i = 0; i < shot.getWidth() * shot.getHeight(); ++i)
                    if (shot.getPixelAt (i % shot.getWidth(), i / shot.getWidth()).getAlpha() < 250)
                        return false;

                return true;
            };

            page.setVisible (true);
            expect (page.isTimerRunning() && isCovered());
            expect (pumpMessagesUntil ([&] { return page.arePicturesLoaded(); }) && isCovered());
            page.setVisible (false);
            expect (! page.isTimerRunning());
        }

        beginTest ("the background keeps its picture's proportions and veils picture and ground alike");
        {
            juce::Image picture (juce::Image::RGB, 2, 1, true), shot (juce::Image::RGB, 2000, 200, true);
            picture.setPixelAt (0, 0, juce::Colours::red);
            picture.setPixelAt (1, 0, juce::Colours::blue);

            juce::Graphics g (shot);
            PulsingBackground (picture).paint (g, shot.getBounds(), shot.getBounds(), {});

            // At its smallest the picture is 363 wide and half as high, around (1007, 42), and keeps 136/256 of its light.
            const struct { int x, y; juce::uint32 rgb; } pixels[] {
                { 825, 50, 0x06090c }, { 826, 50, 0x870000 }, { 1188, 132, 0x000087 }, { 1189, 132, 0x06090c }, { 1188, 133, 0x06090c }
            };

            for (const auto& [x, y, rgb] : pixels)
                expectEquals (shot.getPixelAt (x, y).toDisplayString (false), juce::Colour (rgb).toDisplayString (false));
        }

        beginTest ("prefers a picture on disk, and falls back when that is damaged");
        {
            const TemporaryFolder folder;
            const auto file = folder.getChildFile ("Resources/REF.png");
            const auto start = folder.getChildFile ("Contents/MacOS");
            file.create();
            juce::PNGImageFormat().writeImageToStream (juce::Image (juce::Image::RGB, 3, 3, true), *file.createOutputStream());
            expectEquals (PulsingBackground::findPicture (start).getWidth(), 3);

            file.replaceWithText ("damaged");
            expectGreaterThan (PulsingBackground::findPicture (start).getWidth(), 3);
        }

        beginTest ("a target that takes no batches gets the first file; the overlay traces drags and takes no click during one");
        {
            Desk desk;
            AnimatedBackdropButton button ("Target");
            desk.listen (button.onFileDropped, button.onFilesDropped);
            button.onFilesDropped = nullptr;
            button.filesDropped (desk.paths ("c.m4a a.wav"), 0, 0);
            expectEquals (std::exchange (desk.delivered, {}), juce::String ("one c.m4a"));

            DropZoneOverlay overlay;
            overlay.setSize (100, 100);
            desk.listen (overlay.onFileDropped, overlay.onFilesDropped);
            overlay.onClicked = [&] { desk.delivered << ", click"; };

            const auto paths = desk.paths ("c.m4a a.wav d.ogg");
            expect (overlay.isInterestedInFileDrag (paths));
            overlay.fileDragEnter (paths, 0, 0);
            overlay.mouseUp (mouseEventAt (overlay, { 5, 5 }));
            overlay.filesDropped (paths, 0, 0);
            overlay.mouseUp (mouseEventAt (overlay, { 5, 5 }));

            expectEquals (desk.delivered, juce::String ("batch a.wav d.ogg, click"));
            expect (getLogDirectory().getChildFile ("kv5_overlay_debug.txt").loadFileAsString().contains ("!\r\n[DropZoneOverlay] isInterestedInFileDrag - 3 files\r\n!"));
        }
    }
};

static InitialPageTests initialPageTests;

} // namespace kv5

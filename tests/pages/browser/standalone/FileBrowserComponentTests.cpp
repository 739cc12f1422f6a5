#include "pages/browser/standalone/FileListBox.h"
#include "support/BrowserFixture.h"
#include "support/FolderContents.h"

namespace kv5
{

struct FileBrowserComponentTests : juce::UnitTest
{
    FileBrowserComponentTests() : UnitTest ("FileBrowserComponent", "pages") {}

    using List = FileBrowserComponent::FileListBox;

    void runTest() override
    {
        beginTest ("sizes and dates");
        for (const auto& [numBytes, text] : { std::pair (1023, "1023B"), { 1024, "1.0KB" }, { 1536, "1.5KB" }, { 1048576, "1.0MB" } })
            expectEquals (List::formatFileSize (numBytes), juce::String (text));

        for (const auto& [hoursAgo, text] : { std::pair (-23, "Today"), { 23, "Today" }, { 30, "Yesterday" }, { 73, "3 days ago" } })
            expectEquals (List::formatDate (juce::Time::getCurrentTime() - juce::RelativeTime::hours (hoursAgo)), juce::String (text));

        testChecksAndPreview();
        testSearch();
    }

    static bool waitForNames (FileBrowserComponent& browser, const juce::String& expected)
    {
        return pumpMessagesUntil ([&]
                                  {
                                      juce::StringArray names;

                                      for (const auto& file : browser.getVisibleFiles())
                                          names.add (file.getFileName());

                                      return names.joinIntoString (" ") == expected;
                                  });
    }

    void testChecksAndPreview()
    {
        beginTest ("checks outlast a change of folder; those of files that exist are processed and dragged");
        BrowserFixture f;
        const std::vector files { f.addSample ("one/a.wav"), f.addSample ("one/B.WAV"), f.addSample ("two/c.wav"), f.addSample ("two/d.wav") };
        FileBrowserComponent browser;
        browser.setSize (800, 500);
        auto& list = *findWidgets<List> (browser).front();

        browser.setRootFolder (f.folder.getChildFile ("two"));
        browser.setRootFolder (f.folder.getChildFile ("one"));
        expect (waitForNames (browser, "a.wav B.WAV") && hasVisibleLabel (browser, ".../" + f.folder.get().getFileName() + "/one"));
        expect (list.getPathsToDrag (1) == juce::StringArray (files[1].getFullPathName()));

        list.listBoxItemClicked (0, mouseEventAt (list, { 100, 10 }));
        browser.onFolderSelected (f.folder.getChildFile ("two"));
        expect (waitForNames (browser, "c.wav d.wav"));
        f.click (findButton (browser, "SELECT ALL"));
        files[3].deleteFile();

        std::vector<juce::File> processed;
        browser.onProcessFiles = [&] (const auto& chosen) { processed = chosen; };
        browser.processSelectedFiles();
        expect (processed == std::vector { files[0], files[2] });
        expectEquals (list.getPathsToDrag (1).size(), 2);

        beginTest ("the play column starts a file, switches to another and stops it");
        const auto clickPlay = [&] { list.listBoxItemClicked (0, mouseEventAt (list, { list.getWidth() - 10, 10 })); };
        browser.previewFile (files[0]);
        clickPlay();
        expect (browser.isFilePreviewing (files[2].getFullPathName()) && ! browser.isFilePreviewing (files[0].getFullPathName()));
        expect (pumpMessagesUntil ([&] { return f.device.pump (64).getMagnitude (0, 64) > 0.1f; }));
        clickPlay();
        expect (! browser.isFilePreviewing (files[2].getFullPathName()) && f.device.pump (64).getMagnitude (0, 64) < 1.0e-6f);
        clickPlay(); // and the panel goes while it plays
    }

    void testSearch()
    {
        beginTest ("the newest search alone is shown, without waiting for the one before; its text is never a command");
        const TemporaryFolder t;
        writeFiles (t.get(), { "here/folder.wav=", "z $(kick).wav=", "A $(kick).FLAC=", "$(kick).txt=" });
        const auto place = t.get().getFullPathName(), started = place + "/started";
        const auto tool = t.getChildFile ("mdfind");
        tool.replaceWithText ("#!/bin/sh\n[ \"$2\" = slow ] && touch '" + started + "' && sleep 60\necho /gone.wav; echo warning.wav\n"
                                  + "find '" + place + "' -name \"*$2*\"\n",
                              false, false, "\n");
        tool.setExecutePermission (true);

        const auto path = juce::SystemStats::getEnvironmentVariable ("PATH", {});
        setenv ("PATH", (place + ":" + path).toRawUTF8(), 1);

        {
            FileBrowserComponent browser;
            browser.setRootFolder (t.getChildFile ("here"));
            expect (waitForNames (browser, "folder.wav"));

            browser.filterFiles ("slow");
            expect (pumpMessagesUntil ([&] { return juce::File (started).exists(); }) && hasVisibleLabel (browser, "Searching computer..."));
            browser.filterFiles ("$(kick)");
            expect (pumpMessagesUntil ([&] { return hasVisibleLabel (browser, "Found 2 files"); }, 5000));
            expect (waitForNames (browser, "A $(kick).FLAC z $(kick).wav"));

            browser.filterFiles ("nothing");
            expect (pumpMessagesUntil ([&] { return hasVisibleLabel (browser, "No files found"); }));
            browser.filterFiles ("n");
            expect (waitForNames (browser, "folder.wav") && hasVisibleLabel (browser, "No files found"));
            browser.clearSearch();
            expect (! hasVisibleLabel (browser, "No files found"));
        }

        setenv ("PATH", path.toRawUTF8(), 1);
    }
};

static FileBrowserComponentTests fileBrowserComponentTests;

} // namespace kv5

#include "core/AppSettings.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "core/WebLink.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct SafeFilesTests : juce::UnitTest
{
    SafeFilesTests() : UnitTest ("SafeFiles", "core") {}

    void runTest() override
    {
        const TemporaryFolder folder;

        beginTest ("a child stays in its folder whatever its name begins with");
        for (const auto* name : { "~lofi.json", "/etc/passwd", "../up.wav", "..", ".", "plain.wav" })
        {
            const auto child = childNamed (folder.get(), name);
            expect (child.getParentDirectory() == folder.get(), name);
        }
        expectEquals (cleanFileName ("Kick/Snare: Tight"), juce::String ("Kick_Snare_ Tight"));

        beginTest ("a failed save leaves the old text");
        const auto file = folder.getChildFile ("sub/store.json");
        expect (saveTextSafely (file, "old"));
        expect (! saveTextSafely (juce::File ("/dev/null/store.json"), "text"));
        {
            const FullDisk fullDisk (100);
            expect (! saveTextSafely (file, juce::String::repeatedString ("new", 1000)));
        }
        expectEquals (file.loadFileAsString(), juce::String ("old"));

        beginTest ("an unreadable store file is kept beside itself; an absent or empty one needs no copy");
        expect (keepUnreadableCopy (folder.getChildFile ("absent.json")));
        expect (keepUnreadableCopy (file));
        const auto kept = listFiles (file.getParentDirectory(), { "JSON" }, false);
        expectEquals (kept.size(), 2);
        expect (kept[1].getFileName().startsWith ("store.unreadable-") && kept[1].hasIdenticalContentTo (file));

        beginTest ("listing ignores letter case and does not follow a link into a cycle");
        folder.getChildFile ("B.WAV").create();
        folder.getChildFile ("sub/a.wav").create();
        folder.get().createSymbolicLink (folder.getChildFile ("sub/loop"), true);
        expectEquals (listFiles (folder.get(), { "wav" }, true).size(), 2);
        expectEquals (nextFreeFile (folder.get(), "B", "WAV").getFileName(), juce::String ("B_2.WAV"));

        beginTest ("settings that are deleted or damaged while the program runs come back");
        const auto settingsFile = DataPaths::getUserDataDirectory().getChildFile ("Korvane5.settings");
        const auto readFolders = []
        {
            juce::String folders;
            withAppSettings ([&] (juce::PropertiesFile& settings) { folders = settings.getValue ("libraryFolders"); });
            return folders;
        };

        expect (withAppSettings ([] (juce::PropertiesFile& settings) { settings.setValue ("libraryFolders", "/a|/b"); }));

        for (const auto isDamaged : { false, true })
        {
            expect (isDamaged ? settingsFile.replaceWithText ("not <settings") : settingsFile.deleteFile());
            expectEquals (readFolders(), juce::String ("/a|/b"));
            expect (settingsFile.loadFileAsString().contains ("/a|/b"));
        }

        // What could not be understood is kept.
        expectEquals (settingsFile.getParentDirectory().getNumberOfChildFiles (juce::File::findFiles, "*.unreadable-*"), 1);

        beginTest ("settings that a full disk cuts short are not called saved, and the old ones stay");
        {
            const FullDisk fullDisk (200);
            expect (! withAppSettings ([] (juce::PropertiesFile& settings) { settings.setValue ("libraryFolders", juce::String::repeatedString ("/c|", 100)); }));
        }
        expectEquals (readFolders(), juce::String ("/a|/b"));
    }
};

static SafeFilesTests safeFilesTests;

struct WebLinkTests : juce::UnitTest
{
    WebLinkTests() : UnitTest ("WebLink", "core") {}

    void runTest() override
    {
        beginTest ("only web addresses pass, and nothing in them can speak to a shell");
        for (const auto& [address, safe] : std::initializer_list<std::pair<const char*, const char*>> {
                 { "https://a.example/x?b=1&c=%20#d", "https://a.example/x?b=1&c=%20#d" },
                 { "HTTP://a.example/$(id)`id`\"\\", "HTTP://a.example/%24%28id%29%60id%60%22%5C" },
                 { "file:///etc/passwd", "" },
                 { "javascript:alert(1)", "" } })
            expectEquals (safeWebAddress (address), juce::String (safe));
    }
};

static WebLinkTests webLinkTests;

} // namespace kv5

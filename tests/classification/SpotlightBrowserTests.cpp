#include "classification/SpotlightBrowser.h"
#include "core/Text.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct SpotlightBrowserTests : juce::UnitTest
{
    SpotlightBrowserTests() : UnitTest ("SpotlightBrowser", "classification") {}

    void runTest() override
    {
        const TemporaryFolder temporary;
        const juce::ScopedValueSetter standIn (SpotlightBrowser::sSearchTool, temporary.getChildFile ("search"));
        const auto folder = temporary.getChildFile ("a\" \"b c");

        const auto listed = [&] (const juce::String& wildcard, bool recursive)
        {
            juce::StringArray paths;

            for (const auto& file : SpotlightBrowser::getAudioFiles (folder, wildcard, recursive))
                paths.add (file.getRelativePathFrom (folder));

            paths.sort (false);
            return paths.joinIntoString (" ").toStdString();
        };

        for (const auto* path : { "Kick.WAV", "._Kick.WAV", ".hat.wav", "notes.txt", "kit/snare.wav" })
            folder.getChildFile (path).create();

        beginTest ("without the tool the folder itself is read, and links back into it are not followed");
        folder.createSymbolicLink (folder.getChildFile ("again"), true);
        folder.createSymbolicLink (folder.getChildFile ("kit/up"), true);
        expect (listed ("*.wav", false) == ".hat.wav Kick.WAV");
        expect (listed ("*.wav", true) == ".hat.wav Kick.WAV kit/snare.wav");

        auto scan = SpotlightBrowser::scanFolderViaSpotlight (folder);
        expectEquals (scan.immediateAudioFiles, 2);
        expect (scan.subfolders.contains (folder.getChildFile ("kit")) && scan.audioFilesPerSubfolder.empty());

        beginTest ("a folder's name reaches the tool as one argument");
        useScript ("printf '%s\\n' \"$@\"");
        expect (SpotlightBrowser::runMdfind (folder.getFullPathName(), "a == 'b'") == juce::StringArray ("-onlyin", folder.getFullPathName(), "a == 'b'"));

        beginTest ("the tool's answer is filtered by depth and extension, and counted by sub-folder");
        useScript ("for name in Kick.WAV '~tom.wav' song.m4a kit/a.wav kit/b.aif deep/er/c.wav; do echo \"$2/$name\"; done; echo \"$2 2/other.wav\"");
        expect (listed ("*.wav;*.aif", false) == "Kick.WAV ~tom.wav");
        expect (listed ("*.wav", true) == "Kick.WAV deep/er/c.wav kit/a.wav ~tom.wav");
        expect (listed ("*", false) == "Kick.WAV song.m4a ~tom.wav");

        scan = SpotlightBrowser::scanFolderViaSpotlight (folder);
        expectEquals (scan.immediateAudioFiles, 3);
        expect (scan.subfolders == juce::Array { folder.getChildFile ("deep"), folder.getChildFile ("kit") });
        expect (scan.audioFilesPerSubfolder == std::map<juce::String, int> { { "deep", 0 }, { "kit", 2 } });

        beginTest ("a file is named as its folder lists it, however the tool spells its accents");
        const auto kit = folder.getChildFile ("accents");
        kit.getChildFile (utf8 ("cafe\xcc\x81.wav")).create();
        useScript ("echo \"$2/cafe\xcc\x81.wav\"");
        const auto found = SpotlightBrowser::getAudioFiles (kit, "*", false), inFolder = kit.findChildFiles (juce::File::findFiles, false);
        expectEquals (found[0].getFullPathName(), inFolder[0].getFullPathName());

        beginTest ("an answer that names nothing in the folder falls back to the folder");

        for (const auto* answer : { "echo ' '", "echo '[UserQueryParser] Loading keywords' >&2", "echo /real/name/of/a/linked/folder/Kick.WAV" })
        {
            useScript (answer);
            expect (listed ("*.wav", false) == ".hat.wav Kick.WAV", answer);
            expectEquals (SpotlightBrowser::scanFolderViaSpotlight (folder).immediateAudioFiles, 2, answer);
        }
    }

    static void useScript (const char* commands)
    {
        SpotlightBrowser::sSearchTool.replaceWithText ("#!/bin/sh\n" + utf8 (commands) + "\n", false, false, "\n");
        SpotlightBrowser::sSearchTool.setExecutePermission (true);
    }
};

static SpotlightBrowserTests spotlightBrowserTests;

} // namespace kv5

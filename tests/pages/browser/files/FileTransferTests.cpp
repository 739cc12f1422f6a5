#include "pages/browser/files/FileTransfer.h"
#include "core/FileVersion.h"
#include "editor/MainComponent.h"
#include "support/FolderContents.h"
#include "support/FullDisk.h"
#include "support/RecordedLog.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct FileTransferTests : juce::UnitTest
{
    FileTransferTests() : UnitTest ("FileTransfer", "pages") {}

    void runTest() override
    {
        const RecordedLog log; // a log that goes to a file would suffer from the full disk too
        testNames();
        testFailures();
        testOtherVolume();
    }

    void expectContents (const TemporaryFolder& folder, const juce::String& expected) { expectEquals (describeFiles (folder.get()), expected); }

    void testNames()
    {
        beginTest ("a name that is taken, by whatever, is left to its owner");
        {
            const TemporaryFolder t;
            const auto sources = writeFiles (t.get(), { "a/Kick.wav=a", "b/Kick.wav=b", "a/~x=c" });
            writeFiles (t.get(), { "to/Kick.wav=old", "to/~x=old" });
            t.getChildFile ("to/Kick_1.wav").createDirectory();
            expect (juce::File::createSymbolicLink (t.getChildFile ("to/Kick_2.wav"), "nowhere", false));

            for (const auto* taken : { "to/Kick.wav", "to/Kick_1.wav", "to/Kick_2.wav" })
                expect (! moveWithoutReplacing (sources[0], t.getChildFile (taken)) && ! copyWithoutReplacing (sources[0], t.getChildFile (taken)), taken);

            const auto report = moveIntoFolder (sources, t.getChildFile ("to"));
            expectContents (t, "to/Kick.wav=old to/Kick_3.wav=a to/Kick_4.wav=b to/~x=old to/~x_1=c");
            expect (report.arrived.at (1) == std::pair (sources[1], t.getChildFile ("to/Kick_4.wav")));
            expect (t.getChildFile ("to/Kick_1.wav").isDirectory() && t.getChildFile ("to/Kick_2.wav").isSymbolicLink());
        }

        beginTest ("a file moved into its own folder, also by way of a link, keeps its name; a copy gets another");
        {
            const TemporaryFolder t;
            const auto sources = writeFiles (t.get(), { "a/Kick.wav=a" });
            t.getChildFile ("a").createSymbolicLink (t.getChildFile ("alias"), false);

            for (const auto* folder : { "a", "alias" })
                expectEquals (moveIntoFolder (sources, t.getChildFile (folder)).numSkipped, 1);

            const auto session = kv4juce::MainComponent::getEditSessionFile (t.getChildFile ("a/Kick_1.wav").getFullPathName());
            session.create(); // left by a deleted file
            copyIntoFolder (sources, t.getChildFile ("a"));
            expectContents (t, "a/Kick.wav=a a/Kick_1.wav=a");
            expect (! session.exists());
        }

        beginTest ("a sample that is a relative link is still there after a move, and its copy is a file");
        {
            const TemporaryFolder t;
            writeFiles (t.get(), { "a/real.wav=a" });
            const auto link = t.getChildFile ("a/link.wav");
            juce::File::createSymbolicLink (link, "real.wav", false);

            expect (copyWithoutReplacing (link, t.getChildFile ("copy.wav")) && moveWithoutReplacing (link, t.getChildFile ("moved.wav")));
            expectContents (t, "a/real.wav=a copy.wav=a moved.wav=a");
            expect (! t.getChildFile ("copy.wav").isSymbolicLink());
        }

        beginTest ("a numbered series has no gap where a copy failed, and grows beyond two digits");
        {
            const TemporaryFolder t, to;
            auto sources = writeFiles (t.get(), { "a.aif=a", "gone.wav=", "bare=b", "c.wav=c" });
            writeFiles (to.get(), { "S_01.aif=old" });
            sources[1].deleteFile();

            expectEquals (copyAsNumberedSeries (sources, to.get(), "S_").numFailed, 1);
            expectContents (to, "S_01.aif=old S_01_1.aif=a S_02.wav=b S_03.wav=c");

            const auto hundred = copyAsNumberedSeries (std::vector (100, sources[3]), to.get(), "T");
            expectEquals (hundred.arrived.back().second.getFileName(), juce::String ("T100.wav"));
        }
    }

    void testFailures()
    {
        beginTest ("a full disk or a missing folder leaves the source, and nothing else");
        const TemporaryFolder t;
        const auto sources = writeFiles (t.get(), { "a.wav=0123456789" });
        expectEquals (moveIntoFolder (sources, t.getChildFile ("missing")).numFailed, 1);
        expectEquals (moveIntoFolder ({ t.getChildFile ("gone.wav") }, t.get()).numFailed, 1);

        const auto report = [&]
        {
            const FullDisk disk (4);
            return copyIntoFolder (sources, t.get());
        }();

        expectEquals (report.numFailed, 1);
        expectContents (t, "a.wav=0123456789");
    }

    void testOtherVolume()
    {
        const TemporaryFolder t;
        const juce::File memoryVolume ("/dev/shm");

        if (! memoryVolume.isDirectory() || ! memoryVolume.hasWriteAccess() || memoryVolume.getVolumeTotalSize() == t.get().getVolumeTotalSize())
            return;

        beginTest ("a move to another volume lets go of the source only when the copy is whole");
        const auto there = memoryVolume.getChildFile (juce::Uuid().toString());
        const auto sources = writeFiles (t.get(), { "a.wav=0123456789" });
        const auto recorded = FileVersion::of (sources[0]);
        there.createDirectory();

        {
            const FullDisk disk (4);
            moveIntoFolder (sources, there);
        }

        expectEquals (describeFiles (t.get()) + "|" + describeFiles (there), juce::String ("a.wav=0123456789|"));
        moveIntoFolder (sources, there);
        expectEquals (describeFiles (t.get()) + "|" + describeFiles (there), juce::String ("|a.wav=0123456789"));
        expect (FileVersion::of (there.getChildFile ("a.wav")) == recorded);
        there.deleteRecursively();
    }
};

static FileTransferTests fileTransferTests;

} // namespace kv5

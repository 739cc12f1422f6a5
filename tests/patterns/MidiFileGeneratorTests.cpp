#include "patterns/MidiFileGenerator.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

namespace
{
using namespace kv5;

juce::String hexOf (const juce::File& file)
{
    juce::MemoryBlock bytes;
    file.loadFileAsData (bytes);
    return juce::String::toHexString (bytes.getData(), (int) bytes.getSize());
}

struct MidiFileGeneratorTests : juce::UnitTest
{
    MidiFileGeneratorTests() : UnitTest ("MidiFileGenerator", "patterns") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("midi/pattern.mid");
        const auto path = file.getFullPathName();

        beginTest ("the file's bytes, with an override, a name and a short row");
        expect (MidiFileGenerator::generateMidiFile ({ rowFromText ("x...x..........."), rowFromText ("....x") }, { "Kick", "Snare" }, { 127, 128 },
                                                     120.0, 4, path));
        expectEquals (hexOf (file), juce::String ("4d 54 68 64 00 00 00 06 00 01 00 01 01 e0 4d 54 72 6b 00 00 00 23 "
                                                  "00 ff 51 03 07 a1 20 "
                                                  "00 99 7f 64 6e 89 7f 00 "
                                                  "82 72 99 7f 64 00 4a 64 6e 89 7f 00 00 4a 00 "
                                                  "8a 32 ff 2f 00"));

        beginTest ("the tempo stays within limits");
        for (const auto& [bpm, bytes] : { std::pair { 10.0, "2d c6 c0" }, { std::nan (""), "2d c6 c0" }, { 1000.0, "02 49 f0" } })
            expect (MidiFileGenerator::generateMidiFile ({ StepRow (16, 0) }, {}, bpm, 4, path)
                    && hexOf (file).contains (juce::String ("ff 51 03 ") + bytes));

        beginTest ("on a very fine grid notes still end after they begin");
        expect (MidiFileGenerator::generateMidiFile ({ StepRow (48, 1) }, {}, 120.0, 0, path));
        expect (hexOf (file).contains ("00 99 48 64 01 89 48 00 09 99 48 64 01 89 48 00"));

        beginTest ("a failure leaves the old file and nothing else");
        const auto before = hexOf (file);
        auto isWritten = MidiFileGenerator::generateMidiFile ({ StepRow() }, {}, 120.0, 4, path);
        {
            const FullDisk fullDisk (40);
            isWritten = isWritten || MidiFileGenerator::generateMidiFile ({ StepRow (16, 1) }, {}, 120.0, 4, path);
        }

        expect (! isWritten && hexOf (file) == before);
        expectEquals (file.getParentDirectory().getNumberOfChildFiles (juce::File::findFiles), 1);
        expect (! MidiFileGenerator::generateMidiFile ({ StepRow (16, 1) }, {}, 120.0, 4, path + "/inside a file.mid"));

        beginTest ("notes by name");
        for (const auto& [rowName, note] : { std::pair { " Perc 2 ", 90 }, { "Perc 2 x", 75 }, { "Crash Cymbal", 85 }, { "Rimshot", 73 }, { "Other", 72 } })
            expectEquals (MidiFileGenerator::getDrumNoteForName (rowName), note, rowName);

        expect (MidiFileGenerator::generateUniqueFilename().matchesWildcard ("kv5_pattern_??????_???.mid", false));
    }
};

MidiFileGeneratorTests midiFileGeneratorTests;
} // namespace

#include "audio/AudioFormats.h"
#include "audio/MidiMappingService.h"
#include "core/AppAccess.h"
#include "core/DataPaths.h"
#include "sequencer/VolumeKnobButton.h"
#include "support/MessageLoop.h"
#include "support/RecordedLog.h"
#include "support/SequencerFixture.h"

namespace
{
using namespace kv5;

/** As "note:start-end", in ticks. */
juce::String readNotes (const juce::File& file)
{
    juce::FileInputStream stream (file);
    juce::MidiFile midi;
    juce::StringArray notes;

    if (stream.openedOk() && midi.readFrom (stream))
        for (const auto* event : *midi.getTrack (0))
            if (event->message.isNoteOn())
                notes.add (juce::String (event->message.getNoteNumber()) + ":" + juce::String ((int) event->message.getTimeStamp()) + "-"
                           + juce::String ((int) event->noteOffObject->message.getTimeStamp()));

    return notes.joinIntoString (" ");
}

struct StepSequencerExportTests : juce::UnitTest
{
    StepSequencerExportTests() : UnitTest ("StepSequencerExport", "sequencer") {}

    void runTest() override
    {
        testMidiFile();
        testRender();
        testDragWave();
        testState();
    }

    void testMidiFile()
    {
        beginTest ("one MIDI file follows the grid, and none an empty one");
        SequencerFixture editor;
        editor.setRowText (0, "x.......x");
        const auto folder = editor.getMidiFile().getParentDirectory();
        const auto numFiles = folder.getNumberOfChildFiles (juce::File::findFiles);

        editor.setCell (1, 4, true);
        expectEquals (readNotes (editor.getMidiFile()), juce::String ("72:0-110 74:480-590 72:960-1070"));
        editor.setSteps (12);
        expectEquals (readNotes (editor.getMidiFile()), juce::String ("72:0-150 74:480-630 72:960-1110"));
        expect (editor.getPanel().midiDragArea.hasMidiFile());

        auto& area = editor.getPanel().midiDragArea;
        area.mouseDrag (mouseEventAt (area, {}).withNewPosition (juce::Point (9, 0)));
        const auto dragged = DataPaths::getDraggedFilesDirectory().getChildFile (editor.getMidiFile().getFileName());

        editor.clearUnlockedRows();
        expectEquals (readNotes (dragged), juce::String ("72:0-150 74:480-630 72:960-1110"), "another program's project may refer to it");
        expect (editor.getMidiFile() == juce::File() && ! editor.getPanel().midiDragArea.hasMidiFile());
        expectEquals (folder.getNumberOfChildFiles (juce::File::findFiles), numFiles - 1);

        beginTest ("a row whose name has no note plays that of its category");
        using C = DrumCategory;

        for (const auto& [name, category, note] : { std::tuple { "Cymbal", C::Cymbal, 85 }, { "GHOST", C::Snare, 74 }, { "GHOST", C::HiHat, 78 },
                                                    { "Bell", C::Ride, 87 }, { "808", C::Kick, 72 }, { "Rimshot", C::Snare, 73 }, { "Kick 2", C::Perc, 72 },
                                                    { "Cymbal", C::Other, 85 }, { "Row 5", C::Other, 75 } })
        {
            SequencerFixture other;
            other.addTrackRow ({ 0, name, category });
            other.setCell (4, 0, true);
            expectEquals (readNotes (other.getMidiFile()), juce::String (note) + ":0-110", name);
        }

        beginTest ("a row with a sample has the note on which the MIDI mapping plays it, the others that of their name");
        ServiceRegistry registry;
        registry.registerService ("midi_mapping", std::make_unique<MidiMappingService>());
        const juce::ScopedValueSetter<ServiceRegistry*> located (ServiceLocator::registry_, &registry);

        editor.assignChosenSample (2, editor.makeSample ("first.wav"));
        editor.assignChosenSample (0, editor.makeSample ("second.wav"));

        for (int row = 0; row < 3; ++row)
            editor.setCell (row, row, true);

        expectEquals (readNotes (editor.getMidiFile()), juce::String ("69:0-150 74:160-310 68:320-470"));

        beginTest ("the dragged file has the notes of the samples that Populate left, and those it only tried take none");
        auto numTried = 0;
        editor.onRequestSampleForCategory = [&] (DrumCategory) { return editor.makeSample (juce::String (++numTried) + ".wav"); };
        editor.populateTracks();
        editor.populateTracks();
        editor.getPanel().midiDragArea.mouseDown (mouseEventAt (editor.getPanel().midiDragArea, {}));
        expectEquals (readNotes (editor.getMidiFile()), juce::String ("70:0-150 71:160-310 72:320-470"));
    }

    void testRender()
    {
        beginTest ("hits start on their swung steps, and only a mix that would clip is turned down");
        SequencerFixture editor;
        editor.assignChosenSample (0, editor.makeSample ("short.wav", 0.5f));
        editor.setRowText (0, "xx");
        editor.setRowText (1, "x");
        editor.getPanel().swingSlider.setValue (50.0, juce::sendNotificationSync);

        auto rate = 0.0;
        auto audio = editor.renderPatternToAudio (rate, {});
        expect (rate == 44100.0 && audio->getNumChannels() == 2 && audio->getNumSamples() == 110250);

        for (const auto& [frame, level] : { std::pair (99, 0.5f), std::pair (100, 0.0f), std::pair (6889, 0.0f), std::pair (6890, 0.5f) })
            expectWithinAbsoluteError (audio->getSample (1, frame), level, 0.001f);

        editor.assignChosenSample (2, editor.makeSample ("long.wav", 0.75f, 200000));
        editor.setRowText (2, "x");
        std::vector<float> progress;
        audio = editor.renderPatternToAudio (rate, [&] (float done) { progress.push_back (done); });

        expect (progress == std::vector { 0.25f, 0.5f });
        expectWithinAbsoluteError (audio->getSample (0, 0), 0.95f, 0.001f);
        expectWithinAbsoluteError (audio->getSample (0, 110249), 0.57f, 0.001f);

        beginTest ("swing moves no beat");
        auto grid = editor.getGrid();

        for (const auto& [numSteps, swing] : { std::pair (4, 0.0), { 8, 50.0 }, { 12, 0.0 }, { 16, 50.0 } })
        {
            grid.resample (numSteps);
            expectEquals (grid.getSwing(), swing);
        }

        beginTest ("solo, volume, rolls and a sample's own rate are rendered as they are heard");
        grid = editor.getGrid();
        juce::AudioBuffer<float> tenthOfASecond (1, 9600);
        juce::FloatVectorOperations::fill (tenthOfASecond.getWritePointer (0), 0.4f, 9600);
        expect (writeWav (grid[0].file, tenthOfASecond, 0, 9600, 96000.0, 24, 1));
        grid.tempo = 30.0; // a step is 22050 frames
        grid[0].setCell (1, false);
        grid[0].soloed = true;
        grid[0].volumeDb = -6.0206f;
        grid[0].stepData[0].rollStyle = RollStyle::Roll;
        grid[0].stepData[0].rollCount = 2;
        grid[0].stepData[0].velocityShape = VelocityShape::Decay;
        const auto heard = renderPattern (grid, {});

        for (const auto& [frame, level] : { std::pair (4400, 0.2f), std::pair (4420, 0.0f), std::pair (11020, 0.0f), std::pair (11100, 0.08f) })
            expectWithinAbsoluteError (heard.getSample (1, frame), level, 0.001f);

        beginTest ("every edit that changes what is heard reaches the player");
        const std::function<void()> edits[] = { [&] { editor.setSteps (32); }, [&] { editor.setBars (2); }, [&] { editor.removeRow (0); },
                                                [&] { editor.getPanel().tempoEditor.onTempoTyped (97.0); } };

        for (const auto& edit : edits)
        {
            editor.numPushes = 0;
            edit();
            expectEquals (editor.numPushes, 1);
        }
    }

    void testDragWave()
    {
        beginTest ("Drag Wave renders the grid as it was at the click");
        SequencerFixture editor;
        auto& area = editor.getPanel().waveDragArea;
        editor.assignChosenSample (0, editor.makeSample ("kick.wav"));
        expect (! area.canRender());

        editor.setCell (0, 0, true);
        area.mouseDown (mouseEventAt (area, {}));
        editor.setBars (2);
        expect (pumpMessagesUntil ([&] { return area.isReadyToDrag(); }));
        expectEquals ((int) openAudioFile (area.getPreparedFile())->lengthInSamples, 110250);

        beginTest ("and keeps the file when the pattern is dragged as MIDI");
        editor.getPanel().midiDragArea.mouseDown (mouseEventAt (editor.getPanel().midiDragArea, {}));
        expect (area.isReadyToDrag());

        beginTest ("and never hands out an old pattern");
        const std::function<void()> edits[] = { [&] { editor.setTempo (140.0); },
                                                [&] { editor.getPanel().swingSlider.setValue (10.0, juce::sendNotificationSync); },
                                                [&] { editor.setBars (1); },
                                                [&] { findWidgets<VolumeKnobButton> (editor)[0]->onValueChange (-6.0f); },
                                                [&] { editor.toggleRowSolo (0); },
                                                [&] { editor.swapRows (0, 1); },
                                                [&] { editor.removeRow (3); },
                                                [&] { editor.clearUnlockedRows(); } };

        for (const auto& edit : edits)
        {
            area.mouseDown (mouseEventAt (area, {}));
            expect (pumpMessagesUntil ([&] { return area.isReadyToDrag(); }));
            edit();
            expect (area.getState() == WaveDragArea::State::Idle);
        }
    }

    void testState()
    {
        beginTest ("a state comes back whole in a smaller editor, with one MIDI file and one push");
        SequencerFixture source;
        source.setRows (6, { "a", "b", "c", "d", "e", "f" });
        source.setBars (2);
        source.setTempo (93.0);
        source.assignChosenSample (4, source.makeSample ("tom.wav"));
        source.setRowText (5, "..x.................x");
        source.toggleRowSolo (5);
        findWidgets<VolumeKnobButton> (source)[5]->onValueChange (-6.0f);

        StepData roll;
        roll.rollCount = 3;
        roll.rollStyle = RollStyle::Roll;
        source.applyRollToCell (0, 4, roll);

        juce::ValueTree tree ("state"), again ("state");
        source.writeToTree (tree);
        expect ((int) tree["steps"] == 32 && tree.getChild (0).getChildWithName ("steps").getNumChildren() == 1);

        SequencerFixture editor;
        {
            const RecordedLog log;
            editor.readFromTree (juce::ValueTree::fromXml (tree.toXmlString()));
            expect (log.count ("REGENERATING MIDI") == 1 && editor.numPushes == 1);
        }

        editor.writeToTree (again);
        expectEquals (again.toXmlString(), tree.toXmlString());
        expect (editor.getStepData (0, 4).active && editor.isRowSoloed (5) && editor.getFileForRow (4).existsAsFile());
        expectWithinAbsoluteError (editor.getRowVolume (5), 0.501f, 0.001f);
        expectEquals (findWidgets<VolumeKnobButton> (editor)[5]->getVolumeDb(), -6.0f);

        beginTest ("a state brings back the sample itself, not the edited version that was shown for it");
        editor.setCell (4, 0, true);
        editor.updateThumbnailForFile (editor.getFileForRow (4).getFullPathName(), source.makeSample ("edited.wav", 0.1f));
        editor.writeToTree (tree);
        editor.readFromTree (tree);
        editor.toggleRowSolo (4);
        auto rate = 0.0;
        expectWithinAbsoluteError (editor.renderPatternToAudio (rate, {})->getSample (0, 0), 0.5f, 0.001f);

        beginTest ("what a state gets wrong is left out");
        editor.readFromTree (juce::ValueTree::fromXml (R"(<state steps="4" bars="9" tempo="0">
            <row index="7" cells="1111"/>
            <row name="odd" file="gone.wav" cells="1?11111" volumeDb="10"><steps><s index="4"/><s index="0" rollCount="2" rollStyle="99"/></steps></row>
        </state>)"));
        editor.createComponentSnapshot (editor.getLocalBounds());
        expect (editor.getNumRows() == 4 && editor.getTempo() == 30.0 && editor.getRowText (1) == "x.xx" && editor.getFileForRow (1) == juce::File());
        expectEquals (editor.getGrid()[1].volumeDb, 6.0f);
    }
};

StepSequencerExportTests stepSequencerExportTests;
} // namespace

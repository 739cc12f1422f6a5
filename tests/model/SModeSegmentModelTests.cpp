#include "model/SModeSegmentModel.h"

namespace kv5
{

struct SModeSegmentModelTests : juce::UnitTest
{
    SModeSegmentModelTests() : UnitTest ("SModeSegmentModel", "model") {}

    static std::vector<int> notes (const SModeSegmentModel& model)
    {
        std::vector<int> result;

        for (const auto& stem : model.stems)
            for (const auto& segment : stem.segments)
                result.push_back (segment.midiNote);

        return result;
    }

    void runTest() override
    {
        beginTest ("unknown stems, unknown segments and empty ranges change nothing");
        {
            SModeSegmentModel model;
            model.setStemCount (2);
            expectEquals (model.addSegment (-1, 0, 10), -1);
            expectEquals (model.addSegment (2, 0, 10), -1);
            expectEquals (model.addSegment (0, 10, 10), -1);
            expectEquals (model.addSegment (1, 0, 10), 0);
            model.resizeSegment (1, 0, 5, 5);
            model.removeSegment (1, 1);
            model.assignMidiNote (0, 0, 60);
            expectEquals ((int) model.getSegment (1, 0)->endSample, 10);
            expect (model.findSegmentByMidiNote (60) == std::make_pair (-1, -1));
            expect (! model.isStemAudible (2));
        }

        beginTest ("quick assignment counts up over all stems and stays at the highest note");
        {
            SModeSegmentModel model;
            model.setStemCount (2);

            for (int stem : { 0, 0, 1, 1, 1 })
                model.addSegment (stem, 0, 10);

            model.quickAssignMidiNotes (125);
            expect (notes (model) == std::vector<int> { 125, 126, 127, 127, 127 });
            expect (model.findAllSegmentsByMidiNote (127) == std::vector<std::pair<int, int>> { { 1, 0 }, { 1, 1 }, { 1, 2 } });
        }

        beginTest ("solo silences the other stems, mute wins over solo");
        {
            SModeSegmentModel model;
            model.setStemCount (3);
            model.setMute (2, true);
            expect (model.isStemAudible (0) && model.isStemAudible (1) && ! model.isStemAudible (2));
            model.setSolo (1, true);
            expect (! model.isStemAudible (0) && model.isStemAudible (1));
            model.setMute (1, true);
            expect (! model.isStemAudible (0) && ! model.isStemAudible (1) && ! model.isStemAudible (2));
        }

        beginTest ("history holds 50 steps and drops the oldest");
        {
            SModeSegmentModel model;
            int numNotices = 0;
            model.onUndoStackChanged = [&] { ++numNotices; };

            for (int step = 0; step < 51; ++step)
            {
                model.pushUndoState ("Edit");
                model.bpm = step + 1;
            }

            int numUndone = 0;

            while (model.undo())
                ++numUndone;

            expectEquals (numUndone, 50);
            expectEquals (model.bpm, 1.0);
            expectEquals (numNotices, 101, "an undo without a step is no change");
        }

        beginTest ("undo and redo bring back segments, switches, tempo and the page's own state");
        {
            SModeSegmentModel model;
            model.setStemCount (1);
            juce::var pageState = "before";
            model.setExtraStateHooks ([&] { return pageState; },
                                      [&] (const juce::var& state)
                                      {
                                          pageState = state;
                                          model.pushUndoState ("echo of the restore");
                                      });

            model.pushUndoState ("Create segment");
            model.addSegment (0, 100, 200);
            model.assignMidiNote (0, 0, 64);
            model.setSolo (0, true);
            model.setStemVolume (0, 0.5f);
            model.bpm = 174.0;
            pageState = "after";

            expect (model.undo());
            expect (model.stems[0].segments.empty() && ! model.stems[0].solo);
            expectEquals (model.stems[0].volume, 1.0f);
            expectEquals (model.bpm, 0.0);
            expectEquals (pageState.toString(), juce::String ("before"));

            expect (model.redo());
            expectEquals (model.getSegment (0, 0)->midiNote, 64);
            expect (model.stems[0].solo);
            expectEquals (model.stems[0].volume, 0.5f);
            expectEquals (model.bpm, 174.0);
            expectEquals (pageState.toString(), juce::String ("after"));
            expectEquals (model.undoStack.back().label, juce::String ("Create segment"));

            expect (model.undo());
            model.pushUndoState ("Something else");
            expect (! model.redo());
        }
    }
};

static SModeSegmentModelTests sModeSegmentModelTests;

} // namespace kv5

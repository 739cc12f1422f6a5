#include "patterns/LoopMeasures.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/StepSequencerComponent.h"
#include "support/BrowserFixture.h"
#include "support/DrumLoopGenerator.h"

namespace kv5
{
namespace
{
struct SampleBrowserLearnTests : juce::UnitTest
{
    SampleBrowserLearnTests() : UnitTest ("SampleBrowserLearn", "pages") {}

    static PatternPreviewDialog& open (BrowserFixture& f, const char* topic, const juce::File& file)
    {
        f.page->learnDialog.reset();
        f.bus.publish (topic, makePayload ({ { "file", file.getFullPathName() } }));
        f.finishWork();

        if (f.page->learnDialog == nullptr)
            throw std::logic_error ("The dialog hasn't opened");

        return *f.page->learnDialog;
    }

    static juce::String namesIn (const UserPatternDatabase& store)
    {
        juce::StringArray names;

        for (const auto& pattern : store.getAllPatterns())
            names.add (pattern.name);

        return names.joinIntoString (" ");
    }

    void runTest() override
    {
        auto& store = UserPatternDatabase::getInstance();
        store.clearAll();

        BrowserFixture f;
        auto& sequencer = *f.page->stepSequencer_;
        const auto loop = f.addSample ("Funk_96.5bpm.wav", DrumLoopGenerator (1).make (96.5, 5.0));

        beginTest ("a loop whose name states no tempo opens on its own bars, whatever the sequencer's tempo is");
        expectEquals (open (f, "sample_browser.learn_pattern_from_audio", f.addSample ("Funk.wav", DrumLoopGenerator (1).make (90.0, 16.0 / 3.0))).getTranscription().gridSize, 32);
        expectEquals (open (f, "sample_browser.learn_pattern_from_audio", f.addSample ("Fast.wav", DrumLoopGenerator (1).make (160.0, 6.0))).getTranscription().gridSize, 64);

        beginTest ("a loop opens on the bars of the tempo in its name, and is heard until it is stopped, without the sequencer's beat");
        sequencer.onStartPlayback();
        auto& dialog = open (f, "sample_browser.learn_pattern_from_audio", loop);
        expect (! sequencer.onGetIsPlaying());
        expectEquals (dialog.getTranscription().gridSize, 32);
        dialog.startPreview();
        expect (f.device.pump (256).getMagnitude (0, 256) > 0.1f);
        dialog.stopPreview();

        for (int block = 0; block < 8; ++block)
            f.device.pump (256);

        expectEquals (f.device.pump (256).getMagnitude (0, 256), 0.0f);

        beginTest ("a loop that passes for a kick doesn't stand in for its own kicks, not even from a row");
        const auto kick = f.addSample ("kick.wav");
        f.show ({ loop, kick });

        for (const auto& file : { loop, kick })
            f.page->markings_.rememberAnalysis (file.getFullPathName(), analysisOf (DrumAnalyzer::DrumSubType::Kick808));

        sequencer.assignChosenSample (0, loop);

        for (int round = 0; round < 20; ++round)
            expect (f.page->findStandIn (DrumCategory::Kick, loop) == kick);

        beginTest ("a kick on top of the loop's own doesn't distort");
        for (int step = 0; step < 32; ++step)
            dialog.toggleCell (0, step);

        dialog.startPreview();
        expect (pumpMessagesUntil ([&f] { return f.page->sound_.getNumVoices() == 2; }));
        expectLessThan (f.device.pump (4410).getMagnitude (0, 4410), 1.0f);
        dialog.stopPreview();
        dialog.onClearAllClicked();

        beginTest ("learning stores the rows as one kit, without the discarded, and leaves the sequencer alone");
        dialog.addChosenCategory ({ true, DrumCategory::Snare, "SNARE - GHOST", "GHOST", true, juce::Colours::red, juce::Uuid() });

        for (const auto row : { 0, 2, 8, 9 })
            dialog.toggleCell (row, row);

        dialog.onSaveClicked();
        f.finishWork();
        expectEquals (namesIn (UserPatternDatabase (store.getDatabaseFile())), juce::String ("Funk_96.5bpm_Kick Funk_96.5bpm_HiHat Funk_96.5bpm_Snare"));
        expect (store.getUniqueGenres() == juce::StringArray ("custom"));
        expect (sequencer.isSequenceEmpty() && f.page->messages.empty());

        beginTest ("applying gives the sequencer the tempo, the bars, the triplet grid and the rows that it lacks");
        auto& applying = open (f, "sample_browser.learn_and_apply_to_sequencer", loop);
        findWidgets<juce::ComboBox> (applying)[2]->setSelectedId (12, juce::sendNotificationSync);
        applying.onClearAllClicked();
        applying.addNewCategoryRow (DrumCategory::Kick, "KICK", {}, false);

        for (const auto& [row, step] : { std::pair { 0, 0 }, { 9, 6 }, { 3, 23 } })
            applying.toggleCell (row, step);

        applying.onSaveClicked();
        f.finishWork();
        expect (sequencer.getTempo() == 96.5 && sequencer.getBars() == 2 && sequencer.getNumRows() == 5 && sequencer.getRowName (4) == "Tom");
        expectEquals (loops::drawRow (sequencer.getGrid()[0].steps), juce::String ("X.....X................."));
        expectEquals (loops::drawRow (sequencer.getGrid()[4].steps), juce::String (".......................X"));

        beginTest ("the grid ends with the bars, not with the silence behind them");
        auto ringing = DrumLoopGenerator (1).make (120.0, 4.0);
        ringing.setSize (1, 5 * 44100, true, true);
        expectEquals (open (f, "sample_browser.learn_pattern_from_audio", f.addSample ("Tail_120bpm.wav", ringing)).getTranscription().durationSeconds, 4.0f);
        ringing.setSize (1, 59 * 4410, true, true); // a third bar that rests, cut a little short
        expectEquals (open (f, "sample_browser.learn_pattern_from_audio", f.addSample ("Rest_120bpm.wav", ringing)).getTranscription().gridSize, 48);

        beginTest ("a loop that is a little slower than its name says loses nothing");
        const auto slower = DrumLoopGenerator (1).make (117.0, 480.0 / 117.0);
        expectWithinAbsoluteError (open (f, "sample_browser.learn_pattern_from_audio", f.addSample ("Slower_120bpm.wav", slower)).getTranscription().durationSeconds, 4.103f, 0.001f);

        beginTest ("nor does one without a name whose hits happen to fit the sequencer's tempo, too");
        sequencer.setTempo (120.0);
        juce::AudioBuffer<float> halfTime (1, 3 * 44100);
        halfTime.clear();

        for (const auto start : { 0, 66150 })
            halfTime.copyFromWithRamp (0, start, ringing.getReadPointer (0), 4410, 1.0f, 0.0f);

        expectEquals (open (f, "sample_browser.learn_pattern_from_audio", f.addSample ("half time.wav", halfTime)).getTranscription().durationSeconds, 3.0f);
        sequencer.setTempo (96.5);

        beginTest ("a beat that was written as sound has the same bars and tempo again");
        sequencer.assignChosenSample (0, kick);
        auto rate = 0.0;
        const auto rendered = f.addSample ("pattern_render.wav", *sequencer.renderPatternToAudio (rate, {}));
        auto& relearned = open (f, "sample_browser.learn_pattern_from_audio", rendered);
        expectEquals (relearned.getTranscription().gridSize, 32);
        expectWithinAbsoluteError (relearned.getTranscription().durationSeconds, (float) sequencer.getGrid().getSeconds(), 0.001f);

        beginTest ("a store that can't be written, and files that hold no beat, are reported");
        auto& failing = open (f, "sample_browser.learn_pattern_from_audio", loop);
        store.getDatabaseFile().deleteFile();
        store.getDatabaseFile().getChildFile ("in the way").create();
        failing.toggleCell (0, 0);
        failing.onSaveClicked();
        f.finishWork();
        store.getDatabaseFile().deleteRecursively();

        juce::AudioBuffer<float> silence (1, 44100);
        silence.clear();
        f.folder.getChildFile ("text.wav").replaceWithText ("no audio");

        for (const auto& file : { f.folder.getChildFile ("text.wav"), f.addSample ("short.wav"), f.addSample ("silent.wav", silence) })
        {
            f.page->learnPatternFromAudio (file);
            f.finishWork();
        }

        juce::StringArray titles;

        for (const auto& message : f.page->messages)
            titles.add (message.title);

        expectEquals (titles.joinIntoString (","), juce::String ("Learn Pattern Failed,Learn Pattern Failed,Learn Pattern Failed,No Patterns Found"));

        beginTest ("a dialog may outlive the page");
        open (f, "sample_browser.learn_and_apply_to_sequencer", loop).startPreview();
        const auto orphan = std::move (f.page->learnDialog);
        f.reopen();
        orphan->onSaveClicked();
        store.clearAll();
    }
};

SampleBrowserLearnTests sampleBrowserLearnTests;
} // namespace
} // namespace kv5

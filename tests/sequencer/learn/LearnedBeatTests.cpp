#include "sequencer/library/PatternLibraryDialog.h"
#include "sequencer/learn/PatternPreviewDialog.h"
#include "sequencer/PatternRender.h"
#include "support/SequencerFixture.h"

namespace kv5
{
namespace
{
constexpr double bpm = 120.0, framesPerBar = 2.0 * patternRenderRate;
constexpr size_t stepsBox = 0, subdivisionBox = 2;

using Frames = std::set<int>;

struct Drum
{
    DrumCategory category;
    juce::String subcategory, steps, playedBy;
};

struct Beat
{
    const char* name;
    int numBars;
    size_t box; ///< The grid is chosen in this one.
    int choice;
    std::vector<Drum> drums;
};

LearnedBeat saveInLearnDialog (const Beat& beat)
{
    juce::AudioBuffer<float> loop (1, (int) (beat.numBars * framesPerBar));
    loop.clear();

    LearnedBeat result;
    PatternPreviewDialog dialog ({ true, {}, (float) bpm, 1.0f, 2.0f * (float) beat.numBars, beat.numBars, 16 * beat.numBars }, "Beat", loop, patternRenderRate);
    dialog.setCallbacks ([&] (const LearnedBeat& saved) { result = saved; }, {}, {}, {});
    findWidgets<juce::ComboBox> (dialog)[beat.box]->setSelectedId (beat.choice, juce::sendNotificationSync);

    for (const auto& drum : beat.drums)
    {
        dialog.addChosenCategory ({ true, drum.category, "ROW", drum.subcategory, drum.subcategory.isNotEmpty(), juce::Colours::red, juce::Uuid() });

        for (int step = 0; step < drum.steps.length(); ++step)
            if (drum.steps[step] == 'x')
                dialog.toggleCell (dialog.getTranscription().getNumRows() - 1, step);
    }

    dialog.onSaveClicked();
    return result;
}

/** Where the hits of a row begin when it plays alone. */
Frames listenTo (const SequencerFixture& sequencer, int row)
{
    auto grid = sequencer.getGrid();
    grid[row].file = sequencer.makeSample ("click.wav");

    const auto audio = renderPattern (grid, {});
    Frames starts;

    for (int frame = 0; frame < audio.getNumSamples(); ++frame)
        if (audio.getSample (0, frame) != 0.0f && (starts.empty() || frame > *starts.rbegin() + 500))
            starts.insert (frame);

    return starts;
}

struct LearnedBeatTests : juce::UnitTest
{
    LearnedBeatTests() : UnitTest ("LearnedBeat", "sequencer") {}

    void expectToPlay (const SequencerFixture& sequencer, const Beat& beat)
    {
        std::map<juce::String, Frames> wanted;

        for (const auto& drum : beat.drums)
            for (int step = 0; step < drum.steps.length(); ++step)
                if (drum.steps[step] == 'x' && drum.playedBy.isNotEmpty())
                    wanted[drum.playedBy].insert ((int) (step * beat.numBars * framesPerBar / drum.steps.length()));

        const auto isNear = [] (int a, int b) { return std::abs (a - b) < 10; };

        for (int row = 0; row < sequencer.getNumRows(); ++row)
        {
            const auto heard = listenTo (sequencer, row), frames = std::exchange (wanted[sequencer.getRowName (row)], {});
            expect (std::equal (heard.begin(), heard.end(), frames.begin(), frames.end(), isNear), sequencer.getRowName (row) + " " + sequencer.getRowText (row));
        }

        expectEquals ((int) wanted.size(), sequencer.getNumRows(), "a row is missing");
        expectEquals (sequencer.getBars(), beat.numBars);
    }

    /** Rows take the names of their samples, and a clap may well serve as the snare. */
    void expectSameRowsWithSamples (SequencerFixture& sequencer, const PatternSet& set)
    {
        const auto before = sequencer.getGrid();
        sequencer.onRequestSampleForCategory = [&] (DrumCategory category)
        { return sequencer.makeSample (category == DrumCategory::Snare ? "clap 7.wav" : "hit.wav"); };
        sequencer.populateTracks();
        sequencer.clearUnlockedRows();
        sequencer.applyPatternSet (set);
        expectEquals (sequencer.getNumRows(), before.getNumRows());

        for (int row = 0; row < before.getNumRows(); ++row)
            expect (sequencer.getGrid()[row].steps == before[row].steps, before[row].name + " " + sequencer.getRowText (row));
    }

    void runTest() override
    {
        using C = DrumCategory;

        const Beat beats[] = {
            { "all drums", 1, stepsBox, 16, { { C::Kick, {}, "x.....x...x.....", "Kick" },   { C::Snare, {}, "....x.......x...", "Snare" },
                                              { C::HiHat, {}, "x...x...x...x...", "Hat" },   { C::HiHat, {}, "..x...x.........", "Hat" },
                                              { C::Clap, {}, "............x..x", "Clap" },   { C::Ride, {}, ".x...x..........", "Ride" },
                                              { C::Perc, {}, "...x............", "Perc" },   { C::Unknown, {}, ".......x........", "Perc" },
                                              { C::Tom, {}, ".............x..", "Tom" },     { C::Discard, {}, "xxxx............", {} } } },
            { "sub-categories", 1, stepsBox, 16, { { C::Snare, {}, "....x.......x...", "Snare" }, { C::Snare, "Ghost", ".......x.x......", "Ghost" },
                                                   { C::HiHat, {}, "x.x.x.x.........", "Hat" },   { C::HiHat, "Open Hat", "..............x.", "Open Hat" },
                                                   { C::HiHat, "Ghost", ".x..............", "HiHat Ghost" } } },
            { "no claps", 1, stepsBox, 16, { { C::Perc, "Shaker", "x.x.x.x.x.x.x.x.", "Shaker" } } },
            { "an open hat alone", 1, stepsBox, 16, { { C::HiHat, "Open Hat", "..x...x...x...x.", "Hat" } } },
            { "triplets", 2, subdivisionBox, 12, { { C::Kick, {}, "x.x...x.....x.x...x....x", "Kick" } } },
            { "thirty-seconds", 1, subdivisionBox, 32, { { C::Snare, {}, "........x...............x....xxx", "Snare" } } },
            { "fewer steps", 2, stepsBox, 16, { { C::Kick, {}, "x..x....x.....x.", "Kick" } } },
            { "more steps", 1, stepsBox, 32, { { C::Kick, {}, "x..x............x..............x", "Kick" } } },
            { "steps that no bar divides", 3, stepsBox, 16, { { C::Kick, {}, "x....x.....x...x", "Kick" } } },
        };

        const TemporaryFolder folder;
        const auto file = folder.getChildFile ("learned.json");
        RhythmicPatternDatabase shipped;
        auto numStored = 0;

        for (const auto& beat : beats)
        {
            beginTest (juce::String ("a beat is applied, and comes back from the library, as it was saved: ") + beat.name);
            const auto saved = saveInLearnDialog (beat);

            SequencerFixture applied;
            saved.applyTo (applied);
            expectToPlay (applied, beat);

            // All are called "Beat", so each must stay apart from those before it.
            UserPatternDatabase store (file);
            expect (saved.storeIn (store));

            UserPatternDatabase reloaded (file);
            PatternLibraryDialog library (reloaded, shipped);
            library.selectPattern (numStored++);
            findButton (library, "Use Selected").onClick();

            const auto chosen = library.takeChosenSet();
            expectEquals (juce::String (chosen->name), numStored == 1 ? "Beat" : "Beat " + juce::String (numStored));

            SequencerFixture sequencer;
            sequencer.setSteps (48);
            sequencer.applyPatternSet (*chosen);
            expectToPlay (sequencer, beat);
            expectEquals (sequencer.getPanel().gridBox.getText(), juce::String (sequencer.getStepsPerBar()));
            expectSameRowsWithSamples (sequencer, *chosen);

            sequencer.getPanel().gridBox.setSelectedId (16, juce::sendNotificationSync);
            expectEquals (sequencer.getStepsPerBar(), 16);
        }

        beginTest ("a row that was stored without its bars is in sixteenths");
        UserPatternDatabase earlier (folder.getChildFile ("earlier.json"));
        earlier.learnPattern ("Old_Kick", C::Kick, StepRow (32, 1), "funk");
        expect (! earlier.getDatabaseFile().loadFileAsString().contains ("\"bars\""));

        SequencerFixture sequencer;
        sequencer.applyPatternSet (PatternLibraryContents::assembleSets ("funk", earlier, {}).at (0));
        expect (sequencer.getBars() == 2 && sequencer.getStepsPerBar() == 16);
    }
};

LearnedBeatTests learnedBeatTests;
} // namespace
} // namespace kv5

#include "classification/ClassificationService.h"
#include "classification/ml/DrumMLClassifier.h"
#include "sequencer/learn/PatternPreviewDialog.h"
#include "support/FullDisk.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/Widgets.h"

namespace kv5
{
namespace
{
/** Two seconds: a kick on every beat and a hat between them, each dying within its step. */
juce::AudioBuffer<float> kicksAndHats()
{
    juce::AudioBuffer<float> loop (1, 88200);
    loop.clear();

    for (int eighth = 0; eighth < 8; ++eighth)
    {
        const auto drum = eighth % 2 == 0 ? signals::kick() : signals::hat();
        loop.addFromWithRamp (0, eighth * 11025, drum.getReadPointer (0), std::min (drum.getNumSamples(), 5000), 1.0f, 0.0f);
    }

    return loop;
}

PatternPreviewDialog::Extraction extractionAt (float bpm)
{
    PatternPreviewDialog::Extraction extraction { true, {}, bpm, 1.0f, 2.0f, 1, 16 };
    extraction.hits = { { 0.48f, DrumCategory::Kick, 1.0f }, { 1.98f, DrumCategory::HiHat, 0.5f } };
    return extraction;
}

/** Notes what the dialog asks of its owner. Both classifiers are empty before and after. */
struct LearnFixture
{
    struct Dialog : PatternPreviewDialog
    {
        using PatternPreviewDialog::PatternPreviewDialog;
        double getClockMs() const override { return clockMs; }
        double clockMs = 0.0;
    };

    explicit LearnFixture (float bpm = 120.0f, juce::AudioBuffer<float> audio = kicksAndHats()) : dialog (extractionAt (bpm), "my.loop", std::move (audio), 44100.0)
    {
        forgetLabels();
        dialog.setCallbacks ([this] (auto result) { results.push_back (result); },
                             [this] (DrumCategory category, int step) { heard.add (DrumMapping::getCategoryName (category) + juce::String (step)); },
                             [this] (float start, float end) { heard.add (juce::String (start) + "-" + juce::String (end)); },
                             [this] { heard.add ("stop"); });
    }

    ~LearnFixture() { forgetLabels(); }

    void settle()
    {
        const auto isIdle = [this] { return deliverPostedMessages() && ! dialog.isWorking(); };
        pumpMessagesUntil ([&] { return isIdle() && isIdle() && isIdle(); });

        const auto isTaught = std::make_shared<std::atomic<bool>> (false);
        ml::DrumMLClassifier::getInstance().runInBackground ([isTaught] (const Worker::Job&) { *isTaught = true; });
        pumpMessagesUntil ([&] { return isTaught->load(); });
    }

    void forgetLabels()
    {
        settle();
        ml::LabeledHitDatabase::getInstance().clear();
        ml::DrumMLClassifier::getInstance().clearTrainingData();
    }

    void press (juce::Rectangle<int> area, int modifiers = juce::ModifierKeys::leftButtonModifier)
    {
        dialog.getContent().mouseDown (mouseEventAt (dialog.getContent(), area.getCentre(), modifiers));
    }

    void choose (size_t box, int id)
    {
        findWidgets<juce::ComboBox> (dialog)[box]->setSelectedId (id);
        settle();
    }

    juce::TextEditor& editor (size_t index) { return *findWidgets<juce::TextEditor> (dialog)[index]; }
    juce::String takeHeard() { return std::exchange (heard, {}).joinIntoString (" "); }

    bool shows (const juce::String& text)
    {
        const auto labels = findWidgets<juce::Label> (dialog);
        return std::any_of (labels.begin(), labels.end(), [&] (auto* label) { return label->getText().contains (text); });
    }

    std::vector<PatternPreviewDialog::Result> results;
    juce::StringArray heard;
    Dialog dialog;
    const LoopTranscription& grid = dialog.getTranscription();
};

struct PatternPreviewDialogTests : juce::UnitTest
{
    PatternPreviewDialogTests() : UnitTest ("PatternPreviewDialog", "sequencer") {}

    void runTest() override
    {
        testSaving();
        testTempo();
        testSwing();
        testPreview();
        testLabels();
        testHitMenu();
        testCategories();
    }

    void testSaving()
    {
        beginTest ("a click toggles a cell and plays its step; a right click only selects");
        LearnFixture f;
        const auto geometry = f.dialog.getGeometry();
        f.press (geometry.getLabelBounds (0));
        f.press (geometry.getCellBounds (1, 4));
        f.press (geometry.getCellBounds (2, 4));
        f.press (geometry.getCellBounds (0, 8), juce::ModifierKeys::rightButtonModifier);
        expectEquals (f.takeHeard(), juce::String ("0.5-0.625 1-1.125"));
        expect (f.shows ("STEP 9 ANALYSIS") && countHits (f.grid.rows[0].steps) == 0);

        beginTest ("Save returns, once, the rows with hits that weren't switched off");
        f.dialog.setAvailableGenres ({ "House" });
        f.editor (1).setText (" ");
        f.editor (2).setText (" Hip Hop ");
        findButton (f.dialog, "Save HIHAT").setToggleState (false, juce::sendNotificationSync);
        f.dialog.onSaveClicked();
        f.dialog.onSaveClicked();
        expectEquals ((int) f.results.size(), 1);

        const auto& result = f.results.front();
        expect (result.accepted && result.name == "my.loop" && result.genre == "hip hop" && result.bpm == 120.0f);
        expect (result.patterns.size() == 1 && result.patterns[0].name == "SNARE" && result.patterns[0].steps[4] == 100);

        beginTest ("a click beside the analysed step's button belongs to the dialog, and leaves the keyboard where it is");
        auto& button = findButton (f.dialog, "Apply to Similar");
        expect (! button.getParentComponent()->hitTest (button.getX() - 3, button.getY()));

        beginTest ("without audio every view draws, and Cancel returns nothing");
        LearnFixture silent (120.0f, {});
        silent.press (geometry.getCellBounds (1, 4));
        silent.dialog.startPreview();
        silent.dialog.timerCallback();

        for (const auto* view : { "SPECTRAL", "WAVEFORM" })
        {
            findButton (silent.dialog, view).onClick();
            silent.dialog.createComponentSnapshot (silent.dialog.getLocalBounds());
        }

        silent.dialog.onCancelClicked();
        expect (! silent.results.at (0).accepted && silent.results[0].patterns.empty() && silent.heard.contains ("stop"));
    }

    void testTempo()
    {
        beginTest ("leaving the tempo field as it is, or with nonsense in it, keeps the rows");
        LearnFixture f (120.1853f);
        f.dialog.toggleCell (0, 0);

        for (const auto* text : { "120.2", "320", "45", "." })
        {
            f.editor (0).setText (text);
            f.editor (0).onFocusLost();
            f.settle();
            expect (f.grid.rows[0].isOn (0) && f.editor (0).getText() == "120.2", text);
        }

        beginTest ("steps, subdivision and type fill the rows from the analysis");
        f.choose (0, 64);
        expect (f.shows ("4 bar(s)  |  64 steps") && f.dialog.getWidth() == 1400 && f.grid.rows[0].isOn (16) && ! f.grid.rows[0].isOn (0));
        f.dialog.onStepSelected (60);
        f.choose (0, 16);
        f.choose (1, 2);
        expect (f.shows ("1 bar(s)  |  12 steps") && f.dialog.getGeometry().cellSize == 32 && f.grid.rows[0].isOn (3));
        expect (f.shows ("Click a waveform column to analyze"));

        beginTest ("bands put the grid back to sixteenths, and stay");
        f.dialog.applySpectralSeparationResult ({ std::vector<bool> (16, true) }, { "kick" });
        f.settle();
        expect (f.shows ("1 bar(s)  |  16 steps") && f.shows ("Binary") && f.shows ("1/16") && countHits (f.grid.rows[0].steps) == 16);
        f.choose (1, 2);

        beginTest ("the last typed tempo counts the bars anew and empties the rows");
        f.dialog.onShiftGridRight();
        f.dialog.reanalyzeWithNewBpm (90.0f);
        f.editor (0).setText ("240");
        f.editor (0).onReturnKey();
        expectEquals (f.grid.gridSize, 12);
        f.settle();
        expect (f.shows ("2 bar(s)  |  32 steps") && f.editor (0).getText() == "240.0" && f.dialog.getGridShiftSeconds() == 0.0f);
        expect (f.grid.getPatternsToSave().empty() && f.grid.hitMarkers.size() > 2 && findWidgets<juce::ToggleButton> (f.dialog).empty());
    }

    void testSwing()
    {
        beginTest ("an exact shuffle shows as one, and straight eighths don't");
        for (const auto bpm : { 90.0f, 120.0f, 150.0f })
        {
            for (const auto& [offBeat, swings] : { std::pair { 2.0 / 3.0, true }, { 0.5, false } })
            {
                const auto beatLength = 60.0 * signals::sampleRate / bpm;
                juce::AudioBuffer<float> loop (1, (int) (8 * beatLength));
                loop.clear();

                for (int beat = 0; beat < 8; ++beat)
                    for (const auto position : { 0.0, offBeat })
                        loop.addFromWithRamp (0, (int) ((beat + position) * beatLength), signals::hat().getReadPointer (0), 2000, 1.0f, 0.0f);

                MultiBandPatternExtractor::Config config;
                config.leadInWithSilence = true;
                config.knownBPM = bpm;

                PatternPreviewDialog dialog (MultiBandPatternExtractor().extract (loop, signals::sampleRate, config), "loop", loop, signals::sampleRate);
                const auto labels = findWidgets<juce::Label> (dialog);
                const auto swing = (*std::find_if (labels.begin(), labels.end(), [] (auto* label) { return label->getText().endsWith ("%"); }))->getText();
                expect (swings ? swing.getIntValue() > 58 : swing == "50%", juce::String (bpm) + " BPM: " + swing);
            }
        }
    }

    void testPreview()
    {
        beginTest ("the preview sends the hits of each step once and restarts the loop");
        LearnFixture f;

        for (const auto& [row, step] : { std::pair { 2, 4 }, { 0, 4 }, { 1, 0 } })
            f.dialog.toggleCell (row, step);

        f.dialog.onPreviewClicked();

        for (; f.dialog.clockMs < 2100.0; f.dialog.clockMs += 20.0)
            f.dialog.timerCallback();

        findButton (f.dialog, "Stop").onClick();
        expectEquals (f.takeHeard(), juce::String ("0-2 Kick4 Hi-Hat4 0-2 Snare0 stop"));
    }

    void testLabels()
    {
        beginTest ("a label spreads to the steps that sound alike, and each is taught as what it is");
        LearnFixture f;
        const auto geometry = f.dialog.getGeometry();

        for (const auto& [row, step] : { std::pair { 3, 4 }, { 6, 6 } })
        {
            f.press (geometry.getCellBounds (0, step).withY (10));
            f.press (geometry.getLabelBounds (row));
            f.dialog.applyClassificationToSimilarSteps();
            f.settle();
        }

        const auto isLabelled = [&] (size_t row, std::initializer_list<size_t> steps)
        {
            return std::all_of (steps.begin(), steps.end(), [&] (auto step) { return f.grid.rows[row].steps[step] == 127; });
        };

        expect (isLabelled (3, { 4, 8, 12 }) && isLabelled (6, { 2, 6, 10, 14 }));
        expect (countHits (f.grid.rows[3].steps) <= 4 && countHits (f.grid.rows[6].steps) == 4);
        expectEquals (ml::DrumMLClassifier::getInstance().getCountsByTag()[ml::HitTag::R], 4);

        beginTest ("the labels are in their file, and the next dialog knows them");
        f.dialog.saveClassificationForStep (2, 6); // five neighbours are asked
        f.settle();
        expect (ml::LabeledHitDatabase::getInstance().load());
        PatternPreviewDialog next (extractionAt (120.0f), "again", kicksAndHats(), 44100.0);
        next.onStepSelected (10);
        const auto labels = findWidgets<juce::Label> (next);
        expect (std::any_of (labels.begin(), labels.end(), [] (auto* label) { return label->getText().matchesWildcard ("Prediction: R (*(KNN)", false); }));
        expect (pumpMessagesUntil ([&] { return next.getTranscription().hitMarkers[0].predictedTags != ml::HitTag::None; }));

        beginTest ("a hit of another song's loop with the same name is learned beside it, and the same hit once");
        const auto numTaught = ml::DrumMLClassifier::getInstance().getTrainingSampleCount();

        for (const auto& hit : { signals::kick(), signals::hat(), signals::kick() })
            HitTrainer ("LOOP_001_4bar_128.0bpm", 44100.0).teach ({ { ml::HitTag::K, {}, 0.0f, hit, "_step0" } });

        f.settle();
        expectEquals (ml::DrumMLClassifier::getInstance().getTrainingSampleCount(), numTaught + 2);

        beginTest ("after a change of the grid a label takes the fingerprint of the step as it is now");
        f.forgetLabels();
        f.choose (0, 32);
        f.dialog.onRowLabelClicked (1);
        const auto wanted = LoopSound (kicksAndHats(), 44100.0).computeFingerprintForStep (6, 32).value();
        expectEquals (ml::LabeledHitDatabase::getInstance().getAllHits().at (0).fingerprint.distanceTo (wanted), 0.0f);

        beginTest ("labels that can't be saved are reported once, even when their trainer has gone");
        f.settle();
        juce::StringArray reported;
        {
            const FullDisk fullDisk (0);
            HitTrainer trainer ("loop", 44100.0);
            trainer.onSaveFailed = [&reported] (const juce::File& file) { reported.add (file.getFileName()); };

            for (const auto tags : { ml::HitTag::K, ml::HitTag::S })
                trainer.teach ({ { tags, wanted, 0.0f, {}, {} } });
        }
        deliverPostedMessages();
        expectEquals (reported.joinIntoString (" "), juce::String ("labeled_hits.json"));
    }

    void testHitMenu()
    {
        beginTest ("the hit menu discards both ways, makes rows with toggles, and ignores what doesn't exist");
        LearnFixture f;
        expectEquals (f.dialog.createHitMenu (0).getNumItems(), 20);

        for (const auto& [hit, item] : { std::pair { 0, 13 }, { 0, 13 }, { 2, 13 }, { 0, 0 }, { 0, 14 }, { 0, 209 }, { 5, 100 } })
            f.dialog.handleHitMenuResult (hit, item);

        expect (f.grid.hitMarkers[0].userTags == 0 && f.grid.hitMarkers[0].isUserLabelled && f.grid.rows.size() == 9);
        expectEquals ((int) ml::LabeledHitDatabase::getInstance().getAllHits().size(), 2);

        f.dialog.handleHitMenuResult (1, (int) SuggestedCategory::OpenHat);
        expect (f.grid.rows.size() == 1 && f.grid.rows[0].isOn (15) && findButton (f.dialog, "Save OPEN HAT").getToggleState());
        expectEquals (ClassificationService::getInstance().getCountsByTag()[ml::HitTag::H], 1);

        beginTest ("a classification replaces rows and markers");
        f.dialog.runIntelligentClassification();
        f.settle();
        expect (f.grid.rows.at (0).name == "KICK" && f.grid.rows[0].isOn (4) && f.grid.hitMarkers.at (0).clusterId >= 0);
    }

    void testCategories()
    {
        beginTest ("only a new sub-category is stored, and it goes with its row");
        auto& store = CustomCategoryManager::getInstance();
        store.replaceAll ({});
        LearnFixture f;

        f.dialog.addChosenCategory ({ false, DrumCategory::Kick, "NOTHING" });
        f.dialog.addChosenCategory ({ true, DrumCategory::Kick, "KICK - SUB", "SUB", true, juce::Colours::pink, juce::Uuid::null() });
        f.dialog.addChosenCategory ({ true, DrumCategory::Tom, "TOM - LOW", "LOW", true, juce::Colours::red, juce::Uuid() });
        f.dialog.addChosenCategory ({ true, DrumCategory::Discard, "discard", {}, false, juce::Colours::red });
        expect (f.grid.rows.size() == 12 && f.grid.rows[9].colour == juce::Colours::pink && f.grid.rows[11].colour == juce::Colour (0xff666666));
        expect (store.getCategories().size() == 1 && store.getCategories()[0].letter == "KB" && store.getCategories()[0].maxFrequency == 250.0f);

        beginTest ("more rows scroll, and no control lies on another");
        for (const auto width : { 600, 750 })
        {
            f.dialog.setSize (width, 803);

            for (auto* one : f.dialog.getChildren())
                for (auto* other : f.dialog.getChildren())
                    expect (one == other || ! one->getBounds().intersects (other->getBounds()));

            expect (findButton (f.dialog, "Save DISCARD").getWidth() > 80);
        }

        f.dialog.removeRow (0);
        f.dialog.removeRow (9);
        expect (f.grid.rows.size() == 11 && store.getCategories().empty());

        beginTest ("two bands of one category share the toggle of the second, and its hits are saved all the same");
        f.dialog.applySpectralSeparationResult ({ { true }, { false }, { false } }, { "kick", "Kick", "zzz" });
        expect (findWidgets<juce::ToggleButton> (f.dialog).size() == 2 && ! findButton (f.dialog, "Save KICK").getToggleState());
        expectEquals ((int) f.grid.getPatternsToSave().size(), 1);
    }
};

PatternPreviewDialogTests patternPreviewDialogTests;
} // namespace
} // namespace kv5

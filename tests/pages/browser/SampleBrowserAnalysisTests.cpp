#include "core/Json.h"
#include "classification/CustomCategoryManager.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "pages/browser/markings/StoredClassifications.h"
#include "pages/settings/LearningModelPanel.h"
#include "support/BrowserFixture.h"
#include "support/FullDisk.h"
#include "support/RecordedLog.h"
#include "support/Widgets.h"

namespace kv5
{

namespace
{
juce::AudioBuffer<float> silence (int numFrames)
{
    juce::AudioBuffer<float> audio (1, numFrames);
    audio.clear();
    return audio;
}

juce::AudioBuffer<float> hatWithOffset()
{
    auto audio = signals::hat();
    juce::FloatVectorOperations::add (audio.getWritePointer (0), 0.05f, audio.getNumSamples());
    return audio;
}

/** A browser that has analysed a kick, a hat, a loop and a silent file. */
struct AnalysedBrowser : BrowserFixture
{
    AnalysedBrowser() { analyse(); }

    void analyse()
    {
        show ({ hat, kick, loop, zero });
        page->startProgressiveEqDividerLoading();
        finishWork();
    }

    juce::StringArray buttonNames() const
    {
        juce::StringArray names;

        for (auto* button : findWidgets<juce::Button> (*page->eqDivider_))
            names.add (button->getButtonText().isEmpty() ? button->getTooltip() : button->getButtonText());

        return names;
    }

    void clickFilter (const juce::String& name) const { click (*findWidgets<juce::Button> (*page->eqDivider_).at ((size_t) buttonNames().indexOf (name))); }
    void classify (const juce::File& file, DrumCategory category) const { page->applyClassificationOverride (page->indexOfFile (file), category, category == DrumCategory::Other); }
    juce::String colourOf (const juce::File& file) const { return tileOf (file)->waveformColour_.toString(); }

    void finishTraining()
    {
        finishWork();
        pumpMessagesUntil ([this] { return classifier.getNumPendingJobs() == 0; });
        finishWork();
    }

    ml::DrumMLClassifier& classifier = ml::DrumMLClassifier::getInstance();
    const juce::File kick = addSample ("kick.wav", signals::kick()), hat = addSample ("hat.wav", signals::hat());
    const juce::File loop = addSample ("Loop_a.wav", hatWithOffset()), zero = addSample ("zero.wav", silence (22050));
    const juce::File cacheFile = DataPaths::getUserDataDirectory().getChildFile ("cache/analysis_cache.json");
};

struct UserCategory
{
    ~UserCategory() { manager.removeCategory (id); }

    CustomCategoryManager& manager = CustomCategoryManager::getInstance();
    const juce::Uuid id = manager.addCategory ("Zap", 100.0f, 200.0f, juce::Colour (0xff123456), 1, "Z", DrumCategory::Perc);
    const CustomCategory values = *manager.getCategory (id);
};

const auto kickCube = DrumAnalyzer::getSubTypeName (DrumAnalyzer::DrumSubType::Kick808);
const auto hatCube = DrumAnalyzer::getSubTypeName (DrumAnalyzer::DrumSubType::HiHatClosed);
} // namespace

struct SampleBrowserAnalysisTests : juce::UnitTest
{
    SampleBrowserAnalysisTests() : UnitTest ("SampleBrowserAnalysis", "pages") {}

    void runTest() override
    {
        testResults();
        testLearning();
        testCache();
        testFilters();
        testInterruptions();
    }

    void testResults()
    {
        beginTest ("a loaded folder is coloured, and only what is silent to its end is hidden");
        AnalysedBrowser f;
        auto late = silence (140000);
        late.setSample (0, 139999, 0.002f);
        f.addSample ("late.wav", late);
        f.folder.getChildFile ("broken.wav").replaceWithText ("no sound");

        f.load();
        expect (pumpMessagesUntil ([&] { return ! f.page->pages_.silentIndices_.empty(); }) && f.finishWork());
        expectEquals<juce::String> (f.namesOnPage(), "broken.wav hat.wav kick.wav late.wav Loop_a.wav");
        expectEquals<juce::String> (f.colourOf (f.kick) + " " + f.colourOf (f.hat) + " " + f.colourOf (f.loop), "ffff0000 ff00ff66 ffffffff");
        expect (f.page->categoryOf (f.page->indexOfFile (f.hat)) == DrumCategory::HiHat);
        expect (f.page->categoryOf (f.page->indexOfFile (f.loop)) == DrumCategory::Other && f.page->categoryOf (99) == DrumCategory::Other);
    }

    void testLearning()
    {
        using C = DrumCategory;
        const RecordedLog logged;
        AnalysedBrowser f;
        const ml::FeatureExtractor extractor;
        const auto kick = extractor.extractFeatures (f.kick), hat = extractor.extractFeatures (f.hat);

        // The first category is taught with the kick, the second with the hat or one whose measures are other by that factor, the
        // others with sounds unlike both.
        const auto teach = [&] (const std::vector<C>& categories, float hatFactor = 1.0f)
        {
            f.classifier.clearTrainingData();
            auto hit = hat;

            for (const auto& field : ml::drumFeatureFields)
                hit.*field.member *= hatFactor;

            for (size_t i = 0; i < 50; ++i)
            {
                const auto which = i % categories.size();
                f.classifier.recordCorrection (which == 0 ? kick : which == 1 ? hit : ml::DrumFeatures { 300.0f * (float) which }, categories[which], {});
            }
        };

        const auto letters = [&]
        {
            juce::String text;

            for (const auto& file : { f.kick, f.hat, f.loop })
                text << (f.tileOf (file)->wasMLConfident_ ? DrumMapping::getCategoryName (f.tileOf (file)->mlCategory_)[0] : '-');

            return text;
        };

        beginTest ("the model speaks of single hits, confirms what the rules say and contradicts them only by example");
        const std::tuple<std::vector<C>, float, const char*> cases[] {
            { { C::Perc }, 1.0f, "P--" },
            { { C::Kick, C::Snare, C::HiHat }, 1.3f, "KS-" },
            { { C::Kick, C::Snare, C::HiHat }, 1.5f, "K--" },
            { { C::Kick, C::HiHat, C::Snare }, 1.5f, "KH-" },
            { { C::Snare, C::Cymbal, C::Kick, C::HiHat, C::Perc }, 1.0f, "SC-" },
        };

        for (const auto& [categories, hatFactor, wanted] : cases)
        {
            teach (categories, hatFactor);
            f.analyse();
            expectEquals (letters(), juce::String (wanted));
        }

        f.clickFilter ("S");
        expectEquals<juce::String> (f.namesOnPage(), "kick.wav");

        beginTest ("only a file that has changed is measured again, whatever the model, and also in the next run");
        const auto numMeasured = logged.count ("EXTRACTING FEATURES");
        teach ({ C::Tom, C::Cymbal, C::Kick, C::Snare, C::HiHat });
        f.reopen();
        f.analyse();
        expectEquals<juce::String> (letters(), "TC-");
        expectEquals (logged.count ("EXTRACTING FEATURES"), numMeasured);

        beginTest ("the letter follows a sample that another program has replaced");
        const auto lookAtFiles = [&]
        {
            f.page->checkSamplesInUse();
            f.finishWork();
        };

        lookAtFiles();
        f.addSample ("kick.wav", signals::hat());
        f.kick.setLastModificationTime (juce::Time (2020, 0, 1, 0, 0));
        lookAtFiles();
        expectEquals<juce::String> (letters(), "CC-");

        beginTest ("back on the page, the letters follow the threshold");
        for (const auto& [threshold, wanted] : { std::pair { 1.0f, "---" }, { 0.7f, "CC-" } })
        {
            f.page->setVisible (false);
            f.classifier.setConfidenceThreshold (threshold);
            f.page->setVisible (true);
            f.finishWork();
            expectEquals (letters(), juce::String (wanted));
        }

        beginTest ("they follow the settings at once, which open above the page");
        LearningModelPanel settings;
        settings.showAlert = [] (const juce::MessageBoxOptions&, std::function<void (int)> onClosed) { onClosed (1); };
        f.classifier.setConfidenceThreshold (1.0f);
        f.analyse();

        findWidgets<juce::ComboBox> (settings)[0]->setSelectedId (50, juce::sendNotificationSync);
        expect (pumpMessagesUntil ([&] { return letters() == "CC-"; }));
        f.classifier.setConfidenceThreshold (0.7f);

        findButton (settings, "Clear All Training Data").onClick();
        expect (pumpMessagesUntil ([&] { return letters() == "---"; }));

        beginTest ("the reset of a taught folder takes back its corrections and the letters that came of them");
        const auto kit = f.addSamples (50, "Kit/").front().getParentDirectory();

        for (const auto& [category, wanted] : { std::pair { C::HiHat, "HH-" }, { C::Other, "---" } })
        {
            f.analyse();
            f.page->classifyFolderSamples (kit, category, {});
            f.finishTraining();

            if (category != C::Other)
                f.analyse();

            expectEquals (letters(), juce::String (wanted));
        }
    }

    void testCache()
    {
        beginTest ("the next run analyses only what has changed, and keeps the entries of files that are away");
        RecordedLog logged;
        AnalysedBrowser f;
        const auto numAnalysedAtNextStart = [&]
        {
            const auto before = logged.count ("[DrumAnalyzer] Result");
            f.reopen();
            f.analyse();
            return logged.count ("[DrumAnalyzer] Result") - before;
        };

        expectEquals (numAnalysedAtNextStart(), 0);
        expectEquals (f.namesOnPage() + " " + f.colourOf (f.loop), juce::String ("hat.wav kick.wav Loop_a.wav ffffffff"));

        f.classify (f.kick, DrumCategory::Tom);
        f.cacheFile.replaceWithText (f.cacheFile.loadFileAsString().replace ("\"rules\"", "\"earlier\""));
        expectEquals (numAnalysedAtNextStart(), 4, "named by earlier rules");
        expect (f.page->categoryOf (f.page->indexOfFile (f.kick)) == DrumCategory::Tom, "named by hand");

        f.addSample ("kick.wav", signals::loopA());
        f.hat.deleteFile();
        expectEquals (numAnalysedAtNextStart(), 1);

        const auto numStored = [&f] { return (int) readAnalysisCache (f.cacheFile).size(); };
        expect ((int) parseJson (f.cacheFile)["version"] == 1 && numStored() == 4);

        beginTest ("the cache is written only when it has changed, and loses the slices of earlier jobs");
        f.cacheFile.deleteFile();
        f.analyse();
        expect (! f.cacheFile.exists());

        const auto job = f.addSample ("job/slice.wav", signals::kick()).getParentDirectory();
        f.load (job.getFileName());
        expect (pumpMessagesUntil ([&] { return f.cacheFile.exists(); }));
        expectEquals (numStored(), 1);

        beginTest ("a cache of another version or form is ignored");
        for (const auto& text : { f.cacheFile.loadFileAsString().replace ("\"version\": 1", "\"version\": 2"), juce::String ("[1, 2"),
                                  R"({"version": 1, "rules": )" + juce::String (DrumAnalyzer::rulesVersion) + R"(, "files": {"/a": 3, "/b": {"subType": 99}}})" })
        {
            f.cacheFile.replaceWithText (text);
            expect (readAnalysisCache (f.cacheFile).empty());
        }

        const auto oddPath = juce::String::fromUTF8 ("/a \"b\"\\\n\xf0\x9f\xa5\x81.wav");
        expect (writeAnalysisCache (f.cacheFile, { { oddPath, {} } }) && readAnalysisCache (f.cacheFile).count (oddPath) == 1);

        beginTest ("one analysis that can't be read takes no other with it");
        const auto brokenName = juce::String::fromUTF8 ("/\xed\xab\xa5.wav"); // of an archive in an old encoding
        expect (writeAnalysisCache (f.cacheFile, { { oddPath, {} }, { brokenName, {} } }));
        expect (readAnalysisCache (f.cacheFile).count (oddPath) == 1, "name");
        expect (f.cacheFile.replaceWithText (f.cacheFile.loadFileAsString().replaceFirstOccurrenceOf ("\"frequency\": 0.0", "\"frequency\": null")));
        expectEquals ((int) readAnalysisCache (f.cacheFile).size(), 1);
    }

    void testFilters()
    {
        beginTest ("a drag chooses a range when it ends, and a double click gives it up");
        AnalysedBrowser f;
        const juce::String all ("hat.wav kick.wav Loop_a.wav");
        auto& chart = *f.page->eqDivider_;
        const auto at = [&chart] (double hz) { return mouseEventAt (chart, { juce::roundToInt (chart.getWidth() * std::log10 (hz / 20.0) / 3.0), 60 }); };

        chart.mouseDown (at (100.0));
        chart.mouseDrag (at (40.0));
        expectEquals (f.namesOnPage(), all);
        chart.mouseUp (at (40.0));
        expectEquals<juce::String> (f.namesOnPage(), "kick.wav");

        chart.mouseDown (at (5000.0));
        chart.mouseDrag (at (1000.0));
        chart.mouseDrag (at (5000.0).withNewPosition (at (5000.0).getPosition().translated (4, 0))); // given up
        chart.mouseUp (at (5000.0));
        expectEquals<juce::String> (f.namesOnPage(), "kick.wav");
        chart.mouseDoubleClick (at (5000.0));
        expect (f.namesOnPage() == all && ! f.page->pages_.hasFrequencyFilter_);

        beginTest ("a cube shows its colour alone until it is clicked again, even after its last sample has gone");
        expectEquals (f.buttonNames().size(), 3);
        f.clickFilter (hatCube);
        expectEquals<juce::String> (f.namesOnPage(), "hat.wav");
        f.classify (f.hat, DrumCategory::Snare);
        f.clickFilter (hatCube);
        expectEquals (f.namesOnPage(), all);

        beginTest ("range and category hold together");
        f.classify (f.kick, DrumCategory::Snare);
        f.clickFilter ("S");
        expectEquals<juce::String> (f.namesOnPage(), "hat.wav kick.wav");
        chart.selectRange ({ 1000.0f, 20000.0f });
        expectEquals<juce::String> (f.namesOnPage(), "hat.wav");
        f.clickFilter ("S");
        expectEquals<juce::String> (f.namesOnPage(), "hat.wav Loop_a.wav");

        beginTest ("a listing that is shown again gets its chart from what is known, without filters");
        f.show ({ f.loop, f.kick });
        f.page->refillChartFromCache();
        f.clickFilter ("S");
        expectEquals<juce::String> (f.namesOnPage(), "kick.wav");
    }

    void testInterruptions()
    {
        beginTest ("results never reach another listing, and the page may go while they are on their way");
        AnalysedBrowser f;
        const auto many = f.addSamples (40);

        for (int round = 0; round < 5; ++round)
        {
            f.show ({ f.zero, f.hat, f.kick });
            f.page->startProgressiveEqDividerLoading();
            deliverPostedMessages();
            f.show (many);
            f.page->startProgressiveEqDividerLoading();
            deliverPostedMessages();
            expect (f.page->pages_.silentIndices_.empty());
            f.reopen();
        }

        beginTest ("a sample that moves while it is analysed takes its result along");
        const auto sample = f.addSample ("new.wav", signals::hat()), moved = f.folder.getChildFile ("Kit/new.wav");
        f.show ({ sample });
        f.page->startProgressiveEqDividerLoading();

        while (f.page->analyser_.isBusy())
            juce::Thread::sleep (1);

        f.page->followMovedFiles ({ { sample, moved } });
        f.finishWork();
        expect (f.page->categoryOf (0) == DrumCategory::HiHat && f.buttonNames() == juce::StringArray (hatCube));

        beginTest ("one that moves before its turn is analysed in its new place");
        const auto later = f.addSample ("later.wav", signals::hat()), laterPlace = f.folder.getChildFile ("elsewhere.wav");
        f.reopen();
        f.show ({ later });
        f.page->startProgressiveEqDividerLoading();
        expect (later.moveFileTo (laterPlace));
        f.page->followMovedFiles ({ { later, laterPlace } });
        f.finishWork();
        expect (f.page->categoryOf (0) == DrumCategory::HiHat && f.buttonNames() == juce::StringArray (hatCube));

        beginTest ("an analysis that was stopped out of view goes on when the page is back");
        f.show ({ f.zero, f.kick });
        f.page->startProgressiveEqDividerLoading();
        f.page->stopBackgroundWork();
        f.page->setVisible (false);
        f.finishWork();
        expect (f.buttonNames().isEmpty());

        f.page->setVisible (true);
        f.finishWork();
        expect (f.namesOnPage() == "kick.wav" && f.buttonNames() == juce::StringArray (kickCube));
    }
};

//==============================================================================
struct SampleBrowserClassifyTests : juce::UnitTest
{
    SampleBrowserClassifyTests() : UnitTest ("SampleBrowserClassify", "pages") {}

    void runTest() override
    {
        testSingleSamples();
        testSelection();
        testFolders();
        testSecondProgram();
        testRecolouring();
        testStoredText();
    }

    static int numStored() { return (int) StoredClassifications::load().samples.size(); }

    void testSingleSamples()
    {
        beginTest ("a category given by hand is taught, and outlasts a restart and the analysis");
        AnalysedBrowser f;
        const auto odd = f.addSample ("a|b%7C:3.wav");
        f.show ({ odd, f.kick });
        f.classify (odd, DrumCategory::Snare);
        f.classify (f.kick, DrumCategory::Snare);

        f.reopen();
        f.finishTraining();
        expectEquals (f.classifier.getCountsByTag()[ml::HitTag::S], 2);
        f.show ({ odd, f.kick });
        f.page->startProgressiveEqDividerLoading();
        f.finishWork();

        for (const auto& file : { odd, f.kick })
            expect (f.tileOf (file)->isManual_ && f.tileOf (file)->manualCategory_ == DrumCategory::Snare && f.colourOf (file) == "ff00ffff");

        withAppSettings ([this] (juce::PropertiesFile& settings) { expectEquals (settings.getValue ("sampleClassifications").retainCharacters ("|").length(), 1); });

        beginTest ("a reset brings the analysis colour back, also when that has yet to be found");
        f.page->markings_.forgetAnalysis (f.kick.getFullPathName());
        f.classify (f.kick, DrumCategory::Other);
        f.finishTraining();
        expect (! f.tileOf (f.kick)->isManual_ && f.colourOf (f.kick) == "ffff0000");
        expect (numStored() == 1 && f.classifier.getTrainingSampleCount() == 1);

        beginTest ("a user's category is told by the tile's colour");
        const UserCategory zap;
        f.tileOf (f.kick)->waveformColour_ = zap.values.color;
        f.classify (f.kick, DrumCategory::Custom);
        f.finishTraining();
        expectEquals (f.classifier.getCountsByCustomCategory()[zap.id.toString()], 1);
        f.clickFilter ("Z");
        expectEquals<juce::String> (f.namesOnPage(), "kick.wav");

        beginTest ("what the settings have forgotten doesn't come back with the next save");
        f.page->setFolderCategoryColor (f.folder.get(), juce::Colours::red);
        SampleBrowserPage::forgetManualClassifications();
        expect (! f.tileOf (f.kick)->isManual_ && f.colourOf (f.kick) == "ffff0000");
        f.page->saveClassifications();
        expect (numStored() == 0 && StoredClassifications::load().folderColours.empty());

        beginTest ("a save that fails is told");
        const FullDisk disk (0);
        f.page->setFolderCategoryColor (f.folder.get(), juce::Colours::red);
        f.page->saveClassifications();
        expect (f.page->messages.size() == 1 && f.page->messages[0].icon == juce::MessageBoxIconType::WarningIcon);
    }

    void testSelection()
    {
        beginTest ("the selection is classified under a window, whatever is listed by then");
        AnalysedBrowser f;
        f.page->classifySelectedSamples (DrumCategory::Tom, {});
        expect (f.page->progress == nullptr);

        f.page->pages_.selectedIndices_ = { 0, 1 };
        f.page->classifySelectedSamples (DrumCategory::Tom, {});
        expect (f.page->progressWindow != nullptr && f.page->progressTitle == "Classifying Samples");
        f.show ({ f.loop, f.kick });
        f.finishTraining();
        expect (f.page->progressWindow == nullptr && numStored() == 2 && f.classifier.getCountsByTag()[ml::HitTag::T] == 2);
        expect (f.colourOf (f.kick) == "ffffff00" && ! f.tileOf (f.loop)->isManual_);

        beginTest ("cancelling applies and teaches nothing");
        f.page->selectAllSamples();
        f.page->classifySelectedSamples (DrumCategory::Perc, {});
        f.page->progress->cancelled = true;
        f.finishTraining();
        expect (f.colourOf (f.kick) == "ffffff00" && numStored() == 2 && f.classifier.getTrainingSampleCount() == 2);

        beginTest ("Other returns the selection to the analysis");
        f.page->classifySelectedSamples (DrumCategory::Other, {});
        f.finishTraining();
        expect (f.colourOf (f.kick) == "ffff0000" && numStored() == 1 && f.classifier.getTrainingSampleCount() == 1);
    }

    void testFolders()
    {
        beginTest ("a folder is classified with all below it, and keeps its colour over a restart");
        AnalysedBrowser f;
        const UserCategory zap;
        const auto deep = f.addSample ("Kit/Deep/b.WAV");
        const auto kit = f.addSample ("Kit/a.wav").getParentDirectory();

        const auto coloursAtNextStart = [&]
        {
            f.finishTraining();
            f.reopen();
            f.show ({ deep });
            return (f.tileOf (deep)->isManual_ ? f.colourOf (deep) : "auto") + " " + f.page->markings_.getFolderColour (kit).toString();
        };

        f.page->classifyFolderSamples (kit, DrumCategory::Clap, {});
        expectEquals<juce::String> (coloursAtNextStart(), "ffff9966 ffff9966");
        expectEquals (numStored(), 2);

        f.page->classifyFolderAsCustom (kit, zap.values);
        expectEquals<juce::String> (coloursAtNextStart(), "ff123456 ff123456");
        expectEquals (f.classifier.getCountsByCustomCategory()[zap.id.toString()], 2);

        f.page->classifyFolderSamples (kit, DrumCategory::Other, {});
        expectEquals<juce::String> (coloursAtNextStart(), "auto 0");

        beginTest ("a folder without samples stays unmarked");
        kit.deleteRecursively();
        kit.createDirectory();
        f.page->classifyFolderSamples (kit, DrumCategory::Kick, {});
        f.finishWork();
        expect (f.page->progressWindow == nullptr && StoredClassifications::load().folderColours.empty());
    }

    void testSecondProgram()
    {
        beginTest ("a save neither drops what another program has classified nor brings back what it has reset");
        AnalysedBrowser f;
        f.classify (f.kick, DrumCategory::Tom);
        const StoredClassifications::Sample snare { DrumCategory::Snare, juce::Colours::cyan };
        StoredClassifications::save ({ { { f.kick.getFullPathName(), std::nullopt }, { f.loop.getFullPathName(), snare } }, { { "/drums", snare.colour } } });

        f.classify (f.hat, DrumCategory::Perc);
        const auto stored = StoredClassifications::load();
        expect (stored.samples.size() == 2 && stored.samples.count (f.loop.getFullPathName()) == 1 && stored.folderColours.size() == 1);

        f.page->loadClassifications();
        expect (! f.tileOf (f.kick)->isManual_ && f.tileOf (f.loop)->isManual_ && f.tileOf (f.hat)->isManual_);

        beginTest ("what another program has just classified follows a move, an export and a segmentation");
        const auto markElsewhere = [&] (const juce::File& file) { StoredClassifications::save ({ { { file.getFullPathName(), snare } }, {} }); };
        const auto isStoredAsSnare = [&] (const char* name)
        {
            f.finishWork();
            return StoredClassifications::load().samples[f.folder.getChildFile (name).getFullPathName()] == snare;
        };

        markElsewhere (f.kick);
        f.folder.getChildFile ("Moved").createDirectory();
        f.page->moveSamplesToFolder ({ f.page->indexOfFile (f.kick) }, f.folder.getChildFile ("Moved"));
        expect (isStoredAsSnare ("Moved/kick.wav") && ! isStoredAsSnare ("kick.wav"));

        markElsewhere (f.hat);
        f.page->pages_.selectedIndices_ = { f.page->indexOfFile (f.hat) };
        f.page->exportSelectionToLibrary ("Kit", f.folder.get());
        expect (isStoredAsSnare ("Kit/hat.wav"));

        markElsewhere (f.addSample ("Loose/kick.wav", signals::kick()));
        f.page->segmentFolderByCategory (f.folder.getChildFile ("Loose"));
        f.finishWork();
        f.page->answerConfirmation (true);
        expect (isStoredAsSnare ("Loose/Snares/Snares Sample 1.wav"));
    }

    void testRecolouring()
    {
        beginTest ("two user categories that swap colours keep their samples and folders, and take none of a built-in one");
        AnalysedBrowser f;
        const UserCategory zap;
        auto& manager = zap.manager;
        const auto pingId = manager.addCategory ("Ping", 1.0f, 2.0f, DrumMapping::getCategoryColour (DrumCategory::Tom), 2, "G", DrumCategory::Tom);
        const auto zapped = f.addSample ("Zaps/a.wav"), pinged = f.addSample ("Pings/b.wav"), tom = f.addSample ("Toms/c.wav");

        f.page->classifyFolderAsCustom (zapped.getParentDirectory(), zap.values);
        f.page->classifyFolderAsCustom (pinged.getParentDirectory(), *manager.getCategory (pingId));
        f.page->classifyFolderSamples (tom.getParentDirectory(), DrumCategory::Tom, {});
        f.finishTraining();
        f.show ({ zapped, pinged, tom });

        auto swapped = manager.getSnapshot();
        std::swap (swapped[0].color, swapped[1].color);
        const juce::ScopedValueSetter<decltype (manager.onColoursChanged)> wired (manager.onColoursChanged, SampleBrowserPage::recolourUserCategories);
        manager.replaceAll (swapped);

        for (int run = 0; run < 2; ++run)
        {
            juce::StringArray colours;

            for (const auto& file : { zapped, pinged, tom })
                colours.add (f.colourOf (file) + "/" + f.page->markings_.getFolderColour (file.getParentDirectory()).toString());

            expectEquals<juce::String> (colours.joinIntoString (" "), "ffffff00/ffffff00 ff123456/ff123456 ffffff00/ffffff00");
            f.reopen();
            f.show ({ zapped, pinged, tom });
        }

        manager.removeCategory (pingId);
    }

    void testStoredText()
    {
        beginTest ("entries are also read with bars between their fields; those that make no sense are skipped");
        const BrowserFixture f;

        withAppSettings ([] (juce::PropertiesFile& settings)
                         {
                             settings.setValue ("sampleClassifications", "|junk|/a:99:ff000000|/b:1:red|/c:ff000000|:1:ff000000|/d:e%7C.wav:10:00ff9966"
                                                                         "|/i.wav|10|ff9966|/j.wav|99|ff000000|/k.wav|1");
                             settings.setValue ("folderClassifications", "relative:ff000000|/f|/g:h:FF00FFFF|/l|ff00ffff");
                         });

        const auto stored = StoredClassifications::load();
        const StoredClassifications::Sample clap { DrumCategory::Clap, juce::Colour (0x00ff9966) };
        expect (stored.samples == std::map<juce::String, StoredClassifications::Sample> { { "/d:e|.wav", clap }, { "/i.wav", clap } });
        expect (stored.folderColours == std::map<juce::String, juce::Colour> { { "/g:h", juce::Colours::cyan }, { "/l", juce::Colours::cyan } });
    }
};

static SampleBrowserAnalysisTests sampleBrowserAnalysisTests;
static SampleBrowserClassifyTests sampleBrowserClassifyTests;

} // namespace kv5

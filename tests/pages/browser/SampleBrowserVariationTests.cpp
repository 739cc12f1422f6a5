#include "audio/AudioFormats.h"
#include "editor/MainComponent.h"
#include "pages/browser/variations/VariationOptionsDialog.h"
#include "support/BrowserFixture.h"
#include "support/FullDisk.h"
#include "support/VariationServices.h"

using namespace kv5;

struct SampleBrowserVariationTests : juce::UnitTest
{
    SampleBrowserVariationTests() : UnitTest ("SampleBrowserVariations", "pages") {}

    static juce::MemoryBlock bytesOf (const juce::File& file)
    {
        juce::MemoryBlock bytes;
        file.loadFileAsData (bytes);
        return bytes;
    }

    void runTest() override
    {
        BrowserFixture f;
        const VariationServices services (f.bus);
        const auto a = f.addSample ("a.wav"), b = f.addSample ("b.wav");
        const auto backup = f.folder.getChildFile ("b.wav.bak");
        const auto original = bytesOf (b);

        beginTest ("the options reach the settings file, the browser and the next request, but only with OK; those without effect are not offered, and kept");
        {
            auto earlier = VariationSettings::load();
            earlier.preserveADSR = earlier.toggles.dynamicNoise = false;
            expect (earlier.save());

            VariationOptionsDialog dialog;
            auto& engineBox = *findWidgets<juce::ComboBox> (dialog).front();
            expectEquals (engineBox.getText(), juce::String ("dynamic"));

            for (auto* toggle : findWidgets<juce::ToggleButton> (dialog))
                expect (! juce::StringArray { "", "Dynamic Noise", "Dynamic Time Stretch", "Creative Delay" }.contains (toggle->getTitle()), toggle->getButtonText());

            engineBox.setText ("power_synth", juce::dontSendNotification);
            findButton (dialog, "Swell").setToggleState (false, juce::dontSendNotification);
            f.click (findButton (dialog, "Cancel"));
            expect (VariationSettings::load().toggles.impactSwell);

            f.click (findButton (dialog, "OK"));
            const auto stored = VariationSettings::load();
            expect (stored.defaultEngine == "power_synth" && ! stored.toggles.impactSwell && stored.toggles.impactReverse);
            expect (! stored.preserveADSR && ! stored.toggles.dynamicNoise && stored.toggles.creativeDelay);
            expectEquals (services.service.engineForSample (5), stored.defaultEngine);
            expect (f.page->engines_.getEngine (0) == EngineColorManager::EngineType::PowerSynth);
        }

        beginTest ("only the newest request fills the grid, which lies clear of its sample's tile");
        f.show ({ a, b });
        f.page->toggleExpandFor (0);
        f.page->toggleExpandFor (1);
        auto tiles = waitForVariationTiles (*f.page);
        auto& grid = *findWidgets<VariationExpansionGrid> (*f.page).front();
        expectEquals ((int) tiles.size(), 10);
        expect (tiles.at (0)->getFile().getParentDirectory().getFileName().startsWith ("sample1_"));
        expect (f.page->isVariationGridOpen() && f.tileOf (a)->dimmed_ && f.tileOf (b)->recycleButton_.isVisible());
        expect (! tiles.at (0)->getScreenBounds().intersects (f.tileOf (b)->getScreenBounds()));

        beginTest ("without room for the backup the sample is not replaced, and keeps its edit");
        const auto session = kv4juce::MainComponent::getEditSessionFile (b.getFullPathName());
        expect (session.create());
        f.page->updateSampleAudio (1, signals::hat(), b.getFullPathName());
        expect (f.finishWork());

        {
            const FullDisk fullDisk (1000);
            clickToReplace (*tiles.at (0));
            expect (f.finishWork());
        }

        expect (f.page->messages.size() == 1 && bytesOf (b) == original && ! backup.exists());
        expect (f.page->shownFile (1) != b && session.exists());

        beginTest ("a replacement keeps the format, ends the edit with its session, and leaves the first original as a backup");
        for (auto* tile : { tiles.at (0), tiles.at (1) })
        {
            clickToReplace (*tile);
            expect (f.finishWork());
            expectEquals (openAudioFile (b)->lengthInSamples, openAudioFile (tile->getFile())->lengthInSamples);
            expect (openAudioFile (b)->bitsPerSample == 16 && f.page->shownFile (1) == b && bytesOf (backup) == original);
            expect (! session.exists());
        }

        beginTest ("a session whose edit the browser doesn't hold, as after a restart, outlives a replacement");
        expect (session.create());
        clickToReplace (*tiles.at (0));
        expect (f.finishWork() && session.exists());
        session.deleteFile();

        beginTest ("a variation plays from memory, and its loop ends when the grid closes");
        expect (pumpMessagesUntil ([&] { return grid.cache_.size() == 10; }));
        tiles.at (2)->getFile().deleteFile();
        f.click (f.page->previewLoopToggle_);
        clickToPlay (*tiles.at (2));
        expectGreaterThan (f.device.pump (256).getMagnitude (0, 256), 0.01f);

        f.page->toggleExpandFor (1);
        f.device.pump (1024);
        expectEquals (f.device.pump (256).getMagnitude (0, 256), 0.0f);
        expect (! f.page->isVariationGridOpen() && ! grid.isVisible() && ! f.tileOf (a)->dimmed_);

        beginTest ("a failure closes the grid and names the sample");
        a.deleteFile();
        f.page->expandAndGenerateFor (0);
        expect (pumpMessagesUntil ([&] { return ! f.page->isVariationGridOpen(); }));
        expectEquals (f.page->messages.back().text, juce::String ("a.wav: Input file not found"));

        beginTest ("the grid goes with its sample to another page when the analysis ends, and closes at a page turn");
        auto files = f.addSamples (20);
        files.push_back (f.addSample ("hat.wav", signals::hat()));
        f.show (files);
        f.page->toggleExpandFor (19);
        f.page->startProgressiveEqDividerLoading();
        expect (f.finishWork());
        expect (f.page->pages_.currentPage_ == 1 && f.page->isVariationGridOpen());

        f.click (f.page->prevPageButton_);
        expect (! f.page->isVariationGridOpen() && ! f.page->grid_.getTiles().getFirst()->dimmed_);
    }
};

static SampleBrowserVariationTests sampleBrowserVariationTests;

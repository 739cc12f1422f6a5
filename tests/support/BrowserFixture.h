#pragma once

#include "core/AppSettings.h"
#include "core/DataPaths.h"
#include "core/ServiceLocator.h"
#include "audio/AudioDeviceService.h"
#include "audio/AudioFileIO.h"
#include "audio/MidiMappingService.h"
#include "ui/ProgressWindow.h"
#include "classification/ml/DrumMLClassifier.h"
#include "sequencer/learn/PatternPreviewDialog.h"
#include "pages/browser/library/DroppableTreeView.h"
#include "pages/browser/tiles/SampleTile.h"
#include "pages/browser/SampleBrowserPage.h"
#include "support/FakeAudioDevice.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace kv5
{

/** The sample browser with its members laid open. It notes its boxes, menus, choosers and progress windows instead of showing them. */
class OpenBrowserPage : public SampleBrowserPage
{
public:
    using Page = SampleBrowserPage;

    using Page::batchLabel_, Page::selectionLabel_, Page::prevPageButton_, Page::nextPageButton_, Page::showSelectedButton_;
    using Page::libraryButton_, Page::homeButton_, Page::selectAllButton_, Page::clearAllButton_, Page::selectBySongButton_;
    using Page::exportSelectedButton_, Page::exportToLibraryButton_, Page::midiLearnOverlay_;
    using Page::previewLoopToggle_, Page::dawSyncToggle_;

    using Page::libraryMode_, Page::folderTreeView_, Page::folderTreeToggleButton_, Page::addFolderButton_;
    using Page::libraryFolders_, Page::folderListings_, Page::lastMoveTargetFolder_;

    using Page::files_, Page::edits_, Page::pages_, Page::songs_;
    using Page::gridViewport_, Page::grid_;

    using Page::markings_, Page::findStandIn, Page::eqDivider_, Page::refillChartFromCache;

    using Page::previewCache_, Page::playback_, Page::sound_, Page::checkSamplesInUse;

    using Page::engines_, Page::variations_, Page::sequencerHeight_, Page::stepSequencer_;
    using Page::listingWorker_, Page::analyser_, Page::learnWorker_, Page::fileWorker_;
    using Page::replaceListing, Page::followMovedFiles;

    struct Message
    {
        juce::MessageBoxIconType icon;
        juce::String title, text;
    };

    std::vector<Message> messages;

    juce::PopupMenu lastMenu;
    std::function<void (int)> answerMenu;

    juce::String chooserTitle;
    juce::File chooserStartFolder;
    std::function<void (const juce::File&)> answerChooser;

    juce::String question;
    std::function<void (const juce::String&)> answerName;
    std::function<void (bool)> answerConfirmation;

    juce::String progressTitle;
    std::shared_ptr<JobProgress> progress;
    SafePointer<Component> progressWindow;

    std::unique_ptr<PatternPreviewDialog> learnDialog;

    /** The texts of the last menu's items, those of sub-menus among them. */
    juce::StringArray getMenuTexts() const
    {
        juce::StringArray texts;

        for (juce::PopupMenu::MenuItemIterator items (lastMenu, true); items.next();)
            if (! items.getItem().isSeparator)
                texts.add (items.getItem().text);

        return texts;
    }

    /** False when the last menu has no such item. */
    bool chooseFromMenu (const juce::String& text)
    {
        for (juce::PopupMenu::MenuItemIterator items (lastMenu, true); items.next();)
        {
            if (items.getItem().text == text)
            {
                std::exchange (answerMenu, nullptr) (items.getItem().itemID);
                return true;
            }
        }

        return false;
    }

private:
    void showMessage (juce::MessageBoxIconType icon, const juce::String& title, const juce::String& text) override
    {
        messages.push_back ({ icon, title, text });
    }

    void showMenu (juce::PopupMenu menu, const juce::PopupMenu::Options&, std::function<void (int)> onChosen) override
    {
        lastMenu = std::move (menu);
        answerMenu = std::move (onChosen);
    }

    void chooseFolder (const juce::String& title, const juce::File& startFolder, std::function<void (const juce::File&)> onChosen) override
    {
        chooserTitle = title;
        chooserStartFolder = startFolder;
        answerChooser = std::move (onChosen);
    }

    void askForName (const TextQuestion& asked, std::function<void (const juce::String&)> onEntered) override
    {
        question = asked.message;
        answerName = std::move (onEntered);
    }

    void askToContinue (const juce::String&, const juce::String& text, std::function<void (bool)> onAnswer) override
    {
        question = text;
        answerConfirmation = std::move (onAnswer);
    }

    std::unique_ptr<Component> showProgress (const juce::String& title, std::shared_ptr<JobProgress> progressOfJob) override
    {
        auto window = std::make_unique<Component>();
        progressTitle = title;
        progress = std::move (progressOfJob);
        progressWindow = window.get();
        return window;
    }

    void showLearnDialog (std::unique_ptr<PatternPreviewDialog> dialog) override { learnDialog = std::move (dialog); }
};

/** As the analysis of a sample of that kind. */
inline SampleAnalysis analysisOf (DrumAnalyzer::DrumSubType subType)
{
    SampleAnalysis analysis;
    analysis.subType = subType;
    return analysis;
}

//==============================================================================
/** A sample browser, 1200 by 800 in size, over a bus, a sampler, an output without hardware and a folder of its own.
    The browser's settings and caches, and what it taught the classifier, are wiped before and after.
*/
class BrowserFixture
{
public:
    BrowserFixture()
    {
        wipeStores();
        ServiceLocator::bus_ = &bus;
        ServiceLocator::registry_ = &registry;

        auto audio = std::make_unique<AudioDeviceService>();
        audio->getDeviceManager().addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&device));
        registry.registerService ("audio", std::move (audio));
        registry.registerService ("midi_mapping", std::unique_ptr<IService> (&midi));
        registry.initialiseAll();
        reopen();
    }

    ~BrowserFixture()
    {
        page.reset();
        registry.shutdownAll();
        ServiceLocator::bus_ = nullptr;
        ServiceLocator::registry_ = nullptr;
        wipeStores();
    }

    /** A new page, as at the next start of the program. */
    void reopen()
    {
        page.reset();
        page = std::make_unique<OpenBrowserPage>();
        page->setSize (1200, 800);
        page->setVisible (true);
    }

    /** Writes a 16-bit WAV file below the folder; the name may lead through sub-folders. */
    juce::File addSample (const juce::String& name, const juce::AudioBuffer<float>& audio = shortKick()) const
    {
        const auto file = folder.getChildFile (name);
        file.getParentDirectory().createDirectory();
        writeWav (file, audio, 0, audio.getNumSamples(), signals::sampleRate, 16, audio.getNumChannels());
        return file;
    }

    /** "<prefix>000.wav", "<prefix>001.wav" and so on. */
    std::vector<juce::File> addSamples (int count, const juce::String& prefix = "sample_") const
    {
        std::vector<juce::File> files;
        const auto audio = shortKick();

        for (int i = 0; i < count; ++i)
            files.push_back (addSample (prefix + juce::String (i).paddedLeft ('0', 3) + ".wav", audio));

        return files;
    }

    /** Loads the folder, or one below it, and waits for its tiles. The analysis begins a moment later. */
    bool load (const juce::String& subfolder = {})
    {
        page->loadFolder (folder.getChildFile (subfolder), true);
        return waitForGrid();
    }

    bool waitForGrid()
    {
        auto isReady = false;
        page->onGridReady = [&isReady] { isReady = true; };
        pumpMessagesUntil ([&isReady] { return isReady; });
        page->onGridReady = nullptr;
        return isReady;
    }

    /** Waits until the page's workers have ended all their jobs and their results have arrived. */
    bool finishWork()
    {
        const auto isIdle = [this]
        {
            return ! (page->listingWorker_.isBusy() || page->analyser_.isBusy() || page->fileWorker_.isBusy()
                      || page->learnWorker_.isBusy());
        };

        // Twice in a row, because a result may start the next job.
        return pumpMessagesUntil ([&] { return isIdle() && deliverPostedMessages() && isIdle() && deliverPostedMessages() && isIdle(); });
    }

    /** Lists the files and builds their tiles, with no analysis to change colours or order behind a test's back. */
    void show (const std::vector<juce::File>& files)
    {
        page->replaceListing ({ files.data(), (int) files.size() });
        page->refreshGrid();
    }

    /** Gives the sample an edit of 100 silent frames and returns the file that stands in for it. */
    juce::File edit (const juce::File& sample)
    {
        page->updateSampleAudio (-1, juce::AudioBuffer<float> (1, 100), sample.getFullPathName());
        finishWork();
        return page->shownVersionOf (sample);
    }

    /** Null when the sample isn't on the current page. */
    SampleBrowserPage::Tile* tileOf (const juce::File& file) const { return page->findTileForIndex (page->indexOfFile (file)); }

    /** The names of the files on the current page, sorted and joined by spaces. */
    juce::String namesOnPage() const
    {
        juce::StringArray names;

        for (const auto* tile : page->grid_.getTiles())
            names.add (tile->file_.getFileName());

        names.sort (true);
        return names.joinIntoString (" ");
    }

    /** As a click does, but at once. */
    static void click (juce::Button& button)
    {
        if (button.getClickingTogglesState())
            button.setToggleState (! button.getToggleState(), juce::dontSendNotification);

        juce::NullCheckedInvocation::invoke (std::function (button.onClick));
    }

    static juce::AudioBuffer<float> shortKick()
    {
        auto audio = signals::kick();
        audio.setSize (1, 2205, true);
        return audio;
    }

    const TemporaryFolder folder;
    EventBus bus;
    ServiceRegistry registry; // owns the two below
    FakeDeviceType& device = *new FakeDeviceType ({ "Speakers" });
    MidiMappingService& midi = *new MidiMappingService (bus);
    std::unique_ptr<OpenBrowserPage> page;

private:
    static void wipeStores()
    {
        withAppSettings ([] (juce::PropertiesFile& settings)
                         {
                             for (const auto* key : { "libraryFolders", "sampleClassifications", "folderClassifications", "variationDefaultEngine" })
                                 settings.removeValue (key);
                         });

        DataPaths::getUserDataDirectory().getChildFile ("cache").deleteRecursively();

        auto& classifier = ml::DrumMLClassifier::getInstance();
        pumpMessagesUntil ([&classifier] { return classifier.getNumPendingJobs() == 0; });
        classifier.clearTrainingData();
    }
};

} // namespace kv5

#pragma once

#include "analysis/BeatAnalysisService.h"
#include "app/RootComponent.h"
#include "audio/AudioDeviceService.h"
#include "audio/AudioFileIO.h"
#include "audio/MidiMappingService.h"
#include "core/SafeFiles.h"
#include "core/ServiceLocator.h"
#include "separation/SModeService.h"
#include "support/FakeAudioDevice.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/StandInModel.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace kv5
{

/** The window's content, which notes its boxes and its chooser instead of showing them. */
class OpenRoot : public RootComponent
{
public:
    juce::StringArray boxes; ///< "<title>: <text>"
    std::function<void (const juce::Array<juce::File>&)> answerChooser;

private:
    void showMessage (juce::MessageBoxIconType, const juce::String& title, const juce::String& text) override { boxes.add (title + ": " + text); }
    void showSongChooser (std::function<void (const juce::Array<juce::File>&)> onAnswer) override { answerChooser = std::move (onAnswer); }
};

/** The window's content over the real services and an output without hardware, on a machine that has no model and
    has seen no song. What it leaves in the user's folders is wiped.
*/
class WindowFixture : private juce::ComponentListener
{
public:
    WindowFixture()
    {
        wipeStores();

        auto audio = std::make_unique<AudioDeviceService>();
        audio->getDeviceManager().addAudioDeviceType (std::unique_ptr<juce::AudioIODeviceType> (&device));
        registry.registerService ("audio", std::move (audio));
        registry.registerService ("midi_mapping", std::unique_ptr<IService> (&midi));
        registry.registerService ("smode", std::unique_ptr<IService> (&smode));
        registry.registerService ("beatAnalysis", std::make_unique<BeatAnalysisService> (bus));
        registry.registerService ("processing.coordinator", std::make_unique<ProcessingCoordinatorService> (bus));
        registry.initialiseAll();
        reopen();
    }

    ~WindowFixture() override
    {
        if (root != nullptr)
            page<InitialPage>().selectProcessMode (InitialPage::FullSong);

        root.reset();
        registry.shutdownAll();
        wipeStores();
    }

    /** New content over the same services, as a plug-in host builds it. */
    void reopen()
    {
        root.reset();
        root = std::make_unique<OpenRoot>();
        root->setSize (1100, 750);
        root->attachBus();
        pagesShown = juce::String (root->getCurrentPage());

        for (auto* child : page<InitialPage>().getParentComponent()->getChildren())
            child->addComponentListener (this);
    }

    template <class Page>
    Page& page() const { return *findWidgets<Page> (*root).front(); }

    /** Twenty seconds of hits at 128 BPM, or their beginning, in stereo; the name may lead through sub-folders. */
    juce::File addSong (const juce::String& name, double seconds = 20.0, float gain = 1.0f) const
    {
        const auto beats = signals::beats128();
        juce::AudioBuffer<float> song (2, (int) (seconds * signals::sampleRate));

        for (int channel = 0; channel < 2; ++channel)
            song.copyFrom (channel, 0, beats.getReadPointer (0), song.getNumSamples(), gain);

        const auto file = folder.getChildFile (name);
        file.getParentDirectory().createDirectory();
        writeWav (file, song, 0, song.getNumSamples(), signals::sampleRate, 16, 2);
        return file;
    }

    void drop (InitialPage::ProcessMode mode, const std::vector<juce::File>& files)
    {
        juce::StringArray paths;

        for (const auto& file : files)
            paths.add (file.getFullPathName());

        page<InitialPage>().selectProcessMode (mode);
        root->filesDropped (paths, 0, 0);
    }

    /** Long enough for a whole song under the sanitizers. */
    static bool waitUntil (const std::function<bool()>& condition) { return pumpMessagesUntil (condition, 120000); }
    bool waitForPage (int index) { return waitUntil ([&] { return root->getCurrentPage() == index; }); }

    /** Waits until the browser is in view with the tiles of a job. */
    bool waitForSlices()
    {
        auto& browser = page<SampleBrowserPage>();
        return waitUntil ([&] { return browser.isVisible() && browser.getCurrentFolder().isDirectory() && browser.onGridReady == nullptr; });
    }

    /** The names in the browser's folder that match the wildcard, sorted. */
    juce::StringArray slices (const juce::String& wildcard = "*") const
    {
        juce::StringArray names;

        for (const auto& file : listFiles (page<SampleBrowserPage>().getCurrentFolder(), { "wav" }, false))
            if (file.getFileName().matchesWildcard (wildcard, false))
                names.add (file.getFileName());

        return names;
    }

    const TemporaryFolder folder;
    EventBus bus;
    ServiceRegistry registry; // owns the three below
    FakeDeviceType& device = *new FakeDeviceType ({ "Speakers" });
    MidiMappingService& midi = *new MidiMappingService (bus);
    SModeService& smode = *new SModeService (bus);
    juce::String pagesShown; ///< Their indices in the order of their showing: "0 2 1".
    std::unique_ptr<OpenRoot> root;

private:
    void componentVisibilityChanged (juce::Component& shown) override
    {
        if (shown.isVisible())
            pagesShown << " " << root->getCurrentPage();
    }

    static void wipeStores()
    {
        ServiceLocator::uiState_ = {};
        getLogDirectory().getChildFile ("kv5_separation.log").deleteFile();

        for (const auto* name : { "models", "stem_cache", "tempo_cache", "cache" })
            DataPaths::getUserDataDirectory().getChildFile (name).deleteRecursively();
    }

    const juce::ScopedValueSetter<EventBus*> busInUse { ServiceLocator::bus_, &bus };
    const juce::ScopedValueSetter<ServiceRegistry*> registryInUse { ServiceLocator::registry_, &registry };
};

} // namespace kv5

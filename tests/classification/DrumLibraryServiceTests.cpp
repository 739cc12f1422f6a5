#include "classification/DrumLibraryService.h"
#include "classification/SpotlightBrowser.h"
#include "core/TemporaryHome.h"

namespace kv5
{

struct DrumLibraryServiceTests : juce::UnitTest
{
    DrumLibraryServiceTests() : UnitTest ("DrumLibraryService", "classification") {}

    void runTest() override
    {
        const juce::ScopedValueSetter noIndex (SpotlightBrowser::sSearchTool, juce::File());
        const TemporaryHome home;

        const auto builtIn = home.getChildFile ("Music/Samples");
        const auto own = home.getChildFile ("Breaks");

        for (const auto* path : { "Music/Samples/kick.wav", "Breaks/a.flac", "Breaks/b.ogg", "Breaks/notes.txt", "Breaks/deep/c.wav" })
            home.getChildFile (path).create();

        EventBus bus;
        DrumLibraryService service (bus);

        beginTest ("the first start lists the usual folders that exist, and keeps a file it can't understand");
        service.getConfigFile().replaceWithText ("[1]");
        service.initialise();
        expect (service.getRootFolders() == std::vector { builtIn });

        const auto copies = service.getConfigFile().getParentDirectory().findChildFiles (juce::File::findFiles, false, "*.unreadable-*");
        expect (copies.size() == 1 && copies[0].loadFileAsString() == "[1]");

        beginTest ("only real changes are announced, to handlers that may ask the service");
        std::vector<size_t> announcedSizes;
        bus.subscribe ("drumLibrary.changed", [&] (const juce::var&) { announcedSizes.push_back (service.getRootFolders().size()); });

        expect (service.addLibraryFolder (own, "First") && service.removeLibraryFolder (own) && service.addLibraryFolder (own, {}));
        expect (! service.addLibraryFolder (own, {}) && ! service.addLibraryFolder (own.getChildFile ("a.flac"), {}));
        expect (! service.removeLibraryFolder (builtIn) && ! service.removeLibraryFolder (home.get()));

        own.getChildFile ("new.mp3").create();
        service.refreshSampleCounts();
        expect (announcedSizes == std::vector<size_t> { 2, 1, 2, 2 });

        beginTest ("the list survives a restart, without the folders that are gone");
        service.shutdown();
        builtIn.deleteRecursively();
        expect (service.hasFolder (builtIn) && service.getRootFolders() == std::vector { own });

        DrumLibraryService restarted (bus);
        restarted.initialise();
        const auto folders = restarted.getLibraryFolders();
        expect (folders.size() == 1 && folders[0].name == "Breaks" && ! folders[0].isBuiltIn && folders[0].sampleCount == 3);

        beginTest ("a folder that was absent for a run is listed again when it is back");
        restarted.shutdown();
        builtIn.createDirectory();
        expect (restarted.load() && restarted.getRootFolders() == std::vector { own, builtIn });
        expect (! restarted.getConfigFile().loadFileAsString().containsChar ('\n'));
    }
};

static DrumLibraryServiceTests drumLibraryServiceTests;

} // namespace kv5

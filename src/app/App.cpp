#include "app/App.h"
#include "app/DesktopScale.h"
#include "app/TypedAccents.h"
#include "analysis/BeatAnalysisService.h"
#include "core/DataPaths.h"
#include "core/MultiLogger.h"
#include "core/RelayLogger.h"
#include "core/SafeFiles.h"
#include "core/TemporaryHome.h"
#include "core/Text.h"
#include "core/UnitTestRun.h"
#include "audio/AudioDeviceService.h"
#include "audio/MidiMappingService.h"
#include "classification/CustomCategoryManager.h"
#include "classification/ml/DrumMLClassifier.h"
#include "community/account/AccountSession.h"
#include "community/chat/ChatService.h"
#include "community/mentor/MentorService.h"
#include "community/UpdateCheckService.h"
#include "pages/browser/SampleBrowserPage.h"
#include "processing/ProcessingCoordinatorService.h"
#include "separation/FullSongSeparationService.h"
#include "separation/SModeService.h"
#include "ui/SaveWarning.h"
#include "variations/GeneratorService.h"
#include "variations/VariationService.h"

#include <csignal>
#include <iostream>

namespace kv5
{

static void log (const juce::String& message)
{
    juce::Logger::writeToLog (message);
}

/** Tells the plug-in build, which lives elsewhere, where the shipped folders are. */
static void writePortablePointer()
{
    const auto folder = DataPaths::getExecutableFile().getParentDirectory();
    const auto holds = [&folder] (const char* name) { return folder.getChildFile (name).isDirectory(); };

    if (! holds ("python") && ! holds ("models") && ! holds ("data"))
    {
        log ("[App] Exe has no portable siblings (python/models/data) - skipping VST3 pointer write");
        return;
    }

    const auto pointer = DataPaths::getUserDataDirectory().getChildFile ("portable_root.txt");

    if (saveTextSafely (pointer, folder.getFullPathName()))
        log ("[App] Wrote VST3 portable pointer: " + pointer.getFullPathName() + " -> " + folder.getFullPathName());
    else
        log ("[App] WARNING: failed to write VST3 portable pointer at " + pointer.getFullPathName());
}

static bool unitTestsRequested()
{
    const auto value = juce::SystemStats::getEnvironmentVariable ("KV5_RUN_TESTS", {});
    return value == "1" || value.equalsIgnoreCase ("true");
}

/** Slices lie in the temporary folder until they are exported. Linux's usual one is emptied at every start of the computer, often lies in
    memory, and is everybody's: nobody else could write into the folders that the first user's program has made there.
*/
static void useOwnTemporaryFolder()
{
#if JUCE_LINUX
    if (const juce::File folder ("~/.cache/Korvane5"); folder.createDirectory())
        setenv ("TMPDIR", folder.getFullPathName().toRawUTF8(), false);
#elif JUCE_MAC
    // Newer versions of JUCE follow the variable, which names a folder that macOS clears of files unused for three days. Older ones are in this one.
    setenv ("TMPDIR", juce::File ("~/Library/Caches").getFullPathName().toRawUTF8(), true);
#endif
}

/** JUCE 8 may take over the system's locale when it draws text. In most, numbers then get a comma, and in a Turkish one "KICK" is not "kick". */
static void keepPlainNumbersAndLetters()
{
#if JUCE_LINUX && JUCE_MAJOR_VERSION == 8
    setenv ("LC_NUMERIC", "C.UTF-8", true);

    // Others than Turks keep their letters: file choosers inherit the variables, and a Brazilian's would make "ć" of an accent and "c".
    setlocale (LC_CTYPE, "");
    if (juce::CharacterFunctions::toUpperCase ('i') != 'I')
    {
        unsetenv ("LC_ALL"); // it would prevail
        setenv ("LC_CTYPE", "C.UTF-8", true);
    }
    setlocale (LC_CTYPE, "C");
#endif
}

/** The framework does so at Ctrl-C alone. These come when the user logs out, shuts the computer down or closes the terminal. */
static void quitInOrderWhenToldToEnd()
{
#if JUCE_LINUX
    for (const auto request : { SIGTERM, SIGHUP })
        if (std::signal (request, [] (int) { std::raise (SIGINT); }) == SIG_IGN)
            std::signal (request, SIG_IGN); // as nohup wants it

    std::signal (SIGPIPE, [] (int) {}); // a "tee" that keeps the output ends with the terminal, before the program does
#endif
}

void App::initialise (const juce::String&)
{
    keepPlainNumbersAndLetters();
    useOwnTemporaryFolder();
    startEarlyLog();
    writePortablePointer();

    log ("???? [App] initialise() ENTER");
    log ("???? [App] Working directory: " + juce::File::getCurrentWorkingDirectory().getFullPathName());

    createServices();

    log (utf8 ("🎵 [App] Initialising all services"));
    registry->initialiseAll();

    if (unitTestsRequested())
    {
        log ("?? [App] KV5_RUN_TESTS detected; executing unit tests");
        setApplicationReturnValue (passesUnitTests() ? 0 : 1);
        systemRequestedQuit();
        return;
    }

    log ("?? [App] All services initialized successfully");
    log ("?? [App] Pre-warming CustomCategoryManager");
    CustomCategoryManager::getInstance().onSaveFailed = warnOfFailedSave;
    CustomCategoryManager::getInstance().onColoursChanged = SampleBrowserPage::recolourUserCategories;
    CustomCategoryManager::getInstance().findSampleColours = StoredClassifications::findUserColours;
    log ("?? [App] CustomCategoryManager ready");

    // The framework would crash on its first use of the display.
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
    {
        quitWithError ("Korvane needs a display, and none could be opened.");
        return;
    }

    followDesktopScale();
    joinTypedAccents();
    quitInOrderWhenToldToEnd(); // not before: a start may wait for the sound server, and nothing is at stake yet
    log ("?? [App] Creating MainWindow");
    mainWindow = std::make_unique<MainWindow> ("Korvane");
    juce::Process::makeForegroundProcess(); // else a Mac may leave it behind the terminal that it was started from
    log ("???? [App] initialise() SUCCESS");
}

void App::systemRequestedQuit()
{
    if (mainWindow != nullptr)
        mainWindow->closeButtonPressed();
    else
        quit();
}

void App::quitWithError (const juce::String& reason)
{
    log ("[App] " + reason);
    std::cerr << reason << std::endl;
    setApplicationReturnValue (1);
    quit();
}

bool App::passesUnitTests()
{
    const juce::ScopedValueSetter<bool> testing (isTesting, true);
    const juce::ScopedValueSetter<ServiceRegistry*> noRegistry (ServiceLocator::registry_, nullptr);
    const juce::ScopedValueSetter<EventBus*> noBus (ServiceLocator::bus_, nullptr);
    const TemporaryHome home;

    const auto outcome = runUnitTests ({}, [this] (const juce::String& line)
                                       {
                                           earlyLogger->logMessage (line);
                                           std::cout << line << std::endl;
                                       });
    useEarlyLogger(); // tests of the window's logger have replaced it
    return outcome.numFailed == 0;
}

void App::startEarlyLog()
{
    earlyLogger = MultiLogger::beginConsoleLog ("[KV5] Early startup");
    useEarlyLogger();
    log ("[App] Logging initialized at: " + earlyLogger->getLogFile().getFullPathName());
}

void App::useEarlyLogger()
{
    RelayLogger::shared().setTarget ([logger = earlyLogger.get()] (const juce::String& message) { logger->logMessage (message); });
}

void App::createServices()
{
    log (utf8 ("🎵 [App] Creating ServiceRegistry"));
    registry = std::make_unique<ServiceRegistry>();
    log (utf8 ("🎵 [App] ServiceRegistry created successfully"));

    ServiceLocator::registry_ = registry.get();
    ServiceLocator::bus_ = &bus;

    registry->registerService ("account", std::make_unique<AccountSession>());

    log ("???? [App] Registering AudioDeviceService");
    registry->registerService ("audio", std::make_unique<AudioDeviceService>());
    log ("???? [App] AudioDeviceService registered successfully");

    log ("???? [App] Registering ProcessingCoordinatorService");
    registry->registerService ("processing.coordinator", std::make_unique<ProcessingCoordinatorService> (bus));
    log ("???? [App] ProcessingCoordinatorService registered successfully");

    log ("???? [App] Registering variation services");
    auto generator = std::make_unique<GeneratorService> (bus);
    auto variation = std::make_unique<VariationService> (bus, generator.get());
    registry->registerService ("variation.generator", std::move (generator));
    registry->registerService ("variation", std::move (variation));

    log ("???? [App] Registering ChatService");
    registry->registerService ("chat", std::make_unique<ChatService> (bus));

    log ("[App] Registering UpdateCheckService");
    registry->registerService ("update_checker", std::make_unique<UpdateCheckService> (bus));

    log ("[App] Registering MidiMappingService");
    auto midiMapping = std::make_unique<MidiMappingService>();
    midiMapping->busPtr_ = &bus;
    registry->registerService ("midi_mapping", std::move (midiMapping));
    log ("[App] MidiMappingService registered");

    log ("[App] Registering SModeService");
    registry->registerService ("smode", std::make_unique<SModeService> (bus));
    log ("[App] SModeService registered");

    log ("[App] Registering FullSongSeparationService");
    registry->registerService ("fullSong.separation", std::make_unique<FullSongSeparationService> (bus));
    log ("[App] FullSongSeparationService registered");

    log ("[App] Registering BeatAnalysisService");
    registry->registerService ("beatAnalysis", std::make_unique<BeatAnalysisService> (bus));
    log ("[App] BeatAnalysisService registered");

    log (utf8 ("🎓 [App] Registering MentorService"));
    registerMentorModule (*registry, bus);
    log (utf8 ("🎓 [App] MentorService registered"));

    connectMidi();
}

void App::connectMidi()
{
    auto* const audio = dynamic_cast<AudioDeviceService*> (registry->get ("audio"));
    auto* const midiMapping = dynamic_cast<MidiMappingService*> (registry->get ("midi_mapping"));

    if (audio == nullptr || midiMapping == nullptr)
        return;

    midiMapping->connectToDeviceManager (&audio->getDeviceManager());
    log ("[App] MidiMappingService connected to AudioDeviceManager (MIDI + audio output)");
}

void App::shutdown()
{
    log ("[App] shutdown() ENTER");

    try
    {
        log ("[App] Destroying MainWindow");
        mainWindow.reset();
        ml::DrumMLClassifier::stopBackgroundWork(); // after the pages, whose workers may still be making the classifier
        destroyServices();
        log ("[App] shutdown() SUCCESS");
    }
    catch (const std::exception& e)
    {
        log ("[App] EXCEPTION in shutdown(): " + utf8 (e.what()));
    }
    catch (...)
    {
        log ("[App] UNKNOWN EXCEPTION in shutdown()");
    }

    ServiceLocator::registry_ = nullptr;
    ServiceLocator::bus_ = nullptr;

    RelayLogger::shared().setTarget (nullptr);
    earlyLogger.reset();
}

void App::destroyServices()
{
    if (registry == nullptr)
        return;

    log ("[App] Shutting down all services");
    registry->shutdownAll();

    ServiceLocator::registry_ = nullptr;
    ServiceLocator::bus_ = nullptr;
    registry.reset();
}

} // namespace kv5

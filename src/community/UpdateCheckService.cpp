#include "community/UpdateCheckService.h"
#include "core/AppSettings.h"

namespace kv5
{

static constexpr int checkDelayMs = 5000;
static constexpr auto dismissedVersionKey = "dismissed_version";

static void log (const juce::String& message)
{
    juce::Logger::writeToLog ("[UpdateCheckService] " + message);
}

UpdateCheckService::UpdateCheckService (EventBus&)
    : preferences (propertiesFileOptions (".update_prefs"))
{
    log ("=== Constructor START ===");
    log ("  PropertiesFile created at: " + preferences.getFile().getFullPathName());
    log ("=== Constructor END ===");
}

UpdateCheckService::~UpdateCheckService()
{
    log ("=== Destructor ===");
}

void UpdateCheckService::initialise()
{
    log ("=== initialise START ===");
    log ("  Scheduling update check in " + juce::String (checkDelayMs) + " ms");
    startTimer (checkDelayMs);
    log ("=== initialise END ===");
}

void UpdateCheckService::shutdown()
{
    log ("=== shutdown START ===");
    stopTimer();
    log ("=== shutdown END ===");
}

void UpdateCheckService::timerCallback()
{
    stopTimer(); // one check a run
}

bool UpdateCheckService::wasDismissed (const std::string& version) const
{
    return preferences.getValue (dismissedVersionKey).toStdString() == version;
}

void UpdateCheckService::dismissVersion (const std::string& version)
{
    preferences.setValue (dismissedVersionKey, juce::String (juce::CharPointer_UTF8 (version.c_str())));

    if (preferences.saveIfNeeded())
        log ("  Dismissed version: " + preferences.getValue (dismissedVersionKey));
    else
        log ("  ERROR: Could not save " + preferences.getFile().getFullPathName());
}

} // namespace kv5

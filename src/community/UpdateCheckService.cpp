#include "community/UpdateCheckService.h"
#include "community/Endpoints.h"
#include "community/HttpRequest.h"
#include "core/AppSettings.h"
#include "core/Json.h"

namespace kv5
{

static constexpr int checkDelayMs = 5000;
static constexpr int requestTimeoutMs = 8000;
static constexpr auto dismissedVersionKey = "dismissed_version";

static void log (const juce::String& message)
{
    juce::Logger::writeToLog ("[UpdateCheckService] " + message);
}

/** Major, minor and patch, read up to the first character that is neither digit nor dot. */
static std::array<juce::int64, 3> readVersion (const std::string& text)
{
    constexpr juce::int64 largestComponent = 999999999;
    std::array<juce::int64, 3> components {};
    size_t index = 0;

    for (const auto character : text.substr (0, text.find_first_not_of ("0123456789.")))
    {
        if (character != '.')
            components[index] = std::min (components[index] * 10 + (character - '0'), largestComponent);
        else if (++index == components.size())
            break;
    }

    return components;
}

static void applyVersionRule (UpdateCheckService::UpdateInfo& info)
{
    if (! info.updateAvailable || info.latestVersion.empty() || info.currentVersion.empty()
        || readVersion (info.currentVersion) < readVersion (info.latestVersion))
        return;

    log ("  Client-side override: current " + info.currentVersion + " >= latest " + info.latestVersion + " — forcing update_available=false");
    info.updateAvailable = false;
}

UpdateCheckService::UpdateCheckService (EventBus& eventBus)
    : bus (eventBus), preferences (propertiesFileOptions (".update_prefs"))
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
    checker.reset();
    log ("=== shutdown END ===");
}

void UpdateCheckService::timerCallback()
{
    log ("=== timerCallback START ===");
    stopTimer(); // one check a run

    updateInfo.currentVersion = KORVANE_VERSION;
    checker.emplace ("UpdateCheck");
    checker->add ([this, known = updateInfo] (const Worker::Job& job)
                  {
                      log ("  Background thread started for performCheck()");
                      performCheck (job, known);
                  });

    log ("=== timerCallback END ===");
}

void UpdateCheckService::performCheck (const Worker::Job& job, const UpdateInfo& known)
{
    log ("=== performCheck START ===");
    log ("  currentVersion: " + known.currentVersion);

    const auto address = Endpoints::updateCheck() + "?current_version=" + juce::String (known.currentVersion) + "&product=korvane";
    log ("  Request URL: " + address);
    const auto response = HttpRequest (address).withTimeout (requestTimeoutMs).send (job.stopCheck());

    if (! response.arrived())
    {
        log ("ERROR: Failed to create input stream (network unavailable or server unreachable)");
        log ("=== performCheck END (network failure) ===");
        return;
    }

    const auto body = response.text();
    log ("  Response length: " + juce::String (body.length()));
    log ("  Response body (first 500 chars): " + body.substring (0, 500));

    job.post ([this, outcome = parseResponse (body, known)] { publishOutcome (outcome); });
    log ("=== performCheck END ===");
}

UpdateCheckService::UpdateInfo UpdateCheckService::parseResponse (const juce::String& body, UpdateInfo info)
{
    log ("=== parseResponse START ===");
    const auto answer = parseJson (body);

    if (answer.isVoid())
    {
        log ("ERROR: JSON parse returned void");
        return info;
    }

    const auto readText = [&answer] (const char* key, std::string& field)
    {
        if (answer.hasProperty (key))
            field = answer[key].toString().toStdString();
    };

    info.wasAnswered = answer.hasProperty ("update_available");
    info.updateAvailable = answer.getProperty ("update_available", info.updateAvailable);
    readText ("latest_version", info.latestVersion);
    applyVersionRule (info);
    readText ("download_url", info.downloadUrl);
    readText ("release_date", info.releaseDate);

    if (answer.hasProperty ("changes"))
        info.changes.clear();

    for (const auto& change : jsonElements (answer["changes"]))
        info.changes.push_back (change.toString().toStdString());

    log (juce::String ("  updateAvailable: ") + (info.updateAvailable ? "true" : "false"));
    log ("  latestVersion: " + info.latestVersion);
    log ("=== parseResponse END ===");
    return info;
}

void UpdateCheckService::publishOutcome (const UpdateInfo& outcome)
{
    log ("=== Publishing events on message thread ===");
    updateInfo = outcome;

    if (outcome.updateAvailable)
    {
        juce::StringArray changes;

        for (const auto& change : outcome.changes)
            changes.add (change);

        log ("  Publishing 'update.available'");
        bus.publish ("update.available", makePayload ({ { "version", juce::String (outcome.latestVersion) },
                                                        { "downloadUrl", juce::String (outcome.downloadUrl) },
                                                        { "releaseDate", juce::String (outcome.releaseDate) },
                                                        { "changes", changes.joinIntoString ("\n") } }));
    }

    log ("=== Event publishing complete ===");
}

bool UpdateCheckService::wasDismissed (const std::string& version) const
{
    return preferences.getValue (dismissedVersionKey).toStdString() == version;
}

void UpdateCheckService::dismissVersion (const std::string& version)
{
    preferences.setValue (dismissedVersionKey, juce::String (juce::CharPointer_UTF8 (version.c_str())));

    if (saveSettings (preferences))
        log ("  Dismissed version: " + preferences.getValue (dismissedVersionKey));
    else
        log ("  ERROR: Could not save " + preferences.getFile().getFullPathName());
}

} // namespace kv5

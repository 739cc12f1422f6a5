#include "community/UpdateCheckService.h"
#include "community/Endpoints.h"
#include "community/HttpRequest.h"
#include "core/AppSettings.h"
#include "core/Json.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr int checkDelayMs = 5000;
static constexpr int requestTimeoutMs = 8000;
static constexpr auto dismissedVersionKey = "dismissed_version";

static constexpr TaggedLog logLine { "[UpdateCheckService] " };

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

    logLine ("  Client-side override: current " + info.currentVersion + " >= latest " + info.latestVersion + " — forcing update_available=false");
    info.updateAvailable = false;
}

UpdateCheckService::UpdateCheckService (EventBus& eventBus)
    : bus (eventBus), preferences (propertiesFileOptions (".update_prefs"))
{
    logLine ("=== Constructor START ===");
    logLine ("  PropertiesFile created at: " + preferences.getFile().getFullPathName());
    logLine ("=== Constructor END ===");
}

UpdateCheckService::~UpdateCheckService()
{
    logLine ("=== Destructor ===");
}

void UpdateCheckService::initialise()
{
    logLine ("=== initialise START ===");
    logLine ("  Scheduling update check in " + juce::String (checkDelayMs) + " ms");
    startTimer (checkDelayMs);
    logLine ("=== initialise END ===");
}

void UpdateCheckService::shutdown()
{
    logLine ("=== shutdown START ===");
    stopTimer();
    checker.reset();
    logLine ("=== shutdown END ===");
}

void UpdateCheckService::timerCallback()
{
    logLine ("=== timerCallback START ===");
    stopTimer(); // one check a run

    updateInfo.currentVersion = KORVANE_VERSION;
    checker.emplace ("UpdateCheck");
    checker->add ([this, known = updateInfo] (const Worker::Job& job)
                  {
                      logLine ("  Background thread started for performCheck()");
                      performCheck (job, known);
                  });

    logLine ("=== timerCallback END ===");
}

void UpdateCheckService::performCheck (const Worker::Job& job, const UpdateInfo& known)
{
    logLine ("=== performCheck START ===");
    logLine ("  currentVersion: " + known.currentVersion);

    const auto address = Endpoints::updateCheck() + "?current_version=" + juce::String (known.currentVersion) + "&product=korvane";
    logLine ("  Request URL: " + address);
    const auto response = HttpRequest (address).withTimeout (requestTimeoutMs).send (job.stopCheck());

    if (! response.arrived())
    {
        logLine ("ERROR: Failed to create input stream (network unavailable or server unreachable)");
        logLine ("=== performCheck END (network failure) ===");
        return;
    }

    const auto body = response.text();
    logLine ("  Response length: " + juce::String (body.length()));
    logLine ("  Response body (first 500 chars): " + body.substring (0, 500));

    job.post ([this, outcome = parseResponse (body, known)] { publishOutcome (outcome); });
    logLine ("=== performCheck END ===");
}

UpdateCheckService::UpdateInfo UpdateCheckService::parseResponse (const juce::String& body, UpdateInfo info)
{
    logLine ("=== parseResponse START ===");
    const auto answer = parseJson (body);

    if (answer.isVoid())
    {
        logLine ("ERROR: JSON parse returned void");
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

    logLine (juce::String ("  updateAvailable: ") + (info.updateAvailable ? "true" : "false"));
    logLine ("  latestVersion: " + info.latestVersion);
    logLine ("=== parseResponse END ===");
    return info;
}

void UpdateCheckService::publishOutcome (const UpdateInfo& outcome)
{
    logLine ("=== Publishing events on message thread ===");
    updateInfo = outcome;

    if (outcome.updateAvailable)
    {
        juce::StringArray changes;

        for (const auto& change : outcome.changes)
            changes.add (change);

        logLine ("  Publishing 'update.available'");
        bus.publish ("update.available", makePayload ({ { "version", juce::String (outcome.latestVersion) },
                                                        { "downloadUrl", juce::String (outcome.downloadUrl) },
                                                        { "releaseDate", juce::String (outcome.releaseDate) },
                                                        { "changes", changes.joinIntoString ("\n") } }));
    }

    logLine ("=== Event publishing complete ===");
}

bool UpdateCheckService::wasDismissed (const std::string& version) const
{
    return preferences.getValue (dismissedVersionKey).toStdString() == version;
}

void UpdateCheckService::dismissVersion (const std::string& version)
{
    preferences.setValue (dismissedVersionKey, juce::String (juce::CharPointer_UTF8 (version.c_str())));

    if (saveSettings (preferences))
        logLine ("  Dismissed version: " + preferences.getValue (dismissedVersionKey));
    else
        logLine ("  ERROR: Could not save " + preferences.getFile().getFullPathName());
}

} // namespace kv5

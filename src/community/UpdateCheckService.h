#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"
#include "core/Worker.h"

namespace kv5
{

/** Looks for a newer version once per run and remembers which one the user has dismissed. Message thread only. */
class UpdateCheckService final : public IService,
                                 private juce::Timer
{
public:
    /** What is known of the newest version. */
    struct UpdateInfo
    {
        bool updateAvailable = false;
        std::string latestVersion;
        std::string currentVersion;
        std::string downloadUrl;
        std::string releaseDate;
        std::vector<std::string> changes; // one line each
        bool wasAnswered = false; // until the server has said whether there is an update
    };

    explicit UpdateCheckService (EventBus&);
    ~UpdateCheckService() override;

    /** Schedules the check for a few seconds later, when the window has settled. */
    void initialise() override;
    void shutdown() override;

    /** Starts the check. When a newer version is found, "update.available" is published. */
    void timerCallback() override;

    /** The record with what the answer says; a version that isn't newer than the record's current one is no update. */
    static UpdateInfo parseResponse (const juce::String& body, UpdateInfo info);

    const UpdateInfo& getUpdateInfo() const { return updateInfo; }

    bool wasDismissed (const std::string& version) const;
    void dismissVersion (const std::string& version);

private:
    void performCheck (const Worker::Job&, const UpdateInfo& known);
    void publishOutcome (const UpdateInfo&);

    EventBus& bus;
    UpdateInfo updateInfo;
    juce::PropertiesFile preferences;
    std::optional<Worker> checker;
};

} // namespace kv5

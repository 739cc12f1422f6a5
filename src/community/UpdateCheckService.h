#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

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
    };

    explicit UpdateCheckService (EventBus&);
    ~UpdateCheckService() override;

    /** Schedules the check for a few seconds later, when the window has settled. */
    void initialise() override;
    void shutdown() override;

    const UpdateInfo& getUpdateInfo() const { return updateInfo; }

    bool wasDismissed (const std::string& version) const;
    void dismissVersion (const std::string& version);

private:
    void timerCallback() override;

    UpdateInfo updateInfo;
    juce::PropertiesFile preferences;
};

} // namespace kv5

#pragma once

#include "community/UpdateCheckService.h"

namespace kv5
{

/** Lists what is new in a newer version. Its owner shows it, and removes it when a button was pressed. */
class UpdateDialog : public juce::Component
{
public:
    explicit UpdateDialog (const UpdateCheckService::UpdateInfo& info);

    std::function<void()> onLater;
    std::function<void()> onUpdateNow;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    const UpdateCheckService::UpdateInfo info;
    juce::TextButton updateNowButton { "Update Now" };
    juce::TextButton laterButton { "Later" };
};

} // namespace kv5

#pragma once

#include "core/EventBus.h"
#include "core/NamedPage.h"

namespace kv5
{

class SModeService;

/** Plays the stems of a song as a sampler. */
class SModePage : public NamedPage
{
public:
    explicit SModePage (EventBus&);

    std::function<void()> onBack;

    /** Shows the stems of the service's model. */
    void onStemsReady (SModeService& service);

private:
    juce::String getDetail() const override;

    juce::String sourceName;
};

} // namespace kv5

#pragma once

#include "community/mentor/MentorService.h"

namespace kv5
{

/** A round "?" that a page can carry: it opens the tutorials where the user left off in that page's section. */
class MentorHelperButton : public juce::Component
{
public:
    MentorHelperButton (MentorService&, EventBus&, const juce::String& sectionToOpen);

    /** The user's choice for all helper buttons. A button reads it once, when it is made. */
    static bool globallyVisible();
    static void setGloballyVisible (bool shouldBeVisible);

    void openMentor();

    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    void offerToHide();

    MentorService& service;
    EventBus& bus;
    const juce::String sectionId;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MentorHelperButton)
};

} // namespace kv5

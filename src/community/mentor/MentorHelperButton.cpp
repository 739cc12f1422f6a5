#include "community/mentor/MentorHelperButton.h"
#include "community/mentor/MentorColours.h"
#include "core/AppSettings.h"

namespace kv5
{

namespace
{
constexpr auto helperVisibleKey = "mentor.helperVisible";
constexpr int hideItemId = 1;
} // namespace

MentorHelperButton::MentorHelperButton (MentorService& mentor, EventBus& eventBus, const juce::String& sectionToOpen)
    : service (mentor), bus (eventBus), sectionId (sectionToOpen)
{
    setInterceptsMouseClicks (true, false);
    setAlwaysOnTop (true);
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setVisible (globallyVisible());
}

bool MentorHelperButton::globallyVisible()
{
    auto isWanted = true;
    withAppSettings ([&isWanted] (juce::PropertiesFile& settings) { isWanted = settings.getBoolValue (helperVisibleKey, true); });
    return isWanted;
}

void MentorHelperButton::setGloballyVisible (bool shouldBeVisible)
{
    withAppSettings ([shouldBeVisible] (juce::PropertiesFile& settings) { settings.setValue (helperVisibleKey, shouldBeVisible); });
}

void MentorHelperButton::openMentor()
{
    juce::Logger::writeToLog ("[MentorHelperButton] openMentor section=" + sectionId);
    bus.publish ("mentor.setContextSection", sectionId);
    requestSuggestedLesson (service, bus, sectionId);
    bus.publish ("ui.navigate", "mentor");
}

void MentorHelperButton::mouseUp (const juce::MouseEvent& event)
{
    if (event.mods.isPopupMenu())
        offerToHide();
    else
        openMentor();
}

void MentorHelperButton::offerToHide()
{
    juce::PopupMenu menu;
    menu.addItem (hideItemId, "Hide mentor helper");

    menu.showMenuAsync ({}, [button = SafePointer<MentorHelperButton> (this)] (int chosen)
                        {
                            if (button != nullptr && chosen == hideItemId)
                            {
                                setGloballyVisible (false);
                                button->setVisible (false);
                            }
                        });
}

void MentorHelperButton::paint (juce::Graphics& g)
{
    g.setColour (mentorColours::kAccent);
    g.fillEllipse (getLocalBounds().toFloat().reduced (1.0f));

    g.setColour (juce::Colours::white);
    g.setFont (juce::Font (16.0f, juce::Font::bold));
    g.drawFittedText ("?", getLocalBounds(), juce::Justification::centred, 1);
}

} // namespace kv5

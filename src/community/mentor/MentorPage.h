#pragma once

#include "community/mentor/MentorSectionList.h"
#include "community/mentor/MentorStepView.h"
#include "core/Subscriptions.h"
#include "ui/SymbolLookAndFeel.h"

namespace kv5
{

/** The tutorials: the list of lessons beside the open step.

    Others steer it over the bus, with "mentor.openLesson" and "mentor.setContextSection", which narrows the list to
    the section for the page the user came from. It asks to be left by publishing "ui.navigate".
*/
class MentorPage : public juce::Component
{
public:
    MentorPage (MentorService&, EventBus&);
    ~MentorPage() override;

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void setUpTopBar();
    void setUpLanguageButton (juce::TextButton&, MentorService::Language);
    void subscribe();
    void refresh();
    void refreshLangButtons();
    void applyFilter();
    void fitListToRows();

    MentorService& service;
    EventBus& bus;
    MentorSectionList sectionList { service };
    juce::Viewport viewport;
    MentorStepView stepView { service };
    SymbolLookAndFeel symbolLook;
    juce::TextButton returnButton;
    juce::ToggleButton helperToggle { "Show mentor helper on pages" }, showAllToggle { "Show all lessons" };
    juce::TextButton englishButton { "EN" }, spanishButton { "ES" };
    juce::String contextSectionId;
    Subscriptions subscriptions;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MentorPage)
};

} // namespace kv5

#include "community/mentor/MentorPage.h"
#include "community/mentor/MentorColours.h"
#include "community/mentor/MentorHelperButton.h"
#include "core/Json.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr int languageRadioGroup = 7421;
constexpr int barHeight = 28, listWidth = 220;
constexpr int helperToggleWidth = 250;
constexpr int windowButtonsWidth = 132; // the window lays them over the middle of the bar
} // namespace

MentorPage::MentorPage (MentorService& mentor, EventBus& eventBus) : service (mentor), bus (eventBus)
{
    viewport.setViewedComponent (&sectionList, false);
    viewport.setScrollBarsShown (true, false);
    addAndMakeVisible (viewport);
    addAndMakeVisible (stepView);

    sectionList.onRowsChanged = [this] { fitListToRows(); };
    sectionList.onLessonClicked = [this] (const auto& sectionId, const auto& lessonId) { service.openLesson (sectionId, lessonId); };

    setUpTopBar();
    subscribe();
}

MentorPage::~MentorPage()
{
    returnButton.setLookAndFeel (nullptr);
}

void MentorPage::setUpTopBar()
{
    returnButton.setButtonText (utf8 ("← Return"));
    returnButton.setLookAndFeel (&symbolLook);
    returnButton.onClick = [this]
    {
        juce::Logger::writeToLog ("[MentorPage] Return clicked");
        bus.publish ("ui.navigate", "back");
    };

    helperToggle.setToggleState (MentorHelperButton::globallyVisible(), juce::dontSendNotification);
    helperToggle.onClick = [this]
    {
        MentorHelperButton::setGloballyVisible (helperToggle.getToggleState());
        getTopLevelComponent()->repaint();
    };

    setUpLanguageButton (englishButton, MentorService::Language::English);
    setUpLanguageButton (spanishButton, MentorService::Language::Spanish);
    refreshLangButtons();

    showAllToggle.onClick = [this] { applyFilter(); };

    for (auto* button : std::initializer_list<juce::Button*> { &returnButton, &helperToggle, &englishButton, &spanishButton, &showAllToggle })
        addAndMakeVisible (button);
}

void MentorPage::setUpLanguageButton (juce::TextButton& button, MentorService::Language language)
{
    button.setClickingTogglesState (true);
    button.setRadioGroupId (languageRadioGroup);

    // The program's look tells on from off by the text alone.
    button.setColour (juce::TextButton::textColourOnId, juce::Colours::cyan);
    button.setColour (juce::TextButton::textColourOffId, juce::Colours::grey);

    button.onClick = [this, &button, language]
    {
        if (button.getToggleState()) // a radio button is also called when its neighbour switches it off
            service.setLanguage (language);
    };
}

void MentorPage::subscribe()
{
    subscriptions.add (bus, "mentor.stepChanged", [this] (const juce::var&) { stepView.refreshFromService(); });

    for (const auto* topic : { "mentor.lessonOpened", "mentor.lessonCompleted", "mentor.languageChanged" })
        subscriptions.add (bus, topic, [this] (const juce::var&) { refresh(); });

    subscriptions.add (bus, "mentor.openLesson", [this] (const juce::var& request)
                       {
                           if (isJsonObject (request))
                               service.openLesson (request["sectionId"], request["lessonId"]);
                       });

    subscriptions.add (bus, "mentor.setContextSection", [this] (const juce::var& sectionId)
                       {
                           contextSectionId = sectionId.toString();
                           showAllToggle.setToggleState (false, juce::dontSendNotification);
                           applyFilter();
                       });
}

void MentorPage::refresh()
{
    stepView.refreshFromService();
    sectionList.refresh();
    refreshLangButtons();
}

void MentorPage::refreshLangButtons()
{
    englishButton.setToggleState (service.getLanguage() == MentorService::Language::English, juce::dontSendNotification);
    spanishButton.setToggleState (service.getLanguage() == MentorService::Language::Spanish, juce::dontSendNotification);
}

void MentorPage::applyFilter()
{
    sectionList.setFilterSectionId (showAllToggle.getToggleState() ? juce::String() : contextSectionId);
}

void MentorPage::fitListToRows()
{
    // The height first: it decides whether the scroll bar takes some of the width.
    sectionList.setSize (sectionList.getWidth(), std::max (1, sectionList.getContentHeight()));
    sectionList.setSize (std::max (1, viewport.getMaximumVisibleWidth()), sectionList.getHeight());
}

void MentorPage::paint (juce::Graphics& g)
{
    g.fillAll (mentorColours::kBg);
}

void MentorPage::resized()
{
    auto area = getLocalBounds();
    auto bar = area.removeFromTop (barHeight);

    returnButton.setBounds (bar.removeFromLeft (96).reduced (4, 2));
    englishButton.setBounds (bar.removeFromLeft (32).reduced (2));
    spanishButton.setBounds (bar.removeFromLeft (32).reduced (2));
    showAllToggle.setBounds (bar.removeFromLeft (140).reduced (4, 2));

    if (bar.getX() + helperToggleWidth > (getWidth() - windowButtonsWidth) / 2)
        bar.removeFromLeft (std::max (0, (getWidth() + windowButtonsWidth) / 2 - bar.getX()));

    helperToggle.setBounds (bar.removeFromLeft (helperToggleWidth).reduced (8, 2));

    viewport.setBounds (area.removeFromLeft (listWidth));
    stepView.setBounds (area);
    fitListToRows();
}

} // namespace kv5

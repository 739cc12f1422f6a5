#include "community/mentor/MentorStepView.h"
#include "community/mentor/MentorColours.h"

namespace kv5
{

namespace
{
using mentorColours::kAccent;

const juce::Colour kBg { 0xff1b1b1b };
const juce::Colour kCard { 0xff232323 };
const juce::Colour kTextDim { 0xff9aa0a6 };
const juce::Colour kTextBody { 0xffe6e6e6 };
const juce::Colour kTextTitle { 0xffffffff };
constexpr int ticksPerSecond = 30;

void styleLabel (juce::Label& label, const juce::Font& font, juce::Colour colour)
{
    label.setFont (font);
    label.setColour (juce::Label::textColourId, colour);
    label.setJustificationType (juce::Justification::centredLeft);
}

/** The program's look draws a disabled button like any other. */
void enable (juce::Button& button, bool shouldBeEnabled)
{
    button.setEnabled (shouldBeEnabled);
    button.setAlpha (shouldBeEnabled ? 1.0f : 0.4f);
}
} // namespace

MentorStepView::MentorStepView (MentorService& mentor) : service (mentor)
{
    styleLabel (caption, juce::Font (12.0f), kTextDim);
    styleLabel (title, juce::Font (24.0f, juce::Font::bold), kTextTitle);
    styleBody();

    progressBar.setColour (juce::ProgressBar::backgroundColourId, juce::Colour (0xff333333));
    progressBar.setColour (juce::ProgressBar::foregroundColourId, kAccent);
    progressBar.setPercentageDisplay (false);

    for (auto* child : std::initializer_list<juce::Component*> { &caption, &title, &progressBar, &propsStrip, &body, &backButton, &nextButton })
        addAndMakeVisible (child);

    backButton.onClick = [this] { move ("Back", &MentorService::prevStep); };
    nextButton.onClick = [this] { move ("Next", &MentorService::nextStep); };

    refreshFromService();
    startTimerHz (ticksPerSecond);
}

MentorStepView::~MentorStepView()
{
    stopTimer();
}

void MentorStepView::styleBody()
{
    body.setReadOnly (true);
    body.setMultiLine (true, true);
    body.setReturnKeyStartsNewLine (true);
    body.setScrollbarsShown (true);
    body.setCaretVisible (false);
    body.setJustification (juce::Justification::topLeft);
    body.setPopupMenuEnabled (true);
    body.setFont (juce::Font (16.0f));
    body.setLineSpacing (1.35f);
    body.setIndents (20, 16);
    body.setBorder ({});

    body.setColour (juce::TextEditor::backgroundColourId, kCard);
    body.setColour (juce::TextEditor::textColourId, kTextBody);
    body.setColour (juce::TextEditor::outlineColourId, juce::Colours::transparentBlack);
    body.setColour (juce::TextEditor::focusedOutlineColourId, juce::Colours::transparentBlack);
    body.setColour (juce::TextEditor::highlightColourId, kAccent.withAlpha (0.35f));
}

void MentorStepView::refreshFromService()
{
    const auto* step = service.getCurrentStep();
    const auto isOpen = step != nullptr;
    const auto number = service.getCurrentStepIndex() + 1;
    const auto total = isOpen ? (int) service.getCurrentLesson()->steps.size() : 0;

    enable (backButton, number > 1);
    enable (nextButton, isOpen);
    nextButton.setButtonText (isOpen && number == total ? "Finish" : "Next");

    progress = isOpen ? (double) number / total : 0.0;
    progressBar.setVisible (isOpen);

    if (isOpen)
        showTexts ("STEP " + juce::String (number) + " OF " + juce::String (total), service.stepTitle (*step), service.stepBody (*step), service.stepProps (*step));
    else
        showTexts ({}, "Select a lesson to begin",
                   "Pick any lesson from the list on the left to get started. "
                   "You can toggle 'Show all lessons' above to see every workflow's lessons at once.", {});
}

void MentorStepView::showTexts (const juce::String& captionText, const juce::String& titleText, const juce::String& bodyText, const juce::StringArray& props)
{
    caption.setText (captionText, juce::dontSendNotification);
    title.setText (titleText, juce::dontSendNotification);
    body.setText (bodyText, false);
    body.moveCaretToTop (false);
    propsStrip.setProps (props);
    propsStrip.setVisible (propsStrip.getPreferredHeight() > 0);
    resized();
}

void MentorStepView::move (const juce::String& buttonName, void (MentorService::*step)())
{
    juce::Logger::writeToLog ("[MentorStepView] " + buttonName + " clicked (idx=" + juce::String (service.getCurrentStepIndex()) + ")");
    (service.*step)();
    refreshFromService();
}

void MentorStepView::timerCallback()
{
    if (! nextButton.isEnabled())
        pulse = {};

    nextButton.setPulseLevel (nextButton.isEnabled() ? pulse.advance (1000 / ticksPerSecond) : 0.0f);
}

void MentorStepView::paint (juce::Graphics& g)
{
    g.fillAll (kBg);
}

void MentorStepView::resized()
{
    auto area = getLocalBounds().reduced (32, 24);

    const auto stack = [&area] (juce::Component& component, int height, int gapBelow)
    {
        component.setBounds (area.removeFromTop (height));
        area.removeFromTop (gapBelow);
    };

    stack (caption, 16, 4);
    stack (title, 34, 6);
    stack (progressBar, 4, 16);

    if (propsStrip.isVisible())
        stack (propsStrip, propsStrip.getPreferredHeight(), 10);

    auto buttons = area.removeFromBottom (38).withHeight (32);
    backButton.setBounds (buttons.removeFromLeft (96));
    buttons.removeFromLeft (8);
    nextButton.setBounds (buttons.removeFromLeft (96));

    area.removeFromBottom (14);
    body.setBounds (area);
}

} // namespace kv5

#pragma once

#include "community/mentor/MentorPropsStrip.h"
#include "community/mentor/MentorService.h"
#include "community/mentor/PulsingTextButton.h"

namespace kv5
{

/** Shows the step at which the tutorial service stands, with the buttons that move through the lesson. */
class MentorStepView : public juce::Component, private juce::Timer
{
public:
    explicit MentorStepView (MentorService&);
    ~MentorStepView() override;

    void refreshFromService();

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    void styleBody();
    void showTexts (const juce::String& captionText, const juce::String& titleText, const juce::String& bodyText, const juce::StringArray& props);
    void move (const juce::String& buttonName, void (MentorService::*step)());
    void timerCallback() override;

    MentorService& service;
    juce::Label caption, title;
    MentorPropsStrip propsStrip;
    juce::TextEditor body;
    double progress = 0.0;
    juce::ProgressBar progressBar { progress };
    juce::TextButton backButton { "Back" };
    PulsingTextButton nextButton { "Next" };
    AttentionPulse pulse;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MentorStepView)
};

} // namespace kv5

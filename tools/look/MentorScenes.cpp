#include "Scene.h"
#include "community/mentor/MentorHelperButton.h"
#include "community/mentor/PulsingTextButton.h"
#include "core/AppAccess.h"

using namespace kv5;

static MentorService& showTutorials (Stage& stage)
{
    stage.getRoot().switchTo (RootComponent::tutorialPage);
    return *AppAccess::service<MentorService> ("mentor");
}

static void shootPage (Stage& stage)
{
    auto& service = showTutorials (stage);
    stage.shoot (stage.getRoot(), "mentor-empty");

    service.openLesson ("getting_started", "gs_welcome");
    service.nextStep();
    service.nextStep();
    juce::MessageManager::getInstance()->runDispatchLoopUntil (400); // the progress bar glides
    stage.shoot (stage.getRoot(), "mentor-all-lessons");

    service.setLanguage (MentorService::Language::Spanish);
    AppAccess::bus()->publish ("mentor.setContextSection", "smode");
    service.openLesson ("smode", "sm_stems");
    stage.shoot (stage.getRoot(), "mentor-spanish");
    service.setLanguage (MentorService::Language::English);

    MentorHelperButton helper (service, *AppAccess::bus(), "smode");
    helper.setSize (28, 28);
    stage.shoot (helper, "mentor-helper");

    PulsingTextButton next ("Next");
    next.setSize (96, 32);
    next.setPulseLevel (1.0f);
    stage.shoot (next, "mentor-glow");
}

/** For proof-reading: of each lesson the step with the most controls. */
static void shootLessons (Stage& stage)
{
    auto& service = showTutorials (stage);
    const auto hasFewerProps = [] (const MentorStep& a, const MentorStep& b) { return a.props.joinIntoString ("    ").length() < b.props.joinIntoString ("    ").length(); };

    for (const auto& section : service.getSections())
    {
        for (const auto& lesson : section.lessons)
        {
            service.openLesson (section.id, lesson.id);

            while (service.getCurrentStep() != &*std::max_element (lesson.steps.begin(), lesson.steps.end(), hasFewerProps))
                service.nextStep();

            stage.shoot (stage.getRoot(), "lesson-" + lesson.id);
        }
    }
}

static const Scene page ("mentor", shootPage);
static const Scene lessons ("lessons", shootLessons);

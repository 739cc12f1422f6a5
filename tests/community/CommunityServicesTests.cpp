#include "core/AppSettings.h"
#include "community/mentor/MentorService.h"
#include "community/UpdateCheckService.h"

using namespace kv5;

struct CommunityServicesTests : juce::UnitTest
{
    CommunityServicesTests() : UnitTest ("Community services", "community") {}

    void runTest() override
    {
        EventBus bus;

        beginTest ("a dismissed version stays dismissed in the next run");
        UpdateCheckService (bus).dismissVersion ("1.5.0");
        expect (UpdateCheckService (bus).wasDismissed ("1.5.0"));
        expect (! UpdateCheckService (bus).wasDismissed ("1.5"));

        beginTest ("the tutorials remember completed lessons and the language");
        withAppSettings (
            [] (auto& settings)
            {
                settings.setValue ("mentor.completedLessons", "gs_tour  gs_welcome");
                settings.setValue ("mentor.language", "es");
            });

        ServiceRegistry registry;
        registerMentorModule (registry, bus);
        registry.initialiseAll();

        const auto& mentor = dynamic_cast<MentorService&> (*registry.get ("mentor"));
        expect (mentor.isLessonCompleted ("gs_welcome") && mentor.isLessonCompleted ("gs_tour"));
        expect (! mentor.isLessonCompleted ("") && ! mentor.isLessonCompleted ("gs_workflows"));
        expect (mentor.getLanguage() == MentorService::Language::Spanish);
    }
};

static CommunityServicesTests communityServicesTests;

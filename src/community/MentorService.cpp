#include "community/MentorService.h"
#include "core/AppSettings.h"
#include "core/Text.h"

namespace kv5
{

static constexpr auto completedLessonsKey = "mentor.completedLessons";
static constexpr auto languageKey = "mentor.language";

static void log (const juce::String& message)
{
    juce::Logger::writeToLog (utf8 ("🎓 [MentorService]") + message);
}

static juce::String systemLanguage()
{
    const auto user = juce::SystemStats::getUserLanguage();
    return user.isNotEmpty() ? user : juce::SystemStats::getDisplayLanguage();
}

void MentorService::initialise()
{
    log (" === initialise START ===");
    loadProgress();
    log (" sections loaded: " + juce::String (sections.size()));
    log (juce::String (" language: ") + (language == Language::Spanish ? "es" : "en"));
    log (" === initialise END ===");
}

void MentorService::shutdown()
{
    log (" === shutdown ===");
}

void MentorService::loadProgress()
{
    withAppSettings (
        [this] (juce::PropertiesFile& settings)
        {
            const auto lessons = juce::StringArray::fromTokens (settings.getValue (completedLessonsKey), " ", {});
            completedLessons = { lessons.begin(), lessons.end() };
            completedLessons.erase (juce::String());

            const auto chosen = settings.getValue (languageKey, systemLanguage().toLowerCase().substring (0, 2));
            language = chosen == "es" ? Language::Spanish : Language::English;
        });
}

const MentorSection* MentorService::getSection (const juce::String& id) const
{
    const auto found = std::find_if (sections.begin(), sections.end(), [&] (const auto& section) { return section.id == id; });
    return found != sections.end() ? &*found : nullptr;
}

bool MentorService::isLessonCompleted (const juce::String& lessonId) const
{
    return completedLessons.count (lessonId) > 0;
}

void registerMentorModule (ServiceRegistry& registry, EventBus& bus)
{
    juce::Logger::writeToLog (utf8 ("🎓 [MentorRegistration] registering MentorService"));
    registry.registerService ("mentor", std::make_unique<MentorService> (bus));
}

} // namespace kv5

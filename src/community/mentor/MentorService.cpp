#include "community/mentor/MentorService.h"
#include "core/AppSettings.h"
#include "core/EmbeddedResources.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr auto completedLessonsKey = "mentor.completedLessons";
constexpr auto languageKey = "mentor.language";
constexpr TaggedLog logLine { "🎓 [MentorService] " };

juce::String codeOf (MentorService::Language language)
{
    return language == MentorService::Language::Spanish ? "es" : "en";
}

juce::String systemLanguage()
{
#if JUCE_LINUX
    // Asked for it, the framework leaves the whole program in the system's locale, where numbers are written with a comma.
    for (const auto* variable : { "LC_ALL", "LC_MESSAGES", "LANG" })
        if (const auto locale = juce::SystemStats::getEnvironmentVariable (variable, {}); locale.isNotEmpty())
            return locale;

    return {};
#else
    const auto user = juce::SystemStats::getUserLanguage();
    return user.isNotEmpty() ? user : juce::SystemStats::getDisplayLanguage();
#endif
}

template <class Record>
const Record* findById (const std::vector<Record>& records, const juce::String& id)
{
    const auto found = std::find_if (records.begin(), records.end(), [&] (const auto& record) { return record.id == id; });
    return found != records.end() ? &*found : nullptr;
}
} // namespace

void MentorService::initialise()
{
    logLine ("=== initialise START ===");
    loadFromBinaryData();
    loadCompletedFromPrefs();
    loadLanguageFromPrefs();
    logLine ("sections loaded: " + juce::String (sections.size()));
    logLine ("language: " + codeOf (language));
    logLine ("=== initialise END ===");
}

void MentorService::shutdown()
{
    logLine ("=== shutdown ===");
    saveCompletedToPrefs();
}

//==============================================================================
const MentorSection* MentorService::getSection (const juce::String& id) const
{
    return findById (sections, id);
}

const MentorLesson* MentorService::getLesson (const juce::String& sectionId, const juce::String& lessonId) const
{
    const auto* section = getSection (sectionId);
    return section != nullptr ? findById (section->lessons, lessonId) : nullptr;
}

const MentorLesson* MentorService::suggestLesson (const juce::String& sectionId) const
{
    const auto* section = getSection (sectionId);

    if (section == nullptr || section->lessons.empty())
        return nullptr;

    for (const auto& lesson : section->lessons)
        if (! isLessonCompleted (lesson.id))
            return &lesson;

    return &section->lessons.front();
}

const MentorLesson* MentorService::getCurrentLesson() const
{
    return currentStepIndex >= 0 ? getLesson (currentSectionId, currentLessonId) : nullptr;
}

const MentorStep* MentorService::getCurrentStep() const
{
    const auto* lesson = getCurrentLesson();
    return lesson != nullptr ? &lesson->steps[(size_t) currentStepIndex] : nullptr;
}

bool MentorService::isLessonCompleted (const juce::String& lessonId) const
{
    return completedLessons.count (lessonId) > 0;
}

//==============================================================================
void MentorService::openLesson (const juce::String& sectionId, const juce::String& lessonId)
{
    logLine ("openLesson " + sectionId + "/" + lessonId);
    const auto* lesson = getLesson (sectionId, lessonId);

    if (lesson == nullptr || lesson->steps.empty())
        return;

    currentSectionId = sectionId;
    currentLessonId = lessonId;
    currentStepIndex = 0;

    bus.publish ("mentor.lessonOpened", makePayload ({ { "sectionId", sectionId }, { "lessonId", lessonId } }));
    publishStepChanged();
}

void MentorService::nextStep()
{
    const auto* lesson = getCurrentLesson();

    if (lesson == nullptr)
        return;

    if (currentStepIndex + 1 < (int) lesson->steps.size())
    {
        ++currentStepIndex;
        publishStepChanged();
        return;
    }

    const auto& section = *getSection (currentSectionId);
    markCurrentLessonCompleted();

    if (lesson != &section.lessons.back())
    {
        const auto& following = *std::next (lesson);
        juce::Logger::writeToLog ("[MentorService] nextStep: auto-advancing to next lesson " + following.id);
        openLesson (section.id, following.id);
    }
}

void MentorService::prevStep()
{
    if (currentStepIndex > 0)
    {
        --currentStepIndex;
        publishStepChanged();
    }
}

void MentorService::markCurrentLessonCompleted()
{
    if (currentLessonId.isEmpty())
        return;

    completedLessons.insert (currentLessonId);
    saveCompletedToPrefs();
    bus.publish ("mentor.lessonCompleted", makePayload ({ { "lessonId", currentLessonId } }));
}

void MentorService::publishStepChanged()
{
    if (const auto* lesson = getCurrentLesson())
        bus.publish ("mentor.stepChanged", makePayload ({ { "sectionId", currentSectionId },
                                                          { "lessonId", currentLessonId },
                                                          { "stepIndex", currentStepIndex },
                                                          { "totalSteps", (int) lesson->steps.size() } }));
}

void MentorService::setLanguage (Language newLanguage)
{
    if (newLanguage == language)
        return;

    language = newLanguage;
    logLine ("setLanguage: " + codeOf (language));
    saveLanguageToPrefs();
    bus.publish ("mentor.languageChanged", codeOf (language));
}

//==============================================================================
void MentorService::loadFromBinaryData()
{
    const auto bytes = embeddedResource ("mentor_lessons_json");
    auto catalogue = bytes.empty() ? MentorCatalogue { {}, "mentor_lessons.json not found in BinaryData" }
                                   : MentorCatalogue::fromJson (juce::String::fromUTF8 (bytes.data(), (int) bytes.size()));
    sections = std::move (catalogue.sections);

    if (catalogue.error.isNotEmpty())
        logLine ("[ERR] " + catalogue.error);
    else
        logLine ("loadFromBinaryData parsed sections: " + juce::String (sections.size()));
}

void MentorService::loadCompletedFromPrefs()
{
    logLine ("=== loadCompletedFromPrefs START ===");
    juce::String stored;

    withAppSettings (
        [&stored] (juce::PropertiesFile& settings)
        {
            logLine ("prefs file: " + settings.getFile().getFullPathName());
            stored = settings.getValue (completedLessonsKey);
        });

    logLine ("raw value: '" + stored + "'");
    completedLessons.clear();
    addCompletedLessons (stored);

    if (stored.isEmpty())
    {
        logLine ("=== loadCompletedFromPrefs END (empty) ===");
        return;
    }

    logLine ("loaded completed count: " + juce::String (completedLessons.size()));
    logLine ("=== loadCompletedFromPrefs END ===");
}

void MentorService::addCompletedLessons (const juce::String& stored)
{
    const auto ids = juce::StringArray::fromTokens (stored, " ", {});
    completedLessons.insert (ids.begin(), ids.end());
    completedLessons.erase (juce::String());
}

void MentorService::loadLanguageFromPrefs()
{
    withAppSettings (
        [this] (juce::PropertiesFile& settings)
        {
            if (settings.containsKey (languageKey))
            {
                const auto stored = settings.getValue (languageKey);
                language = stored == "es" ? Language::Spanish : Language::English;
                logLine ("loadLanguageFromPrefs (stored): " + stored);
                return;
            }

            const auto system = systemLanguage();
            language = system.startsWithIgnoreCase ("es") ? Language::Spanish : Language::English;
            logLine ("loadLanguageFromPrefs (first run, OS='" + system + "') -> " + codeOf (language));
        });
}

void MentorService::saveCompletedToPrefs()
{
    logLine ("=== saveCompletedToPrefs START ===");
    juce::String joined;

    const auto saved = withAppSettings (
        [this, &joined] (juce::PropertiesFile& settings)
        {
            logLine ("prefs file: " + settings.getFile().getFullPathName());
            addCompletedLessons (settings.getValue (completedLessonsKey)); // another running program may have added some
            juce::StringArray ids;

            for (const auto& id : completedLessons)
                ids.add (id);

            joined = ids.joinIntoString (" ");
            settings.setValue (completedLessonsKey, joined);
        });

    logLine ((saved ? "saved value: '" : "[ERR] could not save value: '") + joined + "'");
    logLine ("=== saveCompletedToPrefs END ===");
}

void MentorService::saveLanguageToPrefs() const
{
    withAppSettings ([this] (juce::PropertiesFile& settings) { settings.setValue (languageKey, codeOf (language)); });
}

//==============================================================================
void registerMentorModule (ServiceRegistry& registry, EventBus& bus)
{
    juce::Logger::writeToLog (utf8 ("🎓 [MentorRegistration] registering MentorService"));
    registry.registerService ("mentor", std::make_unique<MentorService> (bus));
}

void requestSuggestedLesson (const MentorService& service, EventBus& bus, const juce::String& sectionId)
{
    if (const auto* lesson = service.suggestLesson (sectionId))
        bus.publish ("mentor.openLesson", makePayload ({ { "sectionId", sectionId }, { "lessonId", lesson->id } }));
}

} // namespace kv5

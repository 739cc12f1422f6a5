#pragma once

#include "community/mentor/MentorCatalogue.h"
#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

#include <set>

namespace kv5
{

/** Owns the built-in tutorials, the reader's place in them, the lessons completed and the language.

    Every change is published when the new state is in place: "mentor.lessonOpened", "mentor.stepChanged",
    "mentor.lessonCompleted" and "mentor.languageChanged". Completions and language outlast the run. Message thread only.
*/
class MentorService final : public IService
{
public:
    enum class Language { English, Spanish };

    explicit MentorService (EventBus& eventBus) : bus (eventBus) {}

    void initialise() override;
    void shutdown() override;

    const std::vector<MentorSection>& getSections() const { return sections; }

    /** Null when the catalogue has none of that id. */
    const MentorSection* getSection (const juce::String& id) const;
    const MentorLesson* getLesson (const juce::String& sectionId, const juce::String& lessonId) const;

    /** Where to go on in a section: its first lesson that isn't completed, else its first; null when it has none. */
    const MentorLesson* suggestLesson (const juce::String& sectionId) const;

    /** Starts at the first step. Ignored when there is no such lesson or it has no steps. */
    void openLesson (const juce::String& sectionId, const juce::String& lessonId);

    /** Stepping past the last step completes the lesson and opens the next one of its section. */
    void nextStep();
    void prevStep();

    /** Empty, -1 and null until a lesson has been opened. */
    const juce::String& getCurrentSectionId() const { return currentSectionId; }
    const juce::String& getCurrentLessonId() const { return currentLessonId; }
    int getCurrentStepIndex() const { return currentStepIndex; }
    const MentorLesson* getCurrentLesson() const;
    const MentorStep* getCurrentStep() const;

    bool isLessonCompleted (const juce::String& lessonId) const;

    Language getLanguage() const { return language; }
    void setLanguage (Language newLanguage);

    /** In the chosen language, or in English where the Spanish is missing. */
    juce::String sectionTitle (const MentorSection& section) const { return localised (section.title, section.title_es); }
    juce::String sectionDescription (const MentorSection& section) const { return localised (section.description, section.description_es); }
    juce::String lessonTitle (const MentorLesson& lesson) const { return localised (lesson.title, lesson.title_es); }
    juce::String stepTitle (const MentorStep& step) const { return localised (step.title, step.title_es); }
    juce::String stepBody (const MentorStep& step) const { return localised (step.body, step.body_es); }
    juce::StringArray stepProps (const MentorStep& step) const { return localised (step.props, step.props_es); }

private:
    template <class Text>
    Text localised (const Text& english, const Text& spanish) const
    {
        return language == Language::Spanish && ! spanish.isEmpty() ? spanish : english;
    }

    void markCurrentLessonCompleted();
    void publishStepChanged();

    void loadFromBinaryData();
    void loadCompletedFromPrefs();
    void addCompletedLessons (const juce::String& stored);
    void loadLanguageFromPrefs();
    void saveCompletedToPrefs();
    void saveLanguageToPrefs() const;

    EventBus& bus;
    std::vector<MentorSection> sections;
    juce::String currentSectionId, currentLessonId;
    int currentStepIndex = -1;
    std::set<juce::String> completedLessons;
    Language language = Language::English;
};

/** Creates the service and registers it as "mentor". */
void registerMentorModule (ServiceRegistry& registry, EventBus& bus);

/** Asks the tutorial page, by "mentor.openLesson", for the lesson that the service suggests in that section, if any. */
void requestSuggestedLesson (const MentorService& service, EventBus& bus, const juce::String& sectionId);

} // namespace kv5

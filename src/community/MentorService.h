#pragma once

#include "core/EventBus.h"
#include "core/ServiceRegistry.h"

#include <set>

namespace kv5
{

/** A lesson of the built-in tutorials. Its id is unique among all sections. */
struct MentorLesson
{
    juce::String id;
};

/** The lessons for one area of the program. */
struct MentorSection
{
    juce::String id;
    std::vector<MentorLesson> lessons;
};

/** Owns the built-in tutorials and remembers which lessons the user has completed. Message thread only. */
class MentorService final : public IService
{
public:
    enum class Language { English, Spanish };

    explicit MentorService (EventBus&) {}

    void initialise() override;
    void shutdown() override;

    /** Null when the catalogue has no section of that id. */
    const MentorSection* getSection (const juce::String& id) const;
    const std::vector<MentorSection>& getSections() const { return sections; }

    bool isLessonCompleted (const juce::String& lessonId) const;
    Language getLanguage() const { return language; }

private:
    void loadProgress();

    std::vector<MentorSection> sections;
    std::set<juce::String> completedLessons;
    Language language = Language::English;
};

/** Creates the service and registers it as "mentor". */
void registerMentorModule (ServiceRegistry& registry, EventBus& bus);

} // namespace kv5

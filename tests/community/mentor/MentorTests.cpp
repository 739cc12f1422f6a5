#include "community/mentor/MentorHelperButton.h"
#include "community/mentor/MentorPage.h"
#include "core/AppSettings.h"
#include "core/Text.h"
#include "support/Widgets.h"

#include <clocale>

using namespace kv5;

namespace
{
using Language = MentorService::Language;

juce::String storedSetting (const char* key)
{
    juce::String value;
    withAppSettings ([&] (auto& settings) { value = settings.getValue (key); });
    return value;
}

/** The service with the shipped lessons, as a user with that progress and language finds it, and what is published. */
struct Tutorials
{
    explicit Tutorials (const char* completedLessons = "", const char* language = "en")
    {
        withAppSettings (
            [&] (auto& settings)
            {
                settings.setValue ("mentor.completedLessons", completedLessons);
                settings.setValue ("mentor.language", language);
            });

        service.initialise();

        for (const auto* topic : { "mentor.lessonOpened", "mentor.stepChanged", "mentor.lessonCompleted", "mentor.languageChanged",
                                   "mentor.openLesson", "mentor.setContextSection", "ui.navigate" })
            bus.subscribe (topic, [this, topic] (const juce::var& payload) { note (topic, payload); });
    }

    ~Tutorials()
    {
        withAppSettings (
            [] (auto& settings)
            {
                for (const auto* key : { "mentor.completedLessons", "mentor.language", "mentor.helperVisible" })
                    settings.removeValue (key);
            });
    }

    void note (const juce::String& topic, const juce::var& payload)
    {
        const auto detail = payload.hasProperty ("stepIndex") ? payload["stepIndex"].toString() + "/" + payload["totalSteps"].toString()
                                                              : payload.getProperty ("lessonId", payload).toString();
        events.add (topic.fromFirstOccurrenceOf (".", false, false) + " " + detail);
    }

    juce::String takeEvents() { return std::exchange (events, {}).joinIntoString (", "); }

    EventBus bus;
    MentorService service { bus };
    juce::StringArray events;
};

void press (juce::Component& parent, const juce::String& text)
{
    auto& button = findButton (parent, text);

    if (button.getClickingTogglesState())
        button.setToggleState (button.getRadioGroupId() != 0 || ! button.getToggleState(), juce::sendNotificationSync);
    else
        button.onClick();
}

struct MentorServiceTests : juce::UnitTest
{
    MentorServiceTests() : UnitTest ("MentorService", "community") {}

    void runTest() override
    {
        beginTest ("ships every lesson whole, in both languages, under an id of its own");
        checkShippedLessons();

        beginTest ("reads a document that leaves keys out, and says why it can't read one");
        {
            const auto read = MentorCatalogue::fromJson (R"({ "sections": [ 7, { "id": 5, "lessons": [ { "steps": [ { "props": [ 1, "a" ] } ] } ] } ] })");
            expect (read.error.isEmpty() && read.sections.size() == 2 && read.sections[0].lessons.empty());
            expectEquals (read.sections[1].id, juce::String ("5"));
            expect (read.sections[1].lessons.at (0).steps.at (0).props == juce::StringArray { "1", "a" });

            for (const auto* broken : { "", "[]", R"({ "sections": [ {)", R"({ "sections": {} })" })
                expect (MentorCatalogue::fromJson (broken).error.isNotEmpty(), broken);
        }

        beginTest ("completes a lesson only past its last step, then opens the next");
        {
            Tutorials t;
            t.service.nextStep();
            t.service.openLesson ("smode", "gs_welcome");
            expect (t.service.getCurrentStep() == nullptr && t.events.isEmpty());

            t.service.openLesson ("getting_started", "gs_welcome");
            t.service.prevStep();
            t.service.nextStep();
            expect (! t.service.isLessonCompleted ("gs_welcome"));

            t.service.nextStep();
            expectEquals (t.takeEvents(), juce::String ("lessonOpened gs_welcome, stepChanged 0/2, stepChanged 1/2, "
                                                        "lessonCompleted gs_welcome, lessonOpened gs_tour, stepChanged 0/7"));
            expectEquals (storedSetting ("mentor.completedLessons"), juce::String ("gs_welcome"));
        }

        beginTest ("stays at the end of a section, and keeps the progress of earlier runs");
        {
            Tutorials t (" retired  gs_tour retired ");
            t.service.openLesson ("fullsong", "fullsong_intro");

            for (int click = 0; click < 4; ++click)
                t.service.nextStep();

            expect (t.takeEvents().endsWith ("stepChanged 2/3, lessonCompleted fullsong_intro, lessonCompleted fullsong_intro"));
            expectEquals (storedSetting ("mentor.completedLessons"), juce::String ("fullsong_intro gs_tour retired"));
        }

        beginTest ("keeps what another running program has completed meanwhile");
        {
            Tutorials untouched;
            withAppSettings ([] (auto& settings) { settings.setValue ("mentor.completedLessons", "gs_tour"); });
            untouched.service.shutdown();
            expectEquals (storedSetting ("mentor.completedLessons"), juce::String ("gs_tour"));
        }

        beginTest ("speaks the stored language, with English for what has no Spanish");
        {
            Tutorials t ("", "es");
            const MentorStep step { "Title", "Titulo", "Body", "", "", { "BTN:HOME" }, {} };
            expectEquals (t.service.stepTitle (step) + t.service.stepBody (step) + t.service.stepProps (step)[0], juce::String ("TituloBodyBTN:HOME"));

            t.service.setLanguage (Language::Spanish);
            t.service.setLanguage (Language::English);
            expectEquals (t.takeEvents(), juce::String ("languageChanged en"));
            expectEquals (t.service.stepTitle (step), step.title);
            expectEquals (storedSetting ("mentor.language"), juce::String ("en"));
        }

#if JUCE_LINUX
        beginTest ("speaks the system's language at first, and leaves the program's locale alone");
        {
            Tutorials t;
            withAppSettings ([] (auto& settings) { settings.removeValue ("mentor.language"); });
            const auto previousLocale = juce::SystemStats::getEnvironmentVariable ("LC_ALL", {});
            const juce::String programLocale (std::setlocale (LC_ALL, nullptr)); // JUCE 8 changes it whenever it draws text

            for (const auto& [locale, language] : { std::pair ("es_MX.UTF-8", Language::Spanish), std::pair ("C.UTF-8", Language::English) })
            {
                setenv ("LC_ALL", locale, 1);
                t.service.initialise();
                expect (t.service.getLanguage() == language, locale);
                expectEquals (juce::String (std::setlocale (LC_ALL, nullptr)), programLocale);
            }

            setenv ("LC_ALL", previousLocale.toRawUTF8(), 1); // empty counts as unset
        }
#endif
    }

    void checkShippedLessons()
    {
        const Tutorials t;
        juce::StringArray sectionIds;
        std::set<juce::String> lessonIds;
        auto numSteps = 0;

        for (const auto& section : t.service.getSections())
        {
            sectionIds.add (section.id);
            expect (! juce::StringArray { section.title, section.title_es, section.description, section.description_es }.contains (""), section.id);

            for (const auto& lesson : section.lessons)
            {
                lessonIds.insert (lesson.id);
                numSteps += (int) lesson.steps.size();
                expect (lesson.title.isNotEmpty() && lesson.title_es.isNotEmpty() && ! lesson.steps.empty(), lesson.id);

                for (const auto& step : lesson.steps)
                {
                    const auto isWritten = ! juce::StringArray { step.title, step.title_es, step.body, step.body_es }.contains ("");
                    const auto numLines = [] (const juce::String& text) { return juce::StringArray::fromLines (text).size(); };
                    expect (isWritten && step.props.size() <= 11, lesson.id + ": " + step.title);
                    expectEquals (numLines (step.body_es), numLines (step.body), "one language has fallen behind in " + step.title);
                }
            }
        }

        expectEquals (sectionIds.joinIntoString (" "), juce::String ("getting_started fullsong drumstem smode drumlib samplebrowser waveeditor"));
        expectEquals ((int) lessonIds.size(), 31);
        expectEquals (numSteps, 161);
    }
};

struct MentorPageTests : juce::UnitTest
{
    MentorPageTests() : UnitTest ("MentorPage", "community") {}

    void runTest() override
    {
        beginTest ("leads through a lesson that is clicked in the list, and marks it done");
        {
            Tutorials t;
            MentorPage page (t.service, t.bus);
            page.setSize (1000, 700);
            auto& list = *findWidgets<MentorSectionList> (page).front();

            for (const auto y : { -1, 27, list.getContentHeight() })
                list.mouseUp (mouseEventAt (list, { 50, y }));

            expect (hasVisibleLabel (page, "Select a lesson to begin") && ! findButton (page, "Next").isEnabled());

            list.mouseUp (mouseEventAt (list, { 50, 28 }));
            expect (hasVisibleLabel (page, "STEP 1 OF 2") && ! findButton (page, "Back").isEnabled());

            press (page, "Next");
            press (page, "Back");
            press (page, "Next");
            press (page, "Finish");
            expect (hasVisibleLabel (page, "STEP 1 OF 7") && list.getRows()[1].completed && ! list.getRows()[2].completed);

            t.takeEvents();
            press (page, "ES");
            press (page, "ES");
            press (page, utf8 ("← Return"));
            expectEquals (t.takeEvents(), juce::String ("languageChanged es, navigate back"));
            expectEquals (list.getRows()[0].title, juce::String ("Primeros pasos"));
            expectEquals (findWidgets<juce::TextEditor> (page).front()->getText(), t.service.getCurrentStep()->body_es);
        }

        beginTest ("narrows the list to the section of the page that asks, until all lessons are wanted");
        {
            Tutorials t;
            auto page = std::make_unique<MentorPage> (t.service, t.bus);
            page->setSize (1000, 700);
            const auto& list = *findWidgets<MentorSectionList> (*page).front();

            t.bus.publish ("mentor.setContextSection", "smode");
            expect (list.getBounds() == juce::Rectangle<int> (220, 28 + 6 * 26));
            press (*page, "Show all lessons");
            expect (list.getRows().size() == 38 && list.getWidth() < 220, "the scroll bar has its room");
            t.bus.publish ("mentor.setContextSection", "fullsong");
            expect (list.getRows().size() == 2 && ! findButton (*page, "Show all lessons").getToggleState());

            page.reset();
            requestSuggestedLesson (t.service, t.bus, "smode");
            expect (t.service.getCurrentLesson() == nullptr, "a page that is gone listens no more");
        }

        beginTest ("a helper button opens its section where the user left off");
        for (const auto& [section, completed, request] : { std::tuple { "drumstem", "ds_overview", "openLesson ds_step1_length, " },
                                                           std::tuple { "fullsong", "fullsong_intro", "openLesson fullsong_intro, " },
                                                           std::tuple { "unknown", "", "" } })
        {
            Tutorials t (completed);
            MentorHelperButton helper (t.service, t.bus, section);
            helper.mouseUp (mouseEventAt (helper, {}));
            expectEquals (t.takeEvents(), "setContextSection " + juce::String (section) + ", " + request + "navigate mentor");
        }

        beginTest ("the page's switch hides the helper buttons made after it");
        {
            Tutorials t;
            MentorPage page (t.service, t.bus);
            const MentorHelperButton before (t.service, t.bus, "smode");
            press (page, "Show mentor helper on pages");
            expect (before.isVisible() && ! MentorHelperButton (t.service, t.bus, "smode").isVisible());
        }

        beginTest ("only its first colon splits a prop");
        using Kind = MentorPropsStrip::Prop::Kind;
        for (const auto& [text, kind, label] : { std::tuple { " btn : S:1SH ", Kind::button, "S:1SH" },
                                                 std::tuple { "DROPDOWN:MEASURE:3 |4|5", Kind::dropdown, "MEASURE:3" },
                                                 std::tuple { "DROPDOWN:", Kind::dropdown, "" },
                                                 std::tuple { "MENU:a|b", Kind::plain, "a|b" },
                                                 std::tuple { "STEM", Kind::plain, "STEM" } })
        {
            const auto prop = MentorPropsStrip::Prop::parse (text);
            expect (prop.kind == kind && prop.label == label, text);
        }

        beginTest ("the glow comes after ten seconds, rises and falls once, and comes again");
        {
            AttentionPulse pulse;
            std::vector<float> levels (700);
            std::generate (levels.begin(), levels.end(), [&pulse] { return pulse.advance (33); });

            expect (levels[303] == 0.0f && levels[304] > 0.0f && levels[321] > 0.99f);
            expect (levels[340] == 0.0f && levels[644] == 0.0f && levels[645] > 0.0f);
        }
    }
};

MentorServiceTests mentorServiceTests;
MentorPageTests mentorPageTests;
} // namespace

#include "app/RootComponent.h"
#include "core/AppAccess.h"
#include "audio/MidiMappingService.h"
#include "separation/SModeService.h"
#include "support/FakeWindow.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"

namespace kv5
{

/** The window's content, 1100 by 750 in size, over a bus, an S-Mode and a MIDI mapping service of its own. */
struct Content
{
    explicit Content (bool withSModeSession = false)
    {
        auto service = std::make_unique<SModeService> (bus);
        smode = service.get();
        registry.registerService ("smode", std::move (service));

        auto mapping = std::make_unique<MidiMappingService> (bus);
        midi = mapping.get();
        registry.registerService ("midi_mapping", std::move (mapping));

        if (withSModeSession)
            startSModeSession();

        root = std::make_unique<RootComponent>();
        root->setSize (1100, 750);
        root->attachBus();
    }

    template <class Child>
    Child* find() const
    {
        for (auto* child : root->getChildren())
            if (auto* found = dynamic_cast<Child*> (child))
                return found;

        return nullptr;
    }

    /** The parent of the pages. */
    juce::Component& pages() const
    {
        for (auto* child : root->getChildren())
            if (child->getNumChildComponents() == RootComponent::numPages)
                return *child;

        throw std::logic_error ("no pages");
    }

    /** The index of the only page in view, -1 for none. */
    int visiblePage() const
    {
        int visible = -1;

        for (int i = 0; i < pages().getNumChildComponents(); ++i)
            if (pages().getChildComponent (i)->isVisible())
                visible = visible == -1 ? i : -2;

        return visible;
    }

    void startSModeSession()
    {
        smode->model.setStemCount (1);
        smode->model.getStem (0)->audio = std::make_shared<const juce::AudioBuffer<float>> (1, 100);
        smode->stemsReady = true;
        midi->setSModeModel (&smode->model);
    }

    EventBus bus;
    ServiceRegistry registry;
    SModeService* smode = nullptr;
    MidiMappingService* midi = nullptr;
    const juce::ScopedValueSetter<EventBus*> busInUse { ServiceLocator::bus_, &bus };
    const juce::ScopedValueSetter<ServiceRegistry*> registryInUse { ServiceLocator::registry_, &registry };
    std::unique_ptr<RootComponent> root;
};

struct RootComponentTests : juce::UnitTest
{
    RootComponentTests() : UnitTest ("RootComponent", "app") {}

    void runTest() override
    {
        beginTest ("lays out the pages and the title bar, with and without the developer view");
        {
            Content content;
            expect (content.pages().getBounds() == juce::Rectangle<int> (4, 4, 1092, 742));
            expect (content.find<PinButton>()->getBounds() == juce::Rectangle<int> (488, 8, 20, 20));
            expect (content.find<ExitButton>()->getBounds() == juce::Rectangle<int> (592, 8, 20, 20));
            expect (content.find<NotificationButton>()->getPosition() == juce::Point<int> (1068, 8));
            expect (content.find<MentorNudge>()->getBounds() == juce::Rectangle<int> (471, 34, 210, 42));

            const juce::KeyPress f12 (juce::KeyPress::F12Key);

            for (int press = 1; press < 5; ++press)
                expect (! content.root->keyPressed (f12));

            expect (! content.find<juce::ListBox>()->isVisible());
            expect (content.root->keyPressed (f12));
            expect (content.find<juce::ListBox>()->isVisible());
            expect (content.find<juce::ListBox>()->getBounds() == juce::Rectangle<int> (4, 4, 172, 562));
            expect (content.pages().getBounds() == juce::Rectangle<int> (184, 4, 912, 562));
            expect (content.find<DebugConsole>()->getBounds() == juce::Rectangle<int> (0, 570, 1100, 180));
        }

        beginTest ("keeps the title bar off the pages' lists and a little beside them, also in half a screen");
        {
            const Content content;

            for (const auto width : { 1100, 1088, 1080, 960 })
            {
                content.root->setSize (width, 1040);
                const auto titleBar = content.find<PinButton>()->getBounds().getUnion (content.find<ExitButton>()->getBounds()).expanded (6, 0);

                for (auto* list : findWidgets<juce::ComboBox> (content.pages()))
                    expect (! titleBar.intersects (content.root->getLocalArea (list, list->getLocalBounds())), list->getTooltip());
            }
        }

        beginTest ("leaves the keyboard where it is when a button of the title bar is clicked");
        {
            const Content content;

            for (const auto* button : std::initializer_list<juce::Button*> { content.find<ExitButton>(), content.find<PinButton>(), content.find<SettingsButton>(),
                                                                             content.find<DragButton>(), content.find<MentorButton>(), content.find<NotificationButton>() })
                expect (! button->getWantsKeyboardFocus() && ! button->getMouseClickGrabsKeyboardFocus(), button->getName());
        }

        beginTest ("the computer's keys go to the page that plays, and never there from another program");
        for (const auto page : { RootComponent::browserPage, RootComponent::sModePage })
        {
            const Content content (true);
            FakeWindow window (*content.root);
            const auto& player = *content.pages().getChildComponent (page);
            content.root->grabKeyboardFocus();

            for (const auto pageBefore : { RootComponent::processingPage, RootComponent::tutorialPage })
            {
                content.root->switchTo (pageBefore);
                content.root->switchTo (page);
                expect (player.hasKeyboardFocus (false));
            }

            content.root->switchTo (RootComponent::processingPage);
            window.isActive = false;
            window.getPeer()->handleFocusLoss();
            content.root->switchTo (page);

            for (auto* stem : findWidgets<StemWaveformComponent> (*content.root))
                stem->mouseEnter (mouseEventAt (*stem, {}));

            expect (! window.isActive);

            window.isActive = true;
            window.getPeer()->handleFocusGain();
            expect (player.hasKeyboardFocus (false));
        }

        beginTest ("for the length of a double click the page is out of reach where the mouse was pressed");
        {
            const Content content;
            content.root->setVisible (true);
            const auto isInReach = [&] { return content.pages().isParentOf (content.root->getComponentAt (5, 5)); };
            expect (isInReach());
            content.root->switchTo (RootComponent::browserPage);
            expect (! isInReach());
            expect (pumpMessagesUntil (isInReach));
        }

        beginTest ("shows one page and remembers the one before it");
        {
            Content content;
            auto& root = *content.root;
            expectEquals (content.visiblePage(), 0);

            const struct { int target, current, previous, visible; } steps[] = {
                { 3, 3, 0, 3 }, { 1, 1, 3, 1 }, { 1, 1, 3, 1 }, { 11, 11, 1, -1 }, { -1, -1, 11, -1 }, { 0, 0, -1, 0 }
            };

            for (const auto& step : steps)
            {
                root.switchTo (step.target);
                expectEquals (root.getCurrentPage(), step.current);
                expectEquals (root.getPreviousPage(), step.previous);
                expectEquals (content.visiblePage(), step.visible);
                expectEquals (ServiceLocator::uiState_.currentPage, step.current);
            }

            content.find<juce::ListBox>()->selectRow (5);
            expectEquals (root.getCurrentPage(), 5);
            expectEquals (root.getPreviousPage(), 0);
        }

        beginTest ("goes back on request and opens the tutorial for the page in view");
        {
            Content content;
            auto& root = *content.root;
            juce::String section;
            content.bus.subscribe ("mentor.setContextSection", [&section] (const juce::var& id) { section = id.toString(); });

            root.switchTo (RootComponent::browserPage);
            root.switchTo (RootComponent::sModePage);
            content.find<MentorButton>()->onClick();
            expectEquals (root.getCurrentPage(), (int) RootComponent::tutorialPage);
            expectEquals (section, juce::String ("smode"));

            content.bus.publish ("ui.navigate", "back");
            expectEquals (root.getCurrentPage(), (int) RootComponent::sModePage);
            expectEquals (root.getPreviousPage(), (int) RootComponent::browserPage, "the tutorial is no stop on the way back");
            content.bus.publish ("ui.navigate", "sideways");
            expectEquals (root.getCurrentPage(), (int) RootComponent::sModePage);
        }

        beginTest ("ends the S-Mode session on the way to the start page, but not when the content is built over it");
        for (const auto byBackButton : { false, true })
        {
            Content content (true);
            expectEquals (content.visiblePage(), (int) RootComponent::sModePage);
            expect (content.smode->stemsReady);

            if (byBackButton)
                dynamic_cast<SModePage&> (*content.pages().getChildComponent (RootComponent::sModePage)).onBack();
            else
                content.root->switchTo (RootComponent::startPage);

            expectEquals (content.visiblePage(), (int) RootComponent::startPage);
            expect (! content.smode->stemsReady);
            expect (content.smode->model.stems.empty());
            expect (! content.midi->hasSModeModel());
        }

        beginTest ("opens the editor for a request, unless the window is gone by then");
        {
            auto content = std::make_unique<Content>();
            const auto payload = makePayload ({ { "file", "/music/kick.wav" } });

            content->bus.publish ("wave_editor.open", payload);
            expect (pumpMessagesUntil ([&] { return content->visiblePage() == RootComponent::secondEditorPage; }));

            content->bus.publish ("wave_editor.open", payload);
            content = nullptr;
            deliverPostedMessages();
        }

        beginTest ("takes dropped files on the start page only");
        {
            Content content;
            expect (content.root->isInterestedInFileDrag ({ "/music/notes.txt", "/music/SONG.WAV" }));
            expect (! content.root->isInterestedInFileDrag ({ "/music/notes.txt" }));

            content.root->switchTo (RootComponent::browserPage);
            expect (! content.root->isInterestedInFileDrag ({ "/music/SONG.WAV" }));
        }
    }
};

static RootComponentTests rootComponentTests;

} // namespace kv5

#include "EditorSupport.h"
#include "editor/ParameterCatalogue.h"
#include "editor/sections/BreadcrumbComponent.h"
#include "editor/sections/ParameterSection.h"

namespace kv4juce
{

struct EditorSectionTests : juce::UnitTest
{
    EditorSectionTests() : UnitTest ("EditorSections", "editor") {}

    void runTest() override
    {
        const CleanEditorHome home;
        testWaveform();
        testStrip();
        testBreadcrumbs();
        testFixedStages();
    }

    void testWaveform()
    {
        BufferSource source;
        WaveformSection section;
        auto& viewer = section.getViewer();
        section.setBufferSource (&source);

        beginTest ("loads channels into the source, and refuses none");
        section.loadExternalAudio ({}, 8000, "empty");
        expectEquals (source.getBuffer()->getNumSamples(), 22050);

        viewer.setTrimEnd (0.5f);
        section.loadExternalAudioStereo ({ { 0.1f, 0.2f }, { 0.3f }, { 0.4f, 0.5f } }, 8000, "ragged");
        expectEquals (source.getBuffer()->getNumChannels(), 2);
        expectEquals (source.getBuffer()->getSample (0, 1), 0.2f);
        expectEquals (source.getBuffer()->getMagnitude (1, 0, 2), 0.0f);
        expectEquals (source.trimEnd.load(), 1.0f);

        beginTest ("plays from the start on request, but not twice at once, and follows the source to its end");
        source.position = 1;
        expect (pumpMessagesUntil ([&] { viewer.onPlayRequested(); return source.playing.load(); }));
        const auto acceptedAt = juce::Time::getMillisecondCounter();
        expect (source.position == 0 && viewer.isPlaying);

        source.position = 1;
        viewer.onPlayRequested();
        expect (source.position == 1 || juce::Time::getMillisecondCounter() - acceptedAt > 20);

        pullBlock (source, 8);
        expect (pumpMessagesUntil ([&] { return ! viewer.isPlaying; }));

        findButton (section, "Loop").setToggleState (true, juce::sendNotificationSync);
        expect (source.looping);
    }

    void testStrip()
    {
        beginTest ("offers every effect there is, and a long chain can be scrolled to both ends");
        EffectsSection strip;
        strip.setSize (900, 60);
        strip.showMenu = [] (juce::PopupMenu menu, juce::Component*, std::function<void (int)> useChoice)
        {
            for (juce::PopupMenu::MenuItemIterator items (menu, true); items.next();)
                useChoice (items.getItem().itemID);
        };
        strip.showAddMenu();

        std::set<juce::String> types;

        for (const auto& entry : strip.getEntries())
            if (! parametersOfEffect (entry.type).empty())
                types.insert (entry.type);

        expectEquals (types.size(), parameterCatalogue().size());
        expectEquals (types.size(), strip.getEntries().size(), "an effect without controls");

        auto& viewport = *findWidgets<juce::Viewport> (strip).front();
        expect (viewport.getViewArea().contains (strip.getEntries().back().button->getBounds()));
        expect (viewport.getHorizontalScrollBar().isVisible());
    }

    void testBreadcrumbs()
    {
        beginTest ("the trail steps like an undo history of ten states");
        BreadcrumbComponent trail;
        juce::String reported;
        trail.onStateSelected = [&] (const BreadcrumbState& state) { reported << state.description << " "; };
        trail.setSize (300, 30);
        trail.clearTrail();

        auto &back = findButton (trail, "<"), &forth = findButton (trail, ">");
        expect (! back.isEnabled() && ! forth.isEnabled());

        for (int number = 1; number <= 11; ++number)
            trail.addState (juce::String (number), 0.0, 1.0, 0.0, 1.0);

        expectEquals ((int) findWidgets<juce::Button> (trail).size(), 2 + 2);
        findButton (trail, "10").onClick();
        back.onClick();
        expectEquals (forth.getTooltip(), juce::String ("Go to: 10"));

        trail.addState ("new", 0.0, 1.0, 0.0, 1.0);
        trail.redo();
        trail.navigateToState ("unknown");

        for (int step = 0; step < 20; ++step)
            trail.undo();

        forth.onClick();
        expectEquals (reported, juce::String ("10 9 9 8 7 6 5 4 3 2 3 "));
    }

    void testFixedStages()
    {
        beginTest ("the sliders of the fixed stages reach them while a source is attached");
        BufferSource source;
        ParameterSection section;
        const auto sliders = findWidgets<juce::Slider> (section);

        section.setBufferSource (&source);
        sliders.at (1)->setValue (8.0, juce::sendNotificationSync);
        sliders.at (6)->setValue (-3.0, juce::sendNotificationSync);
        section.setBufferSource (nullptr);
        sliders.at (1)->setValue (2.0, juce::sendNotificationSync);

        expectEquals (source.withChain ([] (auto& chain) { return chain.getCompressor()->getParameter ("ratio"); }), 8.0f);
        expectEquals (source.withChain ([] (auto& chain) { return chain.getEQ()->getParameter ("high_gain"); }), -3.0f);
    }
};

static EditorSectionTests editorSectionTests;

} // namespace kv4juce

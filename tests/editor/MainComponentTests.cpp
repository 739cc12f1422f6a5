#include "EditorSupport.h"
#include "editor/ParameterCatalogue.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"

namespace kv4juce
{

namespace
{
/** A shell on a source of its own, worked as a user does. */
struct Editor
{
    explicit Editor (const juce::File& presetFolder) : shell (presetFolder.getFullPathName())
    {
        shell.setBufferSource (source);
        shell.setSize (1000, 640);
        shell.onNotice = [this] (const juce::String& text) { notice = text; };
        shell.onApplyEdits = [this] (const juce::AudioBuffer<float>& edited, const juce::String& path, int index)
        {
            exported = edited;
            exportedAs = path + " " + juce::String (index);
        };
    }

    void open (const juce::String& path, int index = 3)
    {
        shell.loadSample (signals::kick(), signals::sampleRate);
        shell.setSampleInfo (path, index);
    }

    EffectsSection& strip() { return shell.getEffectsSection(); }
    ParameterPanel& panel() { return shell.getParameterPanel(); }
    const EffectsSection::EffectEntry& entry (size_t index) { return strip().getEntries().at (index); }

    bool add (const juce::String& name) { return chooseFromMenu (strip(), [&] { strip().showAddMenu(); }, name); }
    bool loadPreset() { return chooseFromMenu (strip(), [&] { strip().loadPreset(); }, "Effect Chain "); }

    bool rightClick (size_t index, const juce::String& item)
    {
        juce::Component& button = *entry (index).button;
        return chooseFromMenu (strip(), [&] { button.mouseUp (mouseEventAt (button, {}, juce::ModifierKeys::rightButtonModifier)); }, item);
    }

    juce::String describeStrip()
    {
        juce::StringArray names;

        for (const auto& each : strip().getEntries())
            names.add (each.button->getAlpha() < 1.0f ? "(" + each.name + ")" : each.name);

        return names.joinIntoString (" ");
    }

    juce::AudioBuffer<float> preview()
    {
        pumpMessagesUntil ([&] { return ! shell.isRendering(); });
        return *source.getHeardAudio();
    }

    const juce::AudioBuffer<float>& leave()
    {
        exported = {};
        shell.keyPressed (juce::KeyPress (juce::KeyPress::escapeKey));
        pumpMessagesUntil ([&] { return exported.getNumSamples() > 0; });
        return exported;
    }

    BufferSource source;
    MainComponent shell;
    juce::AudioBuffer<float> exported;
    juce::String exportedAs, notice;
};
} // namespace

struct EditorShellTests : juce::UnitTest
{
    EditorShellTests() : UnitTest ("EditorShell", "editor") {}

    void runTest() override
    {
        for (const auto test : { &EditorShellTests::testOneSignal, &EditorShellTests::testPanel, &EditorShellTests::testSessions,
                                 &EditorShellTests::testDamagedSession, &EditorShellTests::testLastRun, &EditorShellTests::testPresets,
                                 &EditorShellTests::testRestoredStrip, &EditorShellTests::testMixing, &EditorShellTests::testTails })
        {
            const CleanEditorHome home;
            const TemporaryFolder presets;
            (this->*test) (presets.get());
        }
    }

    void testOneSignal (const juce::File& presets)
    {
        beginTest ("what is heard is what is drawn and handed back");
        Editor editor (presets);
        editor.open ("/tmp/kick.wav");

        for (const auto* name : { "Reverse", "RoZeru+", "Reverb" })
            expect (editor.add (name));

        auto& section = editor.shell.getWaveformSection();
        editor.shell.setHandles ({ 0.1f, 0.7f, 0.05f, 0.6f });
        editor.panel().setParameterValue ("room_size", 0.3f);

        const auto exported = editor.leave();
        expectEquals (editor.exportedAs, juce::String ("/tmp/kick.wav 3"));
        expectEquals (exported.getNumChannels(), 1);
        expectGreaterThan (editor.preview().getNumSamples(), signals::kick().getNumSamples(), "the reverb's tail");

        section.restartPlayback();
        expectEquals (largestDifference (pullBlock (editor.source, exported.getNumSamples()), exported), 0.0f);

        const auto peaks = WaveformViewer::generateDisplayWaveformFromData ({ exported.getReadPointer (0), exported.getReadPointer (0) + exported.getNumSamples() }, 1000);
        expect (section.getViewer().displayPoints == peaks);

        beginTest ("the gain is only for listening");
        findWidgets<juce::Slider> (section).front()->setValue (-20.0, juce::sendNotificationSync);
        expectWithinAbsoluteError (editor.source.gain.load(), 0.1f, 1.0e-6f);

        const auto drawn = section.getViewer().displayPoints;
        editor.shell.updateWaveformWithEffects();
        expectEquals (largestDifference (editor.leave(), exported), 0.0f);
        expect (section.getViewer().displayPoints == drawn);

        beginTest ("a bypassed or removed effect leaves the sound");
        expect (editor.rightClick (0, "Bypass") && editor.rightClick (1, "Remove") && editor.rightClick (1, "Remove"));
        expectEquals (editor.describeStrip(), juce::String ("(Reverse)"));
        expectEquals (largestDifference (editor.preview(), signals::kick()), 0.0f);
        expect (findWidgets<ParameterControl> (editor.panel()).empty());

        expect (editor.rightClick (0, "Un-bypass"));
        expectGreaterThan (largestDifference (editor.preview(), signals::kick()), 0.1f);

        beginTest ("what is heard goes no further than a file can");
        editor.add ("Limiter");
        editor.panel().setParameterValue ("gain", 12.0f);
        editor.shell.setHandles ({});
        const auto hot = editor.leave();
        expectEquals (hot.getMagnitude (0, hot.getNumSamples()), 1.0f);

        beginTest ("an edit that is opened again sounds the same");
        editor.add ("RoZeru+");
        const auto noisy = editor.leave();
        editor.open ("/tmp/kick.wav");
        expectEquals (largestDifference (editor.leave(), noisy), 0.0f);
    }

    void testTails (const juce::File& presets)
    {
        beginTest ("the trim start and the fade-in stay on their frames while tails come and go, also out of the session");
        Editor editor (presets);
        const auto heardRange = [&]
        {
            const auto numFrames = editor.preview().getNumSamples();
            return EditedRange ({ editor.source.fadeIn, editor.source.fadeOut, editor.source.trimStart, editor.source.trimEnd }, numFrames);
        };

        editor.open ("/tmp/kick.wav");
        editor.shell.setHandles ({ 0.1f, 1.0f, 0.1f, 1.0f });
        const auto dry = heardRange();

        editor.add ("Delay");
        const auto wet = heardRange();
        expectEquals (wet.start, dry.start);
        expectEquals (wet.fadeInLength, dry.fadeInLength);
        expectEquals (wet.start + wet.length, editor.preview().getNumSamples());
        expectEquals (editor.leave().getNumSamples(), wet.length);

        editor.open ("/tmp/kick.wav");
        expect (heardRange() == wet);
        editor.rightClick (0, "Bypass");
        expect (heardRange() == dry);

        beginTest ("trims in a tail that is gone still leave something to hear, and come back with it");

        for (const auto trimStart : { 0.04f, 0.5f })
        {
            editor.rightClick (0, "Un-bypass");
            editor.preview();
            editor.shell.setHandles ({ 0.3f, 0.6f, trimStart, trimStart + 0.3f });
            const auto edited = heardRange();
            editor.rightClick (0, "Bypass");
            expectGreaterThan (heardRange().length, dry.length / 10);
            editor.rightClick (0, "Un-bypass");
            expect (heardRange() == edited);
            editor.rightClick (0, "Bypass");
        }

        beginTest ("an effect that was only tried leaves even the shortest fade as it was");
        editor.open ("/tmp/other.wav");
        editor.shell.setHandles ({ 0.005f, 0.9f, 0.1f, 0.8f });
        const auto untouched = heardRange();
        editor.add ("Delay");
        editor.preview();

        for (const auto feedback : { 0.9f, 0.1f })
        {
            editor.panel().setParameterValue ("feedback", feedback);
            editor.preview();
        }

        editor.rightClick (0, "Remove");
        expect (heardRange() == untouched);
    }

    void testPanel (const juce::File& presets)
    {
        beginTest ("the panel of a new effect shows what is heard, on a first and on a restored strip");
        Editor editor (presets);

        for (int visit = 0; visit < 2; ++visit)
        {
            editor.open ("/tmp/kick.wav");

            for (const auto& [type, specs] : parameterCatalogue())
            {
                editor.strip().addEffect (type, type, "new");

                for (const auto& spec : specs)
                    expectWithinAbsoluteError (editor.panel().getParameterValue (spec.id),
                                               editor.source.withChain ([&] (auto& chain) { return chain.findEffect ("new")->getParameter (spec.id); }),
                                               0.006f, type + " " + spec.id);

                editor.rightClick (0, "Remove");
            }

            editor.leave();
        }

        beginTest ("two effects of one type keep their own values");
        editor.add ("Delay");
        editor.panel().setParameterValue ("mix", 0.8f);
        editor.add ("Delay");
        expectWithinAbsoluteError (editor.panel().getParameterValue ("mix"), 0.3f, 1.0e-6f);
        editor.entry (0).button->onClick();
        expectWithinAbsoluteError (editor.panel().getParameterValue ("mix"), 0.8f, 1.0e-6f);
        expect (editor.entry (0).button->getToggleState() && ! editor.entry (1).button->getToggleState());

        beginTest ("a long chain comes back with the effect in view that the panel shows");
        const auto viewX = [&] { return findWidgets<juce::Viewport> (editor.strip()).front()->getViewPositionX(); };

        for (int i = 0; i < 10; ++i)
            editor.add ("Delay");

        expectGreaterThan (viewX(), 0);
        editor.leave();
        editor.open ("/tmp/kick.wav");
        expect (viewX() == 0 && editor.panel().getParameterValue ("mix") > 0.7f);
    }

    void testSessions (const juce::File& presets)
    {
        beginTest ("every sample gets its own edit back");
        const auto kickSession = MainComponent::getEditSessionFile ("/tmp/kick.wav");
        expectEquals (kickSession.getFileName(), juce::String ("sample_-1860864277.json"));
        expectEquals (MainComponent::getEditSessionFile (juce::CharPointer_UTF8 ("/tmp/Größe.wav")).getFileName(), juce::String ("sample_-2014266712.json"));

        Editor editor (presets);
        auto& section = editor.shell.getWaveformSection();

        editor.open ("/tmp/kick.wav");
        editor.add ("Compressor");
        editor.panel().setParameterValue ("ratio", 8.0f);
        editor.rightClick (0, "Bypass");
        editor.add ("Limiter");
        editor.panel().setParameterValue ("ceiling", -6.0f);
        expectWithinAbsoluteError (editor.panel().getParameterValue ("gain"), -3.1f, 0.01f);
        editor.add ("Delay");
        editor.preview();
        editor.shell.setHandles ({ 0.2f, 0.8f, 0.5f, 0.9f });
        const auto firstExport = editor.leave();

        editor.open ("/tmp/other.wav");
        const auto saved = kickSession.loadFileAsString();
        const auto otherSession = MainComponent::getEditSessionFile ("/tmp/other.wav");
        expectEquals (editor.describeStrip(), juce::String());
        expectEquals (largestDifference (editor.preview(), signals::kick()), 0.0f);

        section.setHandles ({ 0.0f, 1.0f, 0.0f, 0.3f });
        section.getViewer().onTrimDragged (0.0f, 0.3f);
        expect (pumpMessagesUntil ([&] { return otherSession.loadFileAsString().contains ("0.3"); }));
        expectEquals (kickSession.loadFileAsString(), saved);

        editor.shell.setSampleInfo ("/tmp/kick.wav", 0);
        expectEquals (editor.describeStrip(), juce::String ("(compressor) limiter delay"));
        expectEquals (editor.panel().getParameterValue ("ratio"), 8.0f);
        expectEquals (editor.source.trimStart.load(), 0.5f);
        expectEquals (editor.source.trimEnd.load(), 0.9f);
        expectEquals (editor.source.fadeOut.load(), 0.8f);

        auto fresh = signals::kick();
        editor.source.withChain ([&] (auto& chain) { chain.renderWhole (fresh, signals::sampleRate); });
        expectEquals (largestDifference (editor.preview(), fresh), 0.0f);
        expectEquals (largestDifference (editor.leave(), firstExport), 0.0f);

        beginTest ("a sample without a path is not taken for the one before");
        editor.shell.loadSample (signals::hat(), signals::sampleRate);
        editor.leave();
        expectEquals (editor.exportedAs, juce::String (" -1"));
    }

    void testDamagedSession (const juce::File& presets)
    {
        beginTest ("a sample with a damaged session opens clean, and the file stays until the edits are applied");
        const auto session = MainComponent::getEditSessionFile ("/tmp/kick.wav");
        session.create();
        session.replaceWithText ("[1");

        Editor editor (presets);
        editor.add ("Reverse");
        editor.open ("/tmp/kick.wav");
        editor.add ("Tremolo");
        expect (pumpMessagesUntil ([] { return WaveEditorState::getDefaultSessionFile().loadFileAsString().contains ("tremolo"); }));
        expectEquals (session.loadFileAsString(), juce::String ("[1"));
        expectEquals (editor.describeStrip(), juce::String ("Tremolo"));

        editor.leave();
        expect (session.loadFileAsString().contains ("tremolo"));

        beginTest ("what a session leaves out doesn't come from the sample before");
        MainComponent::getEditSessionFile ("/tmp/other.wav").replaceWithText ("{}");
        editor.open ("/tmp/other.wav");
        expectEquals (editor.describeStrip(), juce::String());
    }

    void testLastRun (const juce::File& presets)
    {
        beginTest ("the effects of the last run are shown, and heard");
        WaveEditorState lastRun;
        lastRun.upsertEffect ("a", "reverse", "reverse");
        lastRun.saveSession();

        Editor editor (presets);
        editor.shell.loadSample (signals::kick(), signals::sampleRate);
        expectEquals (editor.describeStrip(), juce::String ("reverse"));
        expectGreaterThan (largestDifference (editor.preview(), signals::kick()), 0.1f);
    }

    void testMixing (const juce::File& presets)
    {
        beginTest ("opening, rendering and moving handles leave the view no audio to mix");
        Editor editor (presets);
        auto& section = editor.shell.getWaveformSection();
        int numFetches = 0;
        section.getViewer().processedAudioProvider = [&] { return ++numFetches, juce::AudioBuffer<float>(); };

        editor.open ("/tmp/kick.wav");
        editor.add ("Reverb");
        editor.preview();
        editor.shell.setHandles ({ 0.1f, 0.7f, 0.05f, 0.6f });
        expectEquals (numFetches, 0);
    }

    void testRestoredStrip (const juce::File& presets)
    {
        beginTest ("new effects and presets sound the same on a restored strip");
        Editor editor (presets);
        editor.open ("/tmp/kick.wav");
        editor.add ("Reverse");
        editor.add ("Tapestop");
        findButton (editor.strip(), "SAVE").onClick();
        const auto saved = editor.leave();

        editor.open ("/tmp/kick.wav");
        expect (editor.rightClick (0, "Remove") && editor.rightClick (0, "Remove") && editor.add ("Reverse") && editor.add ("Tapestop"));
        expectEquals (largestDifference (editor.preview(), saved), 0.0f);

        expect (editor.loadPreset());
        expectEquals (largestDifference (editor.preview(), saved), 0.0f);
        expectEquals (editor.panel().getParameterValue ("tempo_sync"), 0.0f);
    }

    void testPresets (const juce::File& presets)
    {
        beginTest ("a preset replaces the chain and sounds as when it was saved");
        Editor editor (presets);
        editor.open ("/tmp/kick.wav");
        expect (! editor.loadPreset());

        editor.add ("Limiter");
        editor.panel().setParameterValue ("ceiling", -9.0f);
        editor.add ("Phaser");
        editor.rightClick (1, "Bypass");
        editor.add ("Delay");
        editor.panel().setParameterValue ("bpm", 240.0f);
        const auto saved = editor.preview();
        findButton (editor.strip(), "SAVE").onClick();

        editor.open ("/tmp/other.wav");
        editor.add ("Bitcrusher");
        expect (editor.loadPreset());
        expectEquals (editor.describeStrip(), juce::String ("Limiter (Phaser) Delay"));
        expectEquals (editor.panel().getParameterValue ("bpm"), 240.0f);
        expectEquals (largestDifference (editor.preview(), saved), 0.0f);

        editor.leave();
        editor.open ("/tmp/other.wav");
        expectEquals (largestDifference (editor.preview(), saved), 0.0f, "also out of the session");

        beginTest ("a damaged preset leaves the chain alone");
        presets.getChildFile ("user").findChildFiles (juce::File::findFiles, false)[0].replaceWithText ("{ half");
        expect (editor.loadPreset());
        expectEquals (editor.describeStrip(), juce::String ("limiter (phaser) delay"));
        expect (editor.notice.startsWith ("Could not load"));

        beginTest ("the answer to a menu of a strip that is gone does nothing");
        std::function<void (int)> answer;
        editor.strip().showMenu = [&] (juce::PopupMenu, juce::Component*, std::function<void (int)> useChoice) { answer = useChoice; };
        editor.strip().showAddMenu();
        editor.open ("/tmp/other.wav");
        answer (101);
        expectEquals ((int) editor.strip().getEntries().size(), 3);
    }
};

static EditorShellTests editorShellTests;

} // namespace kv4juce

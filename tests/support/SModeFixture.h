#pragma once

#include "audio/MidiMappingService.h"
#include "core/ServiceLocator.h"
#include "pages/smode/SModePage.h"
#include "separation/SModeService.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"

namespace kv5
{

/** The S-Mode page over the real sampler, with a clock, keys, menus and file drags that the test works by hand. */
class SModeFixture
{
public:
    static constexpr int beat = 22050; ///< Frames at 120 BPM.

    /** Vocals, Bass, Drums and Melody stand at these, so that a sum tells which of them sound. */
    static constexpr float levels[] { 0.03125f, 0.0625f, 0.125f, 0.25f };

    SModeFixture()
    {
        registry.registerService ("midi_mapping", std::unique_ptr<IService> (&midi));
        midi.prepareToPlay (512, 44100.0);

        page->nowMs = [this] { return clockMs; };
        page->isKeyDown = [this] (int keyCode) { return keysDown.count (keyCode) > 0; };
        page->startFileDrag = [this] (const juce::StringArray& paths) { dragged = paths; };
        page->showMenu = [this] (auto, auto&, auto onChosen) { choose = onChosen; };
        page->setSize (1200, 600);
    }

    ~SModeFixture()
    {
        page.reset();
        midi.setSModeModel (nullptr);
        model.clear();
    }

    /** Four stereo stems. With a tempo of 0 the page detects one. */
    void loadSong (int numFrames = 4 * beat, double bpm = 120.0)
    {
        service.reset();
        service.sourceFile = song;
        model.setStemCount (4);
        model.bpm = bpm;

        for (int i = 0; i < 4; ++i)
        {
            model.getStem (i)->name = juce::StringArray { "Vocals", "Bass", "Drums", "Melody" }[i];
            setAudio (i, numFrames, [i] (int) { return levels[i]; });
        }

        page->onStemsReady (service);
    }

    template <class SampleAt>
    void setAudio (int stemIndex, int numFrames, SampleAt sampleAt)
    {
        auto audio = std::make_shared<juce::AudioBuffer<float>> (2, numFrames);
        std::generate_n (audio->getWritePointer (0), numFrames, [&, frame = 0]() mutable { return sampleAt (frame++); });
        audio->copyFrom (1, 0, *audio, 0, 0, numFrames);

        auto& stem = *model.getStem (stemIndex);
        stem.audio = audio;
        stem.spectralColours = { juce::Colours::red }; // spares the lanes their analysis
        stem.spectralColoursValid = true;
    }

    juce::Button& button (const char* text) const { return findButton (*page, juce::String::fromUTF8 (text)); }
    StemWaveformComponent& stemLane (int index) const { return *findWidgets<StemWaveformComponent> (*page).at ((size_t) index); }
    std::vector<SequencerLaneComponent*> lanes() const { return findWidgets<SequencerLaneComponent> (*page); }
    juce::TextEditor& bpmField() const { return *findWidgets<juce::TextEditor> (*page).front(); }
    const std::vector<Segment>& segments (int stemIndex) const { return model.getStem (stemIndex)->segments; }

    void click (const char* text)
    {
        if (auto& clicked = button (text); clicked.getClickingTogglesState())
            clicked.setToggleState (! clicked.getToggleState(), juce::sendNotificationSync);
        else
            clicked.onClick();
    }

    bool press (int keyCode, int modifiers = 0) { return page->keyPressed (juce::KeyPress (keyCode, modifiers, 0), nullptr); }

    /** "36 - 37", with a dash for a segment without a note. */
    juce::String notes (int stemIndex) const
    {
        juce::StringArray names;

        for (const auto& segment : segments (stemIndex))
            names.add (segment.midiNote >= 0 ? juce::String (segment.midiNote) : "-");

        return names.joinIntoString (" ");
    }

    /** Plays on, past the micro-fade, and gives the last sample. */
    float listen (int numFrames = 256)
    {
        juce::AudioBuffer<float> output (2, numFrames);
        output.clear();
        midi.getNextAudioBlock (juce::AudioSourceChannelInfo (output));
        return output.getSample (0, numFrames - 1);
    }

    /** The first segment of a stem. */
    static PatternSlot slot (int stemIndex, int startCell, int cellSpan)
    {
        PatternSlot made { stemIndex, 0, 'A', false };
        made.startCell = startCell;
        made.cellSpan = cellSpan;
        return made;
    }

    void arrange (int position, std::vector<PatternSlot> slots)
    {
        auto& lane = *lanes().at ((size_t) position);
        lane.slots = std::move (slots);
        lane.buildSlotComponents();
    }

    EventBus bus;
    SModeService service { bus };
    SModeSegmentModel& model = service.model;
    ServiceRegistry registry; // owns the sampler
    MidiMappingService& midi = *new MidiMappingService (bus);

    juce::File song = juce::File::getCurrentWorkingDirectory().getChildFile ("song.wav"); ///< That loadSong() brings.
    double clockMs = 0.0;
    std::set<int> keysDown;
    juce::StringArray dragged;
    std::function<void (int itemId)> choose; ///< Answers the last menu.

private:
    const juce::ScopedValueSetter<EventBus*> busInUse { ServiceLocator::bus_, &bus };
    const juce::ScopedValueSetter<ServiceRegistry*> registryInUse { ServiceLocator::registry_, &registry };

public:
    std::unique_ptr<SModePage> page = std::make_unique<SModePage> (bus);
};

} // namespace kv5

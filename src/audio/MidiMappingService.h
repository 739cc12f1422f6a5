#pragma once

#include "core/EventBus.h"
#include "core/Liveness.h"
#include "core/ServiceRegistry.h"
#include "audio/SModeModelReader.h"
#include "audio/SModeTransport.h"
#include "audio/SamplePreviewCache.h"
#include "audio/SampleVoices.h"

#include <future>
#include <set>

namespace kv5
{

/** The sampler: MIDI notes and computer keys play samples and segments of the stem sampler.

    Each of the 128 notes has a slot for a sample. Notes 48 to 67 belong to the browser's current page, samples
    of other places take the free notes around them, and MIDI learn locks a sample to a note. While a segment
    model is set, notes that have segments play these instead. A file that is too long for the sample cache is decoded
    when its note is first played, and sounds that much later. Registered as "midi_mapping".

    Notes may arrive on any thread but the audio thread, everything else belongs to the message thread. All
    notices are published there, on the bus that getBus() returns.
*/
class MidiMappingService : public IService,
                           public juce::AudioSource,
                           public juce::MidiInputCallback,
                           public SamplePreviewCache::Listener,
                           private juce::MultiTimer
{
public:
    using SharedBuffer = SamplePreviewCache::SharedBuffer;

    /** The note of the browser's first tile. */
    static constexpr int firstBrowserNote = 48;

    struct SlotMeta
    {
        int note = 0;
        juce::File file;
        double sampleRate = 44100.0;
        bool locked = false;
    };

    struct SlotInfo
    {
        int note = 0;
        juce::File file;
        SharedBuffer buffer;
        double sampleRate = 44100.0;
        bool locked = false;
    };

    /** Uses a bus of its own until busPtr_ is set. */
    MidiMappingService();
    explicit MidiMappingService (EventBus& bus);
    ~MidiMappingService() override;

    void initialise() override;
    void shutdown() override;

    EventBus* busPtr_ = nullptr;
    EventBus& getBus() noexcept { return busPtr_ != nullptr ? *busPtr_ : ownBus; }

    //==============================================================================
    /** Enables all MIDI inputs, also those that come later, listens to them and plays through the manager's device. */
    void connectToDeviceManager (juce::AudioDeviceManager* manager);
    void disconnectFromDeviceManager();

    /** 1 to 16, or 0 for all channels. Holds for all inputs. */
    void setMidiChannelFilter (int channel);
    int getMidiChannelFilter() const noexcept { return channelFilter; }
    void handleIncomingMidiMessage (juce::MidiInput* source, const juce::MidiMessage& message) override;

    //==============================================================================
    /** Takes the samples from this cache, which must be taken away again (null) before it is destroyed. */
    void setSampleCache (SamplePreviewCache* cache);

    /** Puts the first 20 files on notes 48 to 67, but for locked notes and for files that are locked elsewhere. */
    void autoMapBrowserPage (const std::vector<juce::File>& files);
    void autoMapBrowserPage (const juce::Array<juce::File>& files);

    /** Gives a note that isn't locked its audio. An empty buffer leaves it silent. */
    void setAutoMapBuffer (int note, const juce::AudioBuffer<float>& buffer, double sampleRate);

    void lockSampleToNote (int note, const juce::File& file);
    void unlockNote (int note);
    bool isNoteLocked (int note) const;

    /** An empty file when the note isn't locked. */
    juce::File getLockedFile (int note) const;

    /** -1 when the file isn't locked. */
    int getLockedNoteForFile (const juce::File& file) const;

    /** -1 when no note plays the file. */
    int noteForSample (const juce::File& file) const;

    /** The note that plays the file already, or a free one outside the browser's range; -1 when there is none. */
    int registerSampleAtNextFreeNote (const juce::File& file);

    void mapSampleToNote (int note, const juce::File& file);
    void clearMapping (int note);
    void clearAllMappings();
    void restoreSlot (int note, const juce::File& file, SharedBuffer buffer, double sampleRate, bool locked);

    std::vector<SlotMeta> getOccupiedSlotsMeta() const;

    /** The slots that have audio, which is loaded here where it is missing. */
    std::vector<SlotInfo> getOccupiedSlots() const;

    void sampleLoaded (const juce::File& file) override;

    //==============================================================================
    /** The next note plays nothing: the file is locked to it. */
    void beginMidiLearnForFile (const juce::File& file);

    /** The next note plays nothing and is announced. */
    void beginMidiLearnForSMode();
    void beginMidiLearn (int tileIndex);
    void endMidiLearn();

    /** True from the begin of MIDI learn to its end. Only to be read. */
    std::atomic<bool> midiLearnMode { false };

    //==============================================================================
    /** Two octaves on the computer's keyboard; -1 for keys without a note. */
    static int keyToMidiNote (const juce::KeyPress& key);
    static juce::String noteNumberToName (int note);

    /** True when the key has a note, also for the repeats of a held key, which play nothing. */
    bool handleKeyPress (const juce::KeyPress& key);
    bool handleKeyRelease (const juce::KeyPress& key);

    std::atomic<bool> computerKeyboardMidiEnabled { true };
    void setComputerKeyboardMidiEnabled (bool enabled) { computerKeyboardMidiEnabled = enabled; }

    //==============================================================================
    std::atomic<bool> mono { false };       ///< A note silences everything before it sounds.
    std::atomic<bool> sampleGate { false }; ///< A note-off ends its note's sounds.
    std::atomic<bool> loopGate { false };   ///< Slots loop, and a note-off ends sounds that loop.

    void handleNoteOn (int channel, int note, float velocity);
    void handleNoteOff (int channel, int note);

    /** Plays audio that belongs to no note, so no note-off ends it. */
    void playBufferDirect (SharedBuffer buffer, double sampleRate, float gain, bool loop);

    /** Loops the audio from that frame on or, when it sounds already, lets it go on. Everything else fades out. */
    void playInPlaceOfAll (SharedBuffer buffer, double sampleRate, int firstFrame);
    void stopAllVoices();

    /** At once, and without keeping their audio. */
    void killAllVoices();
    void killVoicesForNote (int note);

    void prepareToPlay (int samplesPerBlockExpected, double sampleRate) override;
    void releaseResources() override;
    void getNextAudioBlock (const juce::AudioSourceChannelInfo& info) override;

    /** How much the device has played in all: a clock that stays with the sound. */
    double getPlayedMs() const noexcept { return playedMs; }

    //==============================================================================
    /** Null silences everything and lets go of the model; nobody reads it any more when this returns.
        Not to be called while holding the model's lock. */
    void setSModeModel (SModeSegmentModel* model);
    bool hasSModeModel() const noexcept { return smodeModel.getModel() != nullptr; }

    /** Plays all audible stems of the model together. */
    void startSModeTransport (double startSeconds);
    void stopSModeTransport();
    double getSModeTransportPositionSeconds() const;
    bool isSModeTransportRunning() const noexcept { return smodeTransport.isRunning(); }

    /** Lets the transport begin again at its end instead of stopping there, and the segments of a note repeat. */
    std::atomic<bool> smodeLoopEnabled { false };

    /** Ends the sounds of all notes that repeat. */
    void stopLoopingNotes();

private:
    /** A decoded buffer with its rate. */
    using Decoded = std::pair<SharedBuffer, double>;

    struct MidiSlot
    {
        juce::File file;
        SharedBuffer buffer;
        double sampleRate = 44100.0;
        bool occupied = false; ///< Has something to play, or will have it once it is loaded.
        bool locked = false;

        std::optional<FileVersion> decodedVersion; ///< Set when the buffer is decoded here and not by the cache.
        bool waitsForDecoding = false;             ///< Too much to be decoded while the window waits.
        bool waitsForNote = false;                 ///< Too long for the cache: decoded only when it is played.
        std::optional<float> waitingVelocity;      ///< Of a note that is to sound as soon as the audio is there.

        bool lacksAudioOf (const juce::File& loadedFile) const { return occupied && buffer == nullptr && file == loadedFile; }
    };

    static constexpr int numNotes = 128;
    static constexpr int numBrowserNotes = 20;

    void detach();
    void publishLater (const std::string& topic, const juce::var& payload);
    void learnNote (int note);
    void mapChangedPage (const juce::var& paths);

    enum { transportTimer, midiInputTimer };
    void timerCallback (int timer) override;
    void lookForTransportEnd();
    void followMidiInputs();

    MidiSlot createSlot (const juce::File& file) const;

    /** Takes the length of what it decodes off the seconds that are left for this. */
    MidiSlot createSlot (const juce::File& file, double& secondsLeft) const;
    void resolveBuffer (MidiSlot& slot, double& secondsLeft) const;
    bool reuseDecoding (MidiSlot& slot) const;

    /** Takes a file or a reader. No buffer when it can't be read. */
    template <typename Source>
    static Decoded decode (Source& source, const std::function<bool()>& shouldStop = {});

    void decodeNextWaitingFile();
    void fillEmptySlots (const juce::File& file, const Decoded& decoded);

    /** False unless the slot waits for its note. Any thread that delivers notes. */
    bool playOnceDecoded (int note, float velocity);
    void forgetWaitingNotes (int firstNote, int endNote);

    /** A copy of the slot, an empty one for notes that don't exist. */
    MidiSlot getSlot (int note) const;
    void setSlot (int note, MidiSlot slot);

    /** The lowest note whose slot fulfils the condition, or -1. */
    template <typename Condition>
    int findNote (Condition&& condition, int firstNote = 0, int endNote = numNotes) const;

    bool playSegments (int note, float velocity);
    void playSlot (int note, float velocity);
    void playDirect (const SampleVoices::Sound& sound);
    void silenceAll();

    EventBus ownBus;
    EventBus::HandlerId pageSubscription = 0;
    SamplePreviewCache* sampleCache = nullptr;

    mutable std::mutex slotLock; // held only for a moment, never while a file is touched: notes wait for it
    std::array<MidiSlot, numNotes> slots;

    juce::File learnFile;
    bool learnsForSMode = false;
    std::atomic<int> channelFilter { 0 };
    std::set<int> heldKeyboardNotes;

    SampleVoices voices;
    std::atomic<double> playedMs { 0.0 }; // moved by the callback
    SModeModelReader smodeModel;
    SModeTransport smodeTransport;

    juce::AudioDeviceManager* deviceManager = nullptr;
    juce::Array<juce::MidiDeviceInfo> knownInputs;
    juce::StringArray disabledInputs; ///< The names of those that the user had switched off when they went away.
    juce::AudioSourcePlayer player; // after what it plays, because its destructor still calls the source

    std::atomic<bool> shuttingDown { false };
    Liveness alive;
    bool isDecoding = false;
    std::future<void> decoding; // last, so that its thread ends before the members it uses go

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MidiMappingService)
};

/** Appends a line with the time to the trace file of the MIDI input. Only the first 501 lines of a run are written. */
void midiFileLog (const juce::String& message);

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

/** How one segment sounds and is marked in its lane; always copied as a whole. */
struct SegmentEffects
{
    int semitones = 0;
    float spareValue1 = 1.0f;
    float spareValue2 = 0.0f;
    float markLevel = 1.0f; ///< below 0.99 the lane shows the effect mark
    bool spareFlag = false;
    bool markFlag = false; ///< shows the effect mark whatever the other values say
    bool loop = false;     ///< repeats while its note sounds
};

/** A playable range of one stem, in frames of the stem's audio. */
struct Segment
{
    juce::int64 startSample = 0;
    juce::int64 endSample = 0; ///< exclusive; may lie beyond the audio, so readers clamp it
    int midiNote = -1;         ///< -1: no note plays it
    SegmentEffects effects;
    bool selected = false;
};

/** One stem of the song with its segments and switches. */
struct StemData
{
    juce::String name;

    /** Never null, and replaced rather than changed: voices and workers keep it instead of a copy. */
    std::shared_ptr<const juce::AudioBuffer<float>> audio = std::make_shared<const juce::AudioBuffer<float>>();

    std::vector<Segment> segments; ///< in the order they were made; may overlap
    bool linked = false;
    bool solo = false;
    bool muted = false;
    float volume = 1.0f;

    /** The lane's colouring, one colour per 10 ms, and the stem length it was computed for. */
    std::vector<juce::Colour> spectralColours;
    double spectralColoursSeconds = 0.0;
    bool spectralColoursValid = false;
};

/** The stems of one song cut into segments that MIDI notes play, with undo.

    Only the message thread changes the model, and it may read without the lock. Every change is
    made under `lock`, also one written straight into a field; any other thread holds the lock
    while it looks something up or copies it, and the audio callback only tries it. The listener
    and the extra-state hooks are called without the lock.
*/
class SModeSegmentModel
{
public:
    /** What undo brings back: everything but names, audio and colours. */
    struct SegmentSnapshot
    {
        struct StemSnapshot
        {
            std::vector<Segment> segments;
            bool linked = false;
            bool solo = false;
            bool muted = false;
            float volume = 1.0f;
        };

        std::vector<StemSnapshot> stems;
        double bpm = 0.0;
        double sampleRate = 44100.0;
        juce::var extraState;
        juce::String label;
    };

    juce::CriticalSection lock;

    std::function<void()> onUndoStackChanged;
    std::vector<StemData> stems;
    double sampleRate = 44100.0;
    double bpm = 0.0; ///< 0 or less: unknown
    std::vector<SegmentSnapshot> undoStack;
    std::vector<SegmentSnapshot> redoStack;
    bool restoringSnapshot = false;
    std::function<juce::var()> captureExtraState;
    std::function<void (const juce::var&)> restoreExtraState;

    void clear();
    void setStemCount (int count);
    StemData* getStem (int stemIndex);
    const StemData* getStem (int stemIndex) const;

    /** Returns the new segment's index, or -1 for an unknown stem or an empty range. */
    int addSegment (int stemIndex, juce::int64 startSample, juce::int64 endSample);
    void removeSegment (int stemIndex, int segmentIndex);
    void resizeSegment (int stemIndex, int segmentIndex, juce::int64 newStart, juce::int64 newEnd);
    void clearSegments (int stemIndex);
    Segment* getSegment (int stemIndex, int segmentIndex);
    const Segment* getSegment (int stemIndex, int segmentIndex) const;

    /** Gives all segments ascending notes; those past note 127 share it. */
    void quickAssignMidiNotes (int startNote);
    void assignMidiNote (int stemIndex, int segmentIndex, int note);
    void clearMidiNote (int stemIndex, int segmentIndex);

    /** (stem, segment) of the first segment with this note, or (-1, -1). */
    std::pair<int, int> findSegmentByMidiNote (int note) const;
    std::vector<std::pair<int, int>> findAllSegmentsByMidiNote (int note) const;

    void setSegmentEffects (int stemIndex, int segmentIndex, const SegmentEffects& effects);
    SegmentEffects getSegmentEffects (int stemIndex, int segmentIndex) const;

    void setLinked (int stemIndex, bool shouldBeLinked);
    bool isLinked (int stemIndex) const;
    std::vector<int> getLinkedStems() const;
    void setSolo (int stemIndex, bool shouldBeSolo);
    void setMute (int stemIndex, bool shouldBeMuted);
    void setStemVolume (int stemIndex, float gain);

    /** Mute wins over solo; a solo anywhere silences the stems without one. */
    bool isStemAudible (int stemIndex) const;

    /** Call before an edit; the label names the edit that undo takes back. */
    void pushUndoState (const juce::String& label);
    SegmentSnapshot captureSnapshot (const juce::String& label) const;
    void restoreSnapshot (const SegmentSnapshot& snapshot);
    bool undo();
    bool redo();
    void clearUndoHistory();
    void notifyUndoStackChanged();
    void setExtraStateHooks (std::function<juce::var()> capture, std::function<void (const juce::var&)> restore);

private:
    template <typename Edit>
    bool editStem (int stemIndex, Edit&& edit);
    template <typename Edit>
    bool editSegment (int stemIndex, int segmentIndex, Edit&& edit);

    bool stepThroughHistory (std::vector<SegmentSnapshot>& from, std::vector<SegmentSnapshot>& to, const char* action);
    void logHistory (const juce::String& action, const juce::String& label) const;
};

} // namespace kv5

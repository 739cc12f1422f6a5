#include "model/SModeSegmentModel.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr size_t maxUndoSteps = 50;
constexpr int highestMidiNote = 127;

constexpr TaggedLog logLine { "🎵 [SModeSegmentModel] " };

template <typename Items>
auto* itemOrNull (Items& items, int index)
{
    return juce::isPositiveAndBelow (index, (int) items.size()) ? &items[(size_t) index] : nullptr;
}
} // namespace

template <typename Edit>
bool SModeSegmentModel::editStem (int stemIndex, Edit&& edit)
{
    const juce::ScopedLock scopedLock (lock);
    auto* stem = getStem (stemIndex);

    if (stem == nullptr)
        return false;

    edit (*stem);
    return true;
}

template <typename Edit>
bool SModeSegmentModel::editSegment (int stemIndex, int segmentIndex, Edit&& edit)
{
    const juce::ScopedLock scopedLock (lock);
    auto* segment = getSegment (stemIndex, segmentIndex);

    if (segment == nullptr)
        return false;

    edit (*segment);
    return true;
}

//==============================================================================
void SModeSegmentModel::clear()
{
    logLine ("=== clear ===");

    std::vector<StemData> released; // minutes of audio are freed after the lock

    {
        const juce::ScopedLock scopedLock (lock);
        stems.swap (released);
        bpm = 0.0;
    }

    undoStack.clear();
    redoStack.clear();
    notifyUndoStackChanged();
}

void SModeSegmentModel::setStemCount (int count)
{
    logLine ("setStemCount: " + juce::String (count));

    const auto newSize = (size_t) juce::jmax (0, count);
    std::vector<StemData> released;

    const juce::ScopedLock scopedLock (lock);

    for (auto i = newSize; i < stems.size(); ++i)
        released.push_back (std::move (stems[i]));

    stems.resize (newSize);
}

StemData* SModeSegmentModel::getStem (int stemIndex)
{
    return itemOrNull (stems, stemIndex);
}

const StemData* SModeSegmentModel::getStem (int stemIndex) const
{
    return itemOrNull (stems, stemIndex);
}

//==============================================================================
int SModeSegmentModel::addSegment (int stemIndex, juce::int64 startSample, juce::int64 endSample)
{
    int newIndex = -1;

    if (startSample < endSample)
        editStem (stemIndex,
                  [&] (StemData& stem)
                  {
                      newIndex = (int) stem.segments.size();
                      stem.segments.push_back ({ startSample, endSample });
                  });

    if (newIndex < 0)
    {
        juce::Logger::writeToLog (utf8 ("❌ [SModeSegmentModel] addSegment failed: invalid params"));
        return -1;
    }

    logLine ("addSegment stem=" + juce::String (stemIndex) + " idx=" + juce::String (newIndex) + " range=["
             + juce::String (startSample) + "," + juce::String (endSample) + "]");
    return newIndex;
}

void SModeSegmentModel::removeSegment (int stemIndex, int segmentIndex)
{
    if (getSegment (stemIndex, segmentIndex) == nullptr)
        return;

    editStem (stemIndex, [&] (StemData& stem) { stem.segments.erase (stem.segments.begin() + segmentIndex); });
    logLine ("removeSegment stem=" + juce::String (stemIndex) + " seg=" + juce::String (segmentIndex));
}

void SModeSegmentModel::resizeSegment (int stemIndex, int segmentIndex, juce::int64 newStart, juce::int64 newEnd)
{
    if (newStart >= newEnd)
        return;

    editSegment (stemIndex,
                 segmentIndex,
                 [&] (Segment& segment)
                 {
                     segment.startSample = newStart;
                     segment.endSample = newEnd;
                 });
}

void SModeSegmentModel::clearSegments (int stemIndex)
{
    if (editStem (stemIndex, [] (StemData& stem) { stem.segments.clear(); }))
        logLine ("clearSegments stem=" + juce::String (stemIndex));
}

Segment* SModeSegmentModel::getSegment (int stemIndex, int segmentIndex)
{
    auto* stem = getStem (stemIndex);
    return stem != nullptr ? itemOrNull (stem->segments, segmentIndex) : nullptr;
}

const Segment* SModeSegmentModel::getSegment (int stemIndex, int segmentIndex) const
{
    const auto* stem = getStem (stemIndex);
    return stem != nullptr ? itemOrNull (stem->segments, segmentIndex) : nullptr;
}

//==============================================================================
void SModeSegmentModel::quickAssignMidiNotes (int startNote)
{
    logLine ("=== quickAssignMidiNotes startNote=" + juce::String (startNote) + " ===");

    int numAssigned = 0;

    {
        const juce::ScopedLock scopedLock (lock);
        auto note = startNote;

        for (auto& stem : stems)
            for (auto& segment : stem.segments)
            {
                segment.midiNote = note;
                note = juce::jmin (note, highestMidiNote - 1) + 1;
                ++numAssigned;
            }
    }

    juce::Logger::writeToLog (utf8 ("✅ [SModeSegmentModel] Assigned ") + juce::String (numAssigned) + " MIDI notes");
}

void SModeSegmentModel::assignMidiNote (int stemIndex, int segmentIndex, int note)
{
    if (editSegment (stemIndex, segmentIndex, [note] (Segment& segment) { segment.midiNote = note; }))
        logLine ("assignMidiNote stem=" + juce::String (stemIndex) + " seg=" + juce::String (segmentIndex)
                 + " note=" + juce::String (note));
}

void SModeSegmentModel::clearMidiNote (int stemIndex, int segmentIndex)
{
    editSegment (stemIndex, segmentIndex, [] (Segment& segment) { segment.midiNote = -1; });
}

std::pair<int, int> SModeSegmentModel::findSegmentByMidiNote (int note) const
{
    const auto found = findAllSegmentsByMidiNote (note);
    return found.empty() ? std::pair<int, int> { -1, -1 } : found.front();
}

std::vector<std::pair<int, int>> SModeSegmentModel::findAllSegmentsByMidiNote (int note) const
{
    std::vector<std::pair<int, int>> found;

    for (int stem = 0; stem < (int) stems.size(); ++stem)
    {
        const auto& segments = stems[(size_t) stem].segments;

        for (int segment = 0; segment < (int) segments.size(); ++segment)
            if (segments[(size_t) segment].midiNote == note)
                found.emplace_back (stem, segment);
    }

    return found;
}

//==============================================================================
void SModeSegmentModel::setSegmentEffects (int stemIndex, int segmentIndex, const SegmentEffects& effects)
{
    editSegment (stemIndex, segmentIndex, [&] (Segment& segment) { segment.effects = effects; });
}

SegmentEffects SModeSegmentModel::getSegmentEffects (int stemIndex, int segmentIndex) const
{
    const auto* segment = getSegment (stemIndex, segmentIndex);
    return segment != nullptr ? segment->effects : SegmentEffects();
}

void SModeSegmentModel::setLinked (int stemIndex, bool shouldBeLinked)
{
    editStem (stemIndex, [&] (StemData& stem) { stem.linked = shouldBeLinked; });
}

bool SModeSegmentModel::isLinked (int stemIndex) const
{
    const auto* stem = getStem (stemIndex);
    return stem != nullptr && stem->linked;
}

std::vector<int> SModeSegmentModel::getLinkedStems() const
{
    std::vector<int> linked;

    for (int i = 0; i < (int) stems.size(); ++i)
        if (isLinked (i))
            linked.push_back (i);

    return linked;
}

void SModeSegmentModel::setSolo (int stemIndex, bool shouldBeSolo)
{
    editStem (stemIndex, [&] (StemData& stem) { stem.solo = shouldBeSolo; });
}

void SModeSegmentModel::setMute (int stemIndex, bool shouldBeMuted)
{
    editStem (stemIndex, [&] (StemData& stem) { stem.muted = shouldBeMuted; });
}

void SModeSegmentModel::setStemVolume (int stemIndex, float gain)
{
    const auto volume = std::isnan (gain) ? 1.0f : juce::jlimit (0.0f, 1.0f, gain);
    editStem (stemIndex, [&] (StemData& stem) { stem.volume = volume; });
}

bool SModeSegmentModel::isStemAudible (int stemIndex) const
{
    const auto* stem = getStem (stemIndex);

    if (stem == nullptr || stem->muted)
        return false;

    return stem->solo || std::none_of (stems.begin(), stems.end(), [] (const StemData& other) { return other.solo; });
}

//==============================================================================
void SModeSegmentModel::pushUndoState (const juce::String& label)
{
    if (restoringSnapshot)
        return;

    undoStack.push_back (captureSnapshot (label));

    if (undoStack.size() > maxUndoSteps)
        undoStack.erase (undoStack.begin());

    redoStack.clear();
    logHistory ("push", label);
    notifyUndoStackChanged();
}

SModeSegmentModel::SegmentSnapshot SModeSegmentModel::captureSnapshot (const juce::String& label) const
{
    SegmentSnapshot snapshot;
    snapshot.stems.reserve (stems.size());

    for (const auto& stem : stems)
        snapshot.stems.push_back ({ stem.segments, stem.linked, stem.solo, stem.muted, stem.volume });

    snapshot.bpm = bpm;
    snapshot.sampleRate = sampleRate;
    snapshot.label = label;

    if (captureExtraState != nullptr)
        snapshot.extraState = captureExtraState();

    return snapshot;
}

void SModeSegmentModel::restoreSnapshot (const SegmentSnapshot& snapshot)
{
    {
        const juce::ScopedLock scopedLock (lock);

        for (size_t i = 0; i < juce::jmin (stems.size(), snapshot.stems.size()); ++i)
        {
            const auto& saved = snapshot.stems[i];
            auto& stem = stems[i];
            stem.segments = saved.segments;
            stem.linked = saved.linked;
            stem.solo = saved.solo;
            stem.muted = saved.muted;
            stem.volume = saved.volume;
        }

        bpm = snapshot.bpm;
        sampleRate = snapshot.sampleRate;
    }

    if (restoreExtraState != nullptr && ! snapshot.extraState.isVoid())
        restoreExtraState (snapshot.extraState);
}

bool SModeSegmentModel::undo()
{
    return stepThroughHistory (undoStack, redoStack, "undo");
}

bool SModeSegmentModel::redo()
{
    return stepThroughHistory (redoStack, undoStack, "redo");
}

bool SModeSegmentModel::stepThroughHistory (std::vector<SegmentSnapshot>& from,
                                            std::vector<SegmentSnapshot>& to,
                                            const char* action)
{
    if (from.empty())
    {
        juce::Logger::writeToLog ("[SMode-Undo] " + juce::String (action) + " requested but stack empty");
        return false;
    }

    // Taken off first: a hook may clear the history while the snapshot is being restored.
    const auto snapshot = std::move (from.back());
    from.pop_back();
    to.push_back (captureSnapshot (snapshot.label));

    {
        const juce::ScopedValueSetter<bool> restoring (restoringSnapshot, true);
        restoreSnapshot (snapshot);
    }

    logHistory (juce::String (action) + " applied", snapshot.label);
    notifyUndoStackChanged();
    return true;
}

void SModeSegmentModel::clearUndoHistory()
{
    undoStack.clear();
    redoStack.clear();
    juce::Logger::writeToLog ("[SMode-Undo] history cleared");
    notifyUndoStackChanged();
}

void SModeSegmentModel::notifyUndoStackChanged()
{
    if (onUndoStackChanged != nullptr)
        onUndoStackChanged();
}

void SModeSegmentModel::setExtraStateHooks (std::function<juce::var()> capture,
                                            std::function<void (const juce::var&)> restore)
{
    captureExtraState = std::move (capture);
    restoreExtraState = std::move (restore);
}

void SModeSegmentModel::logHistory (const juce::String& action, const juce::String& label) const
{
    juce::Logger::writeToLog ("[SMode-Undo] " + action + ": \"" + label + "\"  (undo="
                              + juce::String ((int) undoStack.size()) + " redo=" + juce::String ((int) redoStack.size())
                              + ")");
}

} // namespace kv5

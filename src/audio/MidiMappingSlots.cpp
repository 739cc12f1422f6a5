#include "audio/MidiMappingService.h"
#include "audio/AudioFormats.h"
#include "core/Json.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

/** How much audio of one file or one page is decoded while the window waits. The rest follows in the background. */
static constexpr double maxSecondsDecodedAtOnce = 20.0;

static constexpr TaggedLog logLine { "[MidiMappingService] " };

static juce::String describeNote (int note)
{
    return juce::String (note) + " (" + MidiMappingService::noteNumberToName (note) + ")";
}

//==============================================================================
MidiMappingService::MidiSlot MidiMappingService::getSlot (int note) const
{
    if (! juce::isPositiveAndBelow (note, numNotes))
        return {};

    const std::lock_guard<std::mutex> lock (slotLock);
    return slots[(size_t) note];
}

void MidiMappingService::setSlot (int note, MidiSlot slot)
{
    if (! juce::isPositiveAndBelow (note, numNotes))
        return;

    {
        const std::lock_guard<std::mutex> lock (slotLock);
        std::swap (slots[(size_t) note], slot); // the old audio is freed after the lock
    }

    decodeNextWaitingFile();
}

template <typename Condition>
int MidiMappingService::findNote (Condition&& condition, int firstNote, int endNote) const
{
    const std::lock_guard<std::mutex> lock (slotLock);

    for (int note = firstNote; note < endNote; ++note)
        if (condition (slots[(size_t) note]))
            return note;

    return -1;
}

bool MidiMappingService::isNoteLocked (int note) const
{
    return getSlot (note).locked;
}

juce::File MidiMappingService::getLockedFile (int note) const
{
    const auto slot = getSlot (note);
    return slot.locked ? slot.file : juce::File();
}

int MidiMappingService::getLockedNoteForFile (const juce::File& file) const
{
    return findNote ([&] (const MidiSlot& slot) { return slot.locked && slot.file == file; });
}

int MidiMappingService::noteForSample (const juce::File& file) const
{
    return file == juce::File() ? -1 : findNote ([&] (const MidiSlot& slot) { return slot.occupied && slot.file == file; });
}

//==============================================================================
void MidiMappingService::setSampleCache (SamplePreviewCache* cache)
{
    if (sampleCache != nullptr)
        sampleCache->removeListener (this);

    sampleCache = cache;

    if (sampleCache != nullptr)
        sampleCache->addListener (this);

    logLine ("SamplePreviewCache set: " + juce::String (cache != nullptr ? "yes" : "null"));
}

MidiMappingService::MidiSlot MidiMappingService::createSlot (const juce::File& file) const
{
    auto secondsLeft = maxSecondsDecodedAtOnce;
    return createSlot (file, secondsLeft);
}

MidiMappingService::MidiSlot MidiMappingService::createSlot (const juce::File& file, double& secondsLeft) const
{
    MidiSlot slot;
    slot.file = file;
    slot.occupied = file.existsAsFile();
    resolveBuffer (slot, secondsLeft);
    return slot;
}

void MidiMappingService::resolveBuffer (MidiSlot& slot, double& secondsLeft) const
{
    if (! slot.occupied || sampleCache == nullptr)
        return;

    const auto name = slot.file.getFileName();

    if (const auto cached = sampleCache->getSharedBuffer (slot.file); SampleVoices::isPlayable (cached.first.get(), cached.second))
    {
        std::tie (slot.buffer, slot.sampleRate) = cached;
        logLine ("  Buffer resolved from cache: " + name);
        return;
    }

    sampleCache->requestPreload ({ slot.file }, true);
    logLine ("  Requested preload: " + name);

    if (reuseDecoding (slot))
        return;

    const auto reader = openAudioFile (slot.file);
    const auto seconds = reader != nullptr ? (double) reader->lengthInSamples / reader->sampleRate : 0.0;
    slot.waitsForNote = sampleCache->isTooLong (seconds);
    slot.waitsForDecoding = ! slot.waitsForNote && seconds > secondsLeft;

    if (slot.waitsForNote || slot.waitsForDecoding)
        return;

    secondsLeft -= seconds;

    if (reader != nullptr)
        std::tie (slot.buffer, slot.sampleRate) = decode (*reader);

    logLine (juce::String ("  Fallback sync load ") + (slot.buffer != nullptr ? "OK: " : "FAILED: ") + name);
}

/** The browser maps every page twice. The second time nothing is read again, and what waits goes on waiting. */
bool MidiMappingService::reuseDecoding (MidiSlot& slot) const
{
    slot.decodedVersion = FileVersion::of (slot.file);
    const std::lock_guard<std::mutex> lock (slotLock);

    for (const auto& old : slots)
    {
        if (old.file == slot.file && old.decodedVersion == slot.decodedVersion
            && (old.buffer != nullptr || old.waitsForDecoding || old.waitsForNote))
        {
            slot.waitsForNote = old.waitsForNote;
            slot.waitsForDecoding = old.waitsForDecoding;
            slot.buffer = old.buffer;
            slot.sampleRate = old.sampleRate;
            return true;
        }
    }

    return false;
}

template <typename Source>
MidiMappingService::Decoded MidiMappingService::decode (Source& source, const std::function<bool()>& shouldStop)
{
    try
    {
        if (auto audio = readWholeFile (source, shouldStop))
            return { std::make_shared<const juce::AudioBuffer<float>> (std::move (audio->buffer)), audio->sampleRate };
    }
    catch (const std::exception&) // no memory, or a decoder that chokes on the file
    {
    }

    return { nullptr, 44100.0 };
}

void MidiMappingService::decodeNextWaitingFile()
{
    const auto note = findNote ([] (const MidiSlot& slot) { return slot.waitsForDecoding; });

    if (note < 0 || isDecoding || shuttingDown)
        return;

    isDecoding = true;
    decoding = std::async (std::launch::async,
                           [this, file = getSlot (note).file]
                           {
                               const auto decoded = decode (file, [this] { return shuttingDown.load(); });

                               callAsyncWhileAlive (alive,
                                                    [this, file, decoded]
                                                    {
                                                        isDecoding = false;
                                                        fillEmptySlots (file, decoded);
                                                        decodeNextWaitingFile();
                                                    });
                           });
}

void MidiMappingService::fillEmptySlots (const juce::File& file, const Decoded& decoded)
{
    std::vector<std::pair<int, std::optional<float>>> filledNotes;

    {
        const std::lock_guard<std::mutex> lock (slotLock);

        for (int note = 0; note < numNotes; ++note)
        {
            auto& slot = slots[(size_t) note];

            if (! slot.lacksAudioOf (file))
                continue;

            std::tie (slot.buffer, slot.sampleRate) = decoded;
            slot.waitsForDecoding = slot.waitsForNote = false;
            filledNotes.emplace_back (note, std::exchange (slot.waitingVelocity, std::nullopt));
        }
    }

    if (decoded.first == nullptr || shuttingDown)
        return;

    for (const auto& [note, waitingVelocity] : filledNotes)
    {
        logLine ("Late-resolved buffer for note " + juce::String (note) + ": " + file.getFileName());

        if (waitingVelocity)
            playSlot (note, *waitingVelocity);
    }
}

bool MidiMappingService::playOnceDecoded (int note, float velocity)
{
    const auto waitsForNote = [] (const MidiSlot& slot) { return slot.waitsForNote; };

    if (findNote (waitsForNote, note, note + 1) < 0)
        return false;

    if (mono)
        silenceAll();

    {
        const std::lock_guard<std::mutex> lock (slotLock);
        auto& slot = slots[(size_t) note];

        if (! waitsForNote (slot))
            return false; // the audio has come in the meantime

        slot.waitsForDecoding = true;
        slot.waitingVelocity = velocity;
    }

    callAsyncWhileAlive (alive, [this] { decodeNextWaitingFile(); });
    return true;
}

void MidiMappingService::forgetWaitingNotes (int firstNote, int endNote)
{
    const std::lock_guard<std::mutex> lock (slotLock);

    for (int note = std::max (firstNote, 0); note < std::min (endNote, numNotes); ++note)
        slots[(size_t) note].waitingVelocity.reset();
}

void MidiMappingService::sampleLoaded (const juce::File& file)
{
    if (sampleCache == nullptr || findNote ([&] (const MidiSlot& slot) { return slot.lacksAudioOf (file); }) < 0)
        return;

    if (const auto cached = sampleCache->getSharedBuffer (file); SampleVoices::isPlayable (cached.first.get(), cached.second))
        fillEmptySlots (file, cached);
}

//==============================================================================
void MidiMappingService::mapChangedPage (const juce::var& paths)
{
    midiFileLog ("[browser.page.changed] received! isArray=" + yesOrNo (paths.isArray()));

    if (! paths.isArray())
        return;

    const auto files = filesAt (paths);
    midiFileLog ("[browser.page.changed] Auto-mapping " + juce::String (files.size()) + " files");
    logLine ("Auto-mapping " + juce::String (files.size()) + " browser samples");
    autoMapBrowserPage (files);
}

void MidiMappingService::autoMapBrowserPage (const juce::Array<juce::File>& files)
{
    autoMapBrowserPage (std::vector<juce::File> (files.begin(), files.end()));
}

void MidiMappingService::autoMapBrowserPage (const std::vector<juce::File>& files)
{
    logLine ("autoMapBrowserPage: " + juce::String (files.size()) + " samples");
    midiFileLog ("[autoMapBrowserPage] " + juce::String (files.size()) + " files");

    std::array<MidiSlot, numBrowserNotes> page;
    auto secondsLeft = maxSecondsDecodedAtOnce;

    for (size_t i = 0; i < std::min (files.size(), page.size()); ++i)
        if (! isNoteLocked (firstBrowserNote + (int) i) && getLockedNoteForFile (files[i]) < 0)
            page[i] = createSlot (files[i], secondsLeft);

    {
        const std::lock_guard<std::mutex> lock (slotLock);

        for (size_t i = 0; i < page.size(); ++i)
            if (auto& slot = slots[firstBrowserNote + i]; ! slot.locked)
                std::swap (slot, page[i]);
    }

    decodeNextWaitingFile();
}

void MidiMappingService::setAutoMapBuffer (int note, const juce::AudioBuffer<float>& buffer, double sampleRate)
{
    auto slot = getSlot (note);

    if (slot.locked)
        return;

    slot.occupied = buffer.getNumSamples() > 0 && buffer.getNumChannels() > 0;
    slot.buffer = slot.occupied ? std::make_shared<const juce::AudioBuffer<float>> (buffer) : nullptr;
    slot.sampleRate = slot.occupied ? sampleRate : 44100.0;
    slot.decodedVersion.reset();
    slot.waitsForDecoding = slot.waitsForNote = false;
    slot.waitingVelocity.reset();
    setSlot (note, std::move (slot));
}

//==============================================================================
void MidiMappingService::lockSampleToNote (int note, const juce::File& file)
{
    if (! juce::isPositiveAndBelow (note, numNotes))
        return;

    logLine ("LOCK note " + describeNote (note) + " -> " + file.getFileName());

    for (int other = 0; other < numNotes; ++other)
    {
        if (const auto slot = getSlot (other); other != note && slot.locked && slot.file == file)
        {
            logLine ("  Unlocking previous note " + juce::String (other));
            setSlot (other, {});
        }
    }

    auto slot = createSlot (file);
    slot.locked = true;
    setSlot (note, std::move (slot));
}

void MidiMappingService::unlockNote (int note)
{
    logLine ("UNLOCK note " + juce::String (note));
    clearMapping (note);
}

int MidiMappingService::registerSampleAtNextFreeNote (const juce::File& file)
{
    if (file == juce::File())
        return -1;

    if (const auto note = noteForSample (file); note >= 0)
        return note;

    const auto isFree = [] (const MidiSlot& slot) { return ! slot.occupied && ! slot.locked; };
    auto note = findNote (isFree, firstBrowserNote + numBrowserNotes);

    if (note < 0)
        note = findNote (isFree, 0, firstBrowserNote);

    if (note < 0)
    {
        logLine ("registerSampleAtNextFreeNote: all slots full");
        return -1;
    }

    setSlot (note, createSlot (file));
    logLine ("Auto-registered " + file.getFileName() + " at note " + describeNote (note));
    return note;
}

void MidiMappingService::mapSampleToNote (int note, const juce::File& file)
{
    logLine ("Map note " + juce::String (note) + " -> " + file.getFileName());

    auto slot = createSlot (file);
    slot.locked = isNoteLocked (note);
    setSlot (note, std::move (slot));
}

void MidiMappingService::clearMapping (int note)
{
    setSlot (note, {});
}

void MidiMappingService::clearAllMappings()
{
    logLine ("clearAllMappings");

    for (int note = 0; note < numNotes; ++note)
        clearMapping (note);
}

void MidiMappingService::restoreSlot (int note, const juce::File& file, SharedBuffer buffer, double sampleRate, bool locked)
{
    MidiSlot slot;
    slot.file = file;
    slot.buffer = std::move (buffer);
    slot.sampleRate = sampleRate;
    slot.occupied = true;
    slot.locked = locked;
    setSlot (note, std::move (slot));

    juce::Logger::writeToLog ("[MidiMapping] Restored slot note=" + juce::String (note) + " file=" + file.getFileName()
                              + " locked=" + yesOrNo (locked));
}

//==============================================================================
std::vector<MidiMappingService::SlotMeta> MidiMappingService::getOccupiedSlotsMeta() const
{
    std::vector<SlotMeta> found;

    for (int note = 0; note < numNotes; ++note)
        if (const auto slot = getSlot (note); slot.occupied && slot.file != juce::File())
            found.push_back ({ note, slot.file, slot.sampleRate, slot.locked });

    juce::Logger::writeToLog ("[MidiMapping] getOccupiedSlotsMeta: " + juce::String (found.size()) + " slots");
    return found;
}

std::vector<MidiMappingService::SlotInfo> MidiMappingService::getOccupiedSlots() const
{
    std::vector<SlotInfo> found;
    int numOccupied = 0, numWithBuffer = 0;

    for (int note = 0; note < numNotes; ++note)
    {
        const auto slot = getSlot (note);
        numOccupied += slot.occupied ? 1 : 0;
        numWithBuffer += slot.occupied && slot.buffer != nullptr ? 1 : 0;

        if (slot.occupied && slot.file != juce::File())
            found.push_back ({ note, slot.file, slot.buffer, slot.sampleRate, slot.locked });
    }

    juce::Logger::writeToLog ("[MidiMapping] getOccupiedSlots scan: valid=" + juce::String (numOccupied) + " withFile="
                              + juce::String (found.size()) + " withBuffer=" + juce::String (numWithBuffer) + " snapshots=" + juce::String (found.size()));

    for (auto& slot : found)
    {
        if (slot.buffer != nullptr)
            continue;

        std::tie (slot.buffer, slot.sampleRate) = decode (slot.file);

        if (slot.buffer != nullptr)
            juce::Logger::writeToLog ("[MidiMapping] getOccupiedSlots: loaded from file note=" + juce::String (slot.note) + " "
                                      + slot.file.getFileName());
    }

    found.erase (std::remove_if (found.begin(), found.end(),
                                 [] (const SlotInfo& slot) { return slot.buffer == nullptr || slot.buffer->getNumSamples() == 0; }),
                 found.end());
    return found;
}

} // namespace kv5

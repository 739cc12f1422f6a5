#include "separation/SModeService.h"
#include "core/ErrorText.h"
#include "core/Json.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"

namespace kv5
{

namespace
{
constexpr auto separationComplete = "smode.separation.complete";
constexpr auto separationError = "smode.separation.error";
constexpr auto workflowReady = "smode.workflow.ready";
constexpr auto workflowError = "smode.workflow.error";
constexpr auto noStems = "No stems produced";

void log (const char* symbol, const juce::String& text)
{
    juce::Logger::writeToLog (utf8 (symbol) + " [SModeService] " + text);
}
} // namespace

SModeService::SModeService (EventBus& bus) : eventBus (bus), separation (bus)
{
    separation.onStemsFound = [this] (const std::vector<juce::File>& files)
    {
        auto stems = decode (files);
        const std::scoped_lock lock (decodedAheadMutex);
        decodedAhead = std::move (stems);
    };
}

void SModeService::initialise()
{
    log ("🎵", "=== initialise ===");
    separation.initialise();

    subscriptions.add (eventBus, separationComplete, [this] (const juce::var& paths) { onSeparationComplete (paths); });
    subscriptions.add (eventBus, separationError, [this] (const juce::var& reason) { onSeparationError (reason); });

    log ("✅", "Initialised, subscribed to separation events");
}

void SModeService::shutdown()
{
    log ("🎵", "=== shutdown ===");
    subscriptions.clear();
    separation.shutdown();
    model.clear();
    stemsReady = false;
}

void SModeService::reset()
{
    log ("🎵", "=== reset ===");
    model.clear();
    sourceFile = juce::File();
    stemsReady = false;
}

void SModeService::startWorkflow (const juce::File& song)
{
    log ("🎵", "=== startWorkflow (4-stem htdemucs.onnx) ===");
    log ("📁", "Source: " + song.getFullPathName());

    sourceFile = song;
    model.clear();
    stemsReady = false;
    separation.startSeparation (song);
}

//==============================================================================
void SModeService::onSeparationComplete (const juce::var& stemPaths)
{
    log ("🎵", "=== onSeparationComplete ===");
    const auto files = filesAt (stemPaths);

    if (files.empty())
    {
        log ("❌", "No stem files in completion event");
        eventBus.publish (workflowError, noStems);
        return;
    }

    // Another song may have been asked for, in vain, while this one was being separated.
    sourceFile = separation.sourceFile;
    loadStemAudio (files);
}

void SModeService::onSeparationError (const juce::var& reason)
{
    log ("❌", "Separation error: " + reason.toString());
    stemsReady = false;
    eventBus.publish (workflowError, reason);
}

//==============================================================================
void SModeService::loadStemAudio (const std::vector<juce::File>& files)
{
    log ("🎵", "=== loadStemAudio ===");
    log ("🎵", "Loading " + juce::String ((int) files.size()) + " stems");

    std::vector<DecodedStem> decoded;

    try
    {
        decoded = takeDecoded (files);
    }
    catch (const std::exception& error)
    {
        onSeparationError (describeError (error));
        return;
    }

    auto names = separation.getStemNames();
    auto sampleRate = 44100.0;
    bool anyLoaded = false;

    for (int i = 0; i < (int) decoded.size(); ++i)
    {
        const auto& stem = decoded[(size_t) i];

        if (i >= names.size())
            names.add ("Stem " + juce::String (i + 1));

        if (stem.audio->getNumSamples() == 0)
        {
            juce::Logger::writeToLog (utf8 ("  ❌ ") + names[i] + ": failed to load " + stem.file.getFullPathName());
            continue;
        }

        juce::Logger::writeToLog (utf8 ("  ✅ ") + names[i] + ": " + juce::String (stem.audio->getNumSamples())
                                  + " samples, " + juce::String (stem.audio->getNumChannels()) + " ch");
        sampleRate = stem.sampleRate;
        anyLoaded = true;
    }

    model.setStemCount ((int) decoded.size());

    {
        const juce::ScopedLock scopedLock (model.lock);
        model.sampleRate = sampleRate;

        for (size_t i = 0; i < decoded.size(); ++i)
        {
            auto& stem = model.stems[i];
            stem.name = names[(int) i];
            stem.spectralColoursValid = false;
            std::swap (stem.audio, decoded[i].audio); // what was there is freed after the lock
        }
    }

    stemsReady = anyLoaded;

    if (! anyLoaded)
    {
        eventBus.publish (workflowError, noStems);
        return;
    }

    log ("✅", "All stems loaded, sampleRate=" + juce::String (sampleRate));
    eventBus.publish (workflowReady, (int) files.size());
}

std::vector<SModeService::DecodedStem> SModeService::takeDecoded (const std::vector<juce::File>& files)
{
    std::vector<DecodedStem> ahead;

    {
        const std::scoped_lock lock (decodedAheadMutex);
        ahead.swap (decodedAhead);
    }

    const auto isFor = [] (const DecodedStem& stem, const juce::File& file) { return stem.file == file; };
    return std::equal (ahead.begin(), ahead.end(), files.begin(), files.end(), isFor) ? std::move (ahead)
                                                                                     : decode (files);
}

std::vector<SModeService::DecodedStem> SModeService::decode (const std::vector<juce::File>& files)
{
    std::vector<DecodedStem> stems;

    for (const auto& file : files)
    {
        DecodedStem stem;
        stem.file = file;
        stem.audio = std::make_shared<const juce::AudioBuffer<float>> (loadAudioFile (file, stem.sampleRate));
        stems.push_back (std::move (stem));
    }

    return stems;
}

juce::AudioBuffer<float> SModeService::loadAudioFile (const juce::File& file, double& sampleRate)
{
    constexpr int channelsForTempo = 1; // what the search for it takes

    if (auto loaded = readWholeFile (file, {}, channelsForTempo))
    {
        sampleRate = loaded->sampleRate;
        return std::move (loaded->buffer);
    }

    log ("❌", "Cannot create reader for: " + file.getFullPathName());
    sampleRate = 0.0;
    return {};
}

} // namespace kv5

#include "variations/engines/AudioQualityAnalyzer.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "variations/engines/EngineParameters.h"
#include "variations/engines/SharedEffects.h"

namespace kv5
{

namespace
{

using engine::fixed;

constexpr TaggedLog logLine { "[ANALYZE] [AudioQualityAnalyzer] " };

constexpr double windowSeconds = 0.005;
constexpr double longestAttackSeconds = 0.03;
constexpr double longestStrongAttackSeconds = 0.05;
constexpr float attackStartShare = 0.2f, attackEndShare = 0.7f, decayedShare = 0.1f;

constexpr double lowCrossoverHz = 200.0, highCrossoverHz = 5000.0;
constexpr float lowBandHz = 100.0f, midBandHz = 2500.0f, highBandHz = 10000.0f;

bool holdsRange (const juce::AudioBuffer<float>& buffer, int start, int end)
{
    return buffer.getNumChannels() > 0 && start >= 0 && start < end && end <= buffer.getNumSamples();
}

std::vector<float> shortTimeLevels (const juce::AudioBuffer<float>& buffer, int window, int hop)
{
    std::vector<float> levels;

    for (int start = 0; start < buffer.getNumSamples(); start += hop)
        levels.push_back (AudioQualityAnalyzer::calculateRMS (buffer, start, std::min (start + window, buffer.getNumSamples())));

    return levels;
}

/** In windows. A level that neither falls nor lasts long enough ends the attack at its loudest window. */
juce::Range<int> findAttack (const std::vector<float>& levels, int mostWindows)
{
    const auto loudest = std::max_element (levels.begin(), levels.end());
    const auto rise = std::find_if (levels.begin(), loudest, [&] (float level) { return level > attackStartShare * *loudest; });
    const auto start = rise == loudest ? 0 : (int) (rise - levels.begin());
    const auto peak = (int) (loudest - levels.begin());

    for (auto i = peak; i < (int) levels.size(); ++i)
        if (levels[(size_t) i] < attackEndShare * *loudest || i - start > mostWindows)
            return { start, i };

    return { start, peak };
}

float levelAfter (juce::AudioBuffer<float> band, std::initializer_list<engine::FilterDesign> filters)
{
    for (const auto& filter : filters)
        engine::applyFilter (filter, band);

    return (float) engine::rmsOf (band);
}

FrequencyProfile::DrumType guessDrumType (const FrequencyProfile& profile, bool isStrong)
{
    const auto total = profile.lowEnergy + profile.midEnergy + profile.highEnergy;

    if (total < 0.001f)
        return FrequencyProfile::UNKNOWN;

    const auto lowShare = profile.lowEnergy / total;

    if (lowShare > 0.6f && isStrong)
        return FrequencyProfile::KICK;

    if (profile.highEnergy / total > 0.6f)
        return isStrong ? FrequencyProfile::HIHAT : FrequencyProfile::CYMBAL;

    if (profile.midEnergy / total > 0.4f && isStrong)
        return lowShare > 0.25f ? FrequencyProfile::TOM : FrequencyProfile::SNARE;

    return FrequencyProfile::UNKNOWN;
}

} // namespace

juce::String TransientInfo::toString() const
{
    return "Transient: start=" + juce::String (startSample) + ", end=" + juce::String (endSample) + ", peak=" + fixed (peakLevel, 3)
         + ", RMS=" + fixed (rmsLevel, 3) + ", strong=" + yesOrNo (isStrong);
}

juce::String FrequencyProfile::toString() const
{
    constexpr const char* names[] { "UNKNOWN", "KICK", "SNARE", "HI-HAT", "TOM", "CYMBAL" };

    return "Frequency: low=" + fixed (lowEnergy, 2) + ", mid=" + fixed (midEnergy, 2) + ", high=" + fixed (highEnergy, 2)
         + ", centroid=" + fixed (spectralCentroid, 1) + "Hz, type=" + names[drumType >= KICK && drumType <= CYMBAL ? drumType : UNKNOWN];
}

juce::String EnvelopeInfo::toString() const
{
    return "Envelope: attack=" + fixed (attackTime * 1000.0f, 1) + "ms, decay=" + fixed (decayTime * 1000.0f, 1)
         + "ms, crest=" + fixed (crestFactorDb, 2) + "dB";
}

void AudioQualityAnalyzer::analyze (const juce::AudioBuffer<float>& buffer, double sampleRate, TransientInfo& transient,
                                    FrequencyProfile& profile, EnvelopeInfo& envelope)
{
    logLine ("Starting analysis...");

    detectTransient (buffer, sampleRate, transient);
    logLine (transient.toString());

    analyzeFrequency (buffer, sampleRate, profile);
    classifyDrumType (profile, transient);
    logLine (profile.toString());

    analyzeEnvelope (buffer, sampleRate, transient, envelope);
    logLine (envelope.toString());
}

void AudioQualityAnalyzer::detectTransient (const juce::AudioBuffer<float>& buffer, double sampleRate, TransientInfo& transient)
{
    if (buffer.getNumSamples() == 0)
        return;

    const auto window = std::max (8, (int) (sampleRate * windowSeconds));
    const auto hop = window / 4;
    const auto attack = findAttack (shortTimeLevels (buffer, window, hop), (int) (sampleRate * longestAttackSeconds) / hop);

    transient.startSample = attack.getStart() * hop;
    transient.endSample = std::min (attack.getEnd() * hop, buffer.getNumSamples() - 1);
    transient.peakLevel = findPeak (buffer, transient.startSample, transient.endSample);
    transient.rmsLevel = calculateRMS (buffer, transient.startSample, transient.endSample);
    transient.isStrong = (transient.endSample - transient.startSample) / sampleRate < longestStrongAttackSeconds
                      && transient.rmsLevel > 0.0f && transient.peakLevel / transient.rmsLevel > 2.0f;
}

void AudioQualityAnalyzer::analyzeFrequency (const juce::AudioBuffer<float>& buffer, double sampleRate, FrequencyProfile& profile)
{
    if (buffer.getNumSamples() == 0)
        return;

    profile.lowEnergy = levelAfter (engine::copyOf (buffer), { engine::lowPass (lowCrossoverHz, sampleRate) });
    profile.midEnergy = levelAfter (engine::copyOf (buffer), { engine::highPass (lowCrossoverHz, sampleRate), engine::lowPass (highCrossoverHz, sampleRate) });
    profile.highEnergy = levelAfter (engine::copyOf (buffer), { engine::highPass (highCrossoverHz, sampleRate) });

    if (const auto total = profile.lowEnergy + profile.midEnergy + profile.highEnergy; total > 0.0f)
        profile.spectralCentroid = (lowBandHz * profile.lowEnergy + midBandHz * profile.midEnergy + highBandHz * profile.highEnergy) / total;
}

void AudioQualityAnalyzer::classifyDrumType (FrequencyProfile& profile, const TransientInfo& transient)
{
    profile.drumType = guessDrumType (profile, transient.isStrong);
}

void AudioQualityAnalyzer::analyzeEnvelope (const juce::AudioBuffer<float>& buffer, double sampleRate, const TransientInfo& transient,
                                            EnvelopeInfo& envelope)
{
    const auto length = buffer.getNumSamples();

    if (length == 0 || buffer.getNumChannels() == 0)
        return;

    const auto last = length - 1;
    const auto peak = engine::peakOf (buffer);
    envelope.peakSample = engine::indexOfPeak (buffer);
    envelope.attackTime = (float) ((envelope.peakSample - transient.startSample) / sampleRate);

    auto decayed = envelope.peakSample;

    while (decayed < last && buffer.getMagnitude (decayed, 1) >= decayedShare * peak)
        ++decayed;

    envelope.decayTime = (float) ((decayed - envelope.peakSample) / sampleRate);

    if (decayed < last)
        envelope.sustainLevel = calculateRMS (buffer, decayed, last);

    if (const auto rms = calculateRMS (buffer, 0, last); rms > 0.0f)
        envelope.crestFactorDb = 20.0f * std::log10 (peak / rms);
}

float AudioQualityAnalyzer::findPeak (const juce::AudioBuffer<float>& buffer, int start, int end)
{
    return holdsRange (buffer, start, end) ? buffer.getMagnitude (start, end - start) : 0.0f;
}

float AudioQualityAnalyzer::calculateRMS (const juce::AudioBuffer<float>& buffer, int start, int end)
{
    if (! holdsRange (buffer, start, end))
        return 0.0f;

    auto meanSquare = 0.0;

    for (int channel = 0; channel < buffer.getNumChannels(); ++channel)
        meanSquare += juce::square ((double) buffer.getRMSLevel (channel, start, end - start)) / buffer.getNumChannels();

    return meanSquare < std::numeric_limits<float>::min() ? 0.0f : (float) std::sqrt (meanSquare);
}

} // namespace kv5

#include "sequencer/learn/LoopTiming.h"

#include "analysis/GridFit.h"
#include "patterns/LoopMeasures.h"

#include <regex>

namespace kv5::timing
{

std::optional<NamedTempo> findBpmInName (const juce::String& name)
{
    // The second is for a point that only parts two numbers: "Funk.02.120bpm".
    static const std::regex spellings[] = { std::regex (R"((\d+(?:\.\d+)?)\s*[-_]?\s*bpm)", std::regex::icase),
                                            std::regex (R"((\d+)\s*[-_]?\s*bpm)", std::regex::icase),
                                            std::regex (R"(bpm\s*[-_]?\s*(\d+(?:\.\d+)?))", std::regex::icase) };
    const auto text = name.toStdString();

    std::optional<NamedTempo> last;

    for (auto spelling = std::begin (spellings); spelling != std::end (spellings) && ! last; ++spelling)
        for (std::sregex_iterator match (text.begin(), text.end(), *spelling), end; match != end; ++match)
            if (const auto bpm = juce::String (match->str (1)).getFloatValue(); isUsableBpm (bpm))
                last = NamedTempo { bpm, match->str() };

    return last;
}

/** By a tempo that may be rounded. */
static bool areWhole (float bars) noexcept
{
    return std::abs (bars - std::round (bars)) <= 0.01f * bars;
}

float findBpmOfLength (float seconds, float supposedBpm) noexcept
{
    constexpr auto shortestLoopSeconds = 1.0f;
    const auto bars = loops::exactBars (seconds, supposedBpm);
    return areWhole (bars) || seconds < shortestLoopSeconds ? supposedBpm : (float) foldIntoDrumsOctave (240.0 / seconds);
}

std::optional<double> findTail (const MultiBandPatternExtractor::ExtractionResult& extraction, float bpm) noexcept
{
    constexpr auto shortfall = 0.1f; // of the last bar, which may be a rest
    const auto& hits = extraction.hits;
    const auto bars = loops::exactBars (extraction.duration, bpm), wholeBars = std::floor (bars);
    const auto endsWithBar = areWhole (bars) || bars - wholeBars >= 1.0f - shortfall;
    const auto isHitBehind = hits.empty() || loops::exactBars (hits.back().time, bpm) >= wholeBars;
    return endsWithBar || isHitBehind ? std::nullopt : std::optional (wholeBars * 240.0 / bpm);
}

bool fitsBetter (const MultiBandPatternExtractor::ExtractionResult& extraction, double sampleRate, float bpm)
{
    const auto attacks = movedToAttacks (extraction.hits, sampleRate);
    const auto extractedBpm = 240.0f * (float) extraction.numBars / extraction.duration;
    return Alignment::of (attacks, bpm).binary > Alignment::of (attacks, extractedBpm).binary;
}

Hits movedToAttacks (Hits hits, double sampleRate)
{
    const auto halfFrameSeconds = sampleRate > 0.0 ? (float) (0.5 * MultiBandPatternExtractor::Config().fftSize / sampleRate) : 0.0f;

    // The frame of a hit at 0 began before the loop.
    for (auto& hit : hits)
        if (hit.time > 0.0f)
            hit.time += halfFrameSeconds;

    return hits;
}

/** A hit scores 1 on a division of its beat, and loses the slope for every beat that it is away. */
static float scoreOf (const Hits& hits, float bpm, float divisionsPerBeat, float slope) noexcept
{
    auto sum = 0.0f;

    for (const auto& hit : hits)
    {
        const auto beats = hit.time * bpm / 60.0f;
        const auto position = (beats - std::floor (beats)) * divisionsPerBeat;
        sum += 1.0f - std::min (std::abs (position - std::round (position)) / divisionsPerBeat * slope, 1.0f);
    }

    return hits.empty() ? 0.0f : 100.0f * sum / (float) hits.size();
}

Alignment Alignment::of (const Hits& hits, float bpm) noexcept
{
    return { scoreOf (hits, bpm, 4.0f, 16.666668f), scoreOf (hits, bpm, 3.0f, 20.0f) };
}

Alignment::Feel Alignment::getFeel() const noexcept
{
    constexpr auto clearLead = 10.0f;
    return triplet > binary + clearLead ? Feel::Triplet : binary > triplet + clearLead ? Feel::Straight : Feel::Mixed;
}

float Alignment::getSwingPercent() const noexcept
{
    if (getFeel() == Feel::Triplet)
        return std::min (50.0f + 0.32f * (triplet - binary), 66.0f);

    return getFeel() == Feel::Straight ? 50.0f : 55.0f;
}

} // namespace kv5::timing

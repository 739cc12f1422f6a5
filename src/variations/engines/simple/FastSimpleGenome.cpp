#include "variations/engines/simple/FastSimpleGenome.h"

namespace kv5
{

namespace
{

struct SteppingGene
{
    const char* name;
    double start, min, max, stepScale;
    double chance = 1.0; ///< Of a step, once the gene is selected.
};

struct RedrawnGene
{
    const char* name;
    double start, low, high;
};

struct ChosenGene
{
    const char* name;
    double start;
    std::array<double, 4> options;
    size_t numOptions;
};

constexpr std::string_view reverseProbability = "reverse_probability";

constexpr SteppingGene steppingGenes[] {
    { "amplitude", 1.0, 0.5, 2.0, 0.3 },
    { "pitch_shift", 1.0, 0.6, 1.4, 0.4 },
    { "time_stretch", 1.0, 0.8, 1.2, 0.15, 0.3 },
    { "distortion", 0.0, 0.0, 0.5, 0.25 },
    { "reverse_probability", 0.0, 0.0, 1.0, 0.5 },
    { "noise_level", 0.0, 0.0, 0.2, 0.1 },
    { "freq_shift", 0.0, -100.0, 100.0, 20.0 },
};

constexpr RedrawnGene redrawnGenes[] {
    { "tapestop_probability", 0.0, 0.0, 0.4 },
    { "tapestop_intensity", 0.5, 0.3, 0.9 },
    { "tapestop_duration", 0.3, 0.2, 0.6 },
    { "stutter_probability", 0.0, 0.0, 0.3 },
    { "stutter_length", 0.25, 0.1, 0.4 },
    { "bitcrush_probability", 0.0, 0.0, 0.25 },
    { "bit_depth", 16.0, 6.0, 14.0 },
    { "sample_rate_reduction", 1.0, 0.4, 0.8 },
    { "pitch_bend_probability", 0.0, 0.0, 0.35 },
    { "pitch_bend_amount", 0.0, -8.0, 8.0 },
    { "pitch_bend_curve", 0.5, 0.2, 0.8 },
    { "slice_shuffle_probability", 0.0, 0.0, 0.2 },
    { "shuffle_intensity", 0.5, 0.3, 0.8 },
    { "amp_mod_probability", 0.0, 0.0, 0.25 },
    { "amp_mod_rate", 8.0, 4.0, 16.0 },
    { "amp_mod_depth", 0.3, 0.2, 0.6 },
    { "granular_probability", 0.0, 0.0, 0.2 },
    { "grain_size", 0.05, 0.02, 0.1 },
    { "grain_density", 0.5, 0.3, 0.8 },
    { "grain_pitch", 1.0, 0.7, 1.4 },
    { "reverse_slice_probability", 0.0, 0.0, 0.3 },
    { "formant_shift_probability", 0.0, 0.0, 0.15 },
    { "formant_shift_amount", 1.0, 0.8, 1.3 },
};

constexpr ChosenGene chosenGenes[] {
    { "stutter_rate", 16.0, { 8.0, 16.0, 32.0 }, 3 },
    { "slice_count", 4.0, { 2.0, 4.0, 8.0, 16.0 }, 4 },
    { "reverse_slice_count", 4.0, { 2.0, 3.0, 4.0, 5.0 }, 4 },
};

} // namespace

void FastSimpleGenome::initializeDefaults()
{
    const auto restart = [this] (const auto& genes)
    {
        for (const auto& gene : genes)
            params_[gene.name] = gene.start;
    };

    restart (steppingGenes);
    restart (redrawnGenes);
    restart (chosenGenes);
}

void FastSimpleGenome::mutate (double rate, double strength, bool forceReverse)
{
    std::normal_distribution<double> normal;

    for (const auto& gene : steppingGenes)
    {
        auto& value = params_[gene.name];

        if (forceReverse && gene.name == reverseProbability)
            value = uniform (0.3, 1.0);
        else if (uniform() < rate && uniform() < gene.chance)
            value = std::clamp (value + normal (rng_) * gene.stepScale * strength, gene.min, gene.max);
    }

    for (const auto& gene : redrawnGenes)
        if (uniform() < rate)
            params_[gene.name] = uniform (gene.low, gene.high);

    for (const auto& gene : chosenGenes)
        if (uniform() < rate)
            params_[gene.name] = gene.options[std::uniform_int_distribution<size_t> (0, gene.numOptions - 1) (rng_)];
}

FastSimpleGenome FastSimpleGenome::copy() const
{
    FastSimpleGenome twin;
    twin.params_ = params_;
    return twin;
}

} // namespace kv5

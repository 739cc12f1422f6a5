#pragma once

#include <array>

namespace kv5
{

/** How the energy of a hit is spread over six bands. ml::SpectralFingerprint has the same bands, and the hit's shape besides. */
struct SpectralFingerprint
{
    static constexpr int numBands = 6;
    using Bands = std::array<float, numBands>;

    static constexpr Bands bandFreqLow { 20.0f, 80.0f, 250.0f, 800.0f, 2500.0f, 8000.0f };      ///< Hz
    static constexpr Bands bandFreqHigh { 80.0f, 250.0f, 800.0f, 2500.0f, 8000.0f, 20000.0f }; ///< Hz
    static constexpr std::array bandNames { "SUB", "LOW", "LOW_MID", "MID", "HIGH", "AIR" };

    Bands bandEnergies {};
    float totalEnergy = 0.0f;
    int dominantBand = 0;       ///< Of equally strong bands the lowest.
    float dominantRatio = 0.0f; ///< Its share of the total.

    static constexpr SpectralFingerprint fromBands (const Bands& energies) noexcept
    {
        SpectralFingerprint fingerprint { energies };
        float strongest = 0.0f;

        for (std::size_t band = 0; band < energies.size(); ++band)
        {
            fingerprint.totalEnergy += energies[band];

            if (energies[band] > strongest)
            {
                strongest = energies[band];
                fingerprint.dominantBand = (int) band;
            }
        }

        if (fingerprint.totalEnergy > 0.0f)
            fingerprint.dominantRatio = strongest / fingerprint.totalEnergy;

        return fingerprint;
    }
};

} // namespace kv5

#include "analysis/SpectralFlux.h"
#include "support/Signals.h"

namespace kv5
{

struct SpectralFluxTests : juce::UnitTest
{
    SpectralFluxTests() : UnitTest ("SpectralFlux", "analysis") {}

    void runTest() override
    {
        beginTest ("a signal in pieces gives the flux of the whole, whether frames overlap or leave gaps");
        const auto signal = signals::hat();
        const RealFft fft (256);

        for (const auto hop : { 64, 256, 1000 })
        {
            const auto whole = spectralFlux (fft, signal.getReadPointer (0), signal.getNumSamples(), hop, 129);
            expectEquals ((int) whole.size(), (signal.getNumSamples() - 256) / hop + 1);

            SpectralFluxMeter meter (fft, hop, 129, SpectralFluxMeter::Sum::ofRises);

            for (int start = 0; start < signal.getNumSamples(); start += 147)
                meter.push (signal.getReadPointer (0, start), 147);

            expect (std::move (meter).finish() == whole);
        }
    }
};

static SpectralFluxTests spectralFluxTests;

} // namespace kv5

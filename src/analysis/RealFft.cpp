#include "analysis/RealFft.h"

#include <pocketfft_hdronly.h>

namespace kv5
{

void RealFft::transform (const float* samples, std::complex<float>* bins) const
{
    pocketfft::r2c<float> ({ (size_t) size }, { sizeof (float) }, { sizeof (std::complex<float>) }, 0, pocketfft::FORWARD, samples, bins, 1.0f);
}

void RealFft::transformFrames (const float* frames, int numFrames, std::complex<float>* bins) const
{
    constexpr auto sampleStride = (std::ptrdiff_t) sizeof (float);
    constexpr auto binStride = (std::ptrdiff_t) sizeof (std::complex<float>);

    pocketfft::r2c<float> ({ (size_t) numFrames, (size_t) size }, { size * sampleStride, sampleStride }, { (size / 2 + 1) * binStride, binStride },
                           1, pocketfft::FORWARD, frames, bins, 1.0f);
}

} // namespace kv5

#include "analysis/RealFft.h"

#include <gemmi/third_party/pocketfft_hdronly.h>

namespace kv5
{

void RealFft::transform (const float* samples, std::complex<float>* bins) const
{
    pocketfft::r2c<float> ({ (size_t) size }, { sizeof (float) }, { sizeof (std::complex<float>) }, 0, pocketfft::FORWARD, samples, bins, 1.0f);
}

} // namespace kv5

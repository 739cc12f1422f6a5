#include "analysis/Autocorrelation.h"

#include <pocketfft_hdronly.h>

#include <complex>
#include <numeric>

namespace kv5
{

std::vector<double> autocorrelation (const std::vector<float>& signal)
{
    if (signal.empty())
        return {};

    // Twice the length, so that the ends don't wrap around onto each other.
    const auto length = pocketfft::detail::util::good_size_real (2 * signal.size());
    const auto mean = std::accumulate (signal.begin(), signal.end(), 0.0) / (double) signal.size();

    std::vector<double> values (length, 0.0);
    std::transform (signal.begin(), signal.end(), values.begin(), [mean] (float value)
                    { return value - mean; });

    constexpr auto realStride = (std::ptrdiff_t) sizeof (double);
    constexpr auto complexStride = (std::ptrdiff_t) sizeof (std::complex<double>);
    std::vector<std::complex<double>> spectrum (length / 2 + 1);
    pocketfft::r2c<double> ({ length }, { realStride }, { complexStride }, 0, pocketfft::FORWARD, values.data(), spectrum.data(), 1.0);

    for (auto& bin : spectrum)
        bin = std::norm (bin);

    pocketfft::c2r<double> ({ length }, { complexStride }, { realStride }, 0, pocketfft::BACKWARD, spectrum.data(), values.data(), 1.0 / (double) length);
    values.resize (signal.size());
    return values;
}

std::vector<float> normalisedAutocorrelation (const std::vector<float>& signal)
{
    const auto sums = autocorrelation (signal);
    std::vector<float> means (sums.size());

    for (std::size_t lag = 0; lag < sums.size(); ++lag)
        means[lag] = (float) (sums[lag] / (double) (sums.size() - lag));

    if (! means.empty() && means[0] > 0.0f)
        for (auto i = means.size(); i-- > 0;)
            means[i] /= means[0];

    return means;
}

} // namespace kv5

#include "analysis/Correlation.h"

namespace kv5
{

std::optional<float> normalisedCorrelation (const float* first, const float* second, size_t length)
{
    constexpr float silence = 0.0001f;
    float product = 0.0f, firstEnergy = 0.0f, secondEnergy = 0.0f;

    for (size_t i = 0; i < length; ++i)
    {
        product += first[i] * second[i];
        firstEnergy += first[i] * first[i];
        secondEnergy += second[i] * second[i];
    }

    if (firstEnergy > silence && secondEnergy > silence)
        return product / std::sqrt (firstEnergy * secondEnergy);

    return {};
}

} // namespace kv5

#include "model/PatternRow.h"

namespace kv5
{

double getSwingDelay (int step, double swing) noexcept
{
    return step % 2 != 0 && swing > 0.0 ? std::min (swing, 75.0) / 100.0 * 0.5 : 0.0;
}

std::vector<PatternHit> PatternRow::getHits (int step, double swing) const
{
    if (! isOn (step))
        return {};

    const auto data = (size_t) step < stepData.size() ? stepData[(size_t) step] : StepData();
    std::vector<PatternHit> hits;

    for (const auto& [position, velocity] : data.getHits())
        hits.push_back ({ getSwingDelay (step, swing), position, velocity });

    return hits;
}

} // namespace kv5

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

    const auto delay = getSwingDelay (step, swing);
    const auto data = (size_t) step < stepData.size() ? stepData[(size_t) step] : StepData();

    // A plain hit has the row's volume, whatever the step's velocity.
    if (data.rollStyle == RollStyle::None || data.rollCount < 2)
        return { PatternHit { delay } };

    std::vector<PatternHit> hits;

    for (const auto& [position, velocity] : RollCalculator::calculateTriggers (data.rollStyle, data.rollCount, data.velocity, data.velocityShape, data.rollIntensity))
        hits.push_back ({ delay, position, velocity });

    return hits;
}

} // namespace kv5

#include "patterns/RandomChoice.h"

namespace kv5
{

namespace
{
/** For each step, at full amount. */
struct Chances
{
    float add, remove;
};

Chances chancesFor (DrumCategory category) noexcept
{
    if (category == DrumCategory::Kick)
        return { 0.15f, 0.05f };

    if (category == DrumCategory::Snare)
        return { 0.2f, 0.05f };

    if (category == DrumCategory::HiHat)
        return { 0.35f, 0.15f };

    return { 0.25f, 0.1f };
}
} // namespace

void varyRow (StepRow& row, DrumCategory category, float amount, juce::Random& random)
{
    if (amount <= 0.0f)
        return;

    const auto chances = chancesFor (category);
    const auto scale = std::min (amount, 1.0f);

    for (auto& step : row)
        if (random.nextFloat() < scale * (step != 0 ? chances.remove : chances.add))
            step = step != 0 ? 0 : 1;
}

} // namespace kv5

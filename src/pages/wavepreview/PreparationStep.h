#pragma once

namespace kv5
{

/** The steps of the wave preview page, in their order. */
enum class PreparationStep
{
    length,
    tempo,
    process,
    slice
};

constexpr int numPreparationSteps = 4;

} // namespace kv5

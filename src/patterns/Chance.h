#pragma once

#include <random>

namespace kv5
{

/** An engine that gives other numbers in every run. */
inline std::mt19937 makeSeededEngine()
{
    return std::mt19937 (std::random_device {}());
}

/** From 0 to 1, both included. */
inline float drawFraction (std::mt19937& engine)
{
    return (float) engine() * 0x1p-32f;
}

/** Below count, which must be at least 1. */
inline std::size_t drawIndex (std::mt19937& engine, std::size_t count)
{
    return std::uniform_int_distribution<std::size_t> (0, count - 1) (engine);
}

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The straight line that lies closest to a number of points (x, y), which must not all have the same x. */
struct LineFit
{
    explicit LineFit (const std::vector<std::pair<double, double>>& points);

    double at (double x) const noexcept { return slope * x + intercept; }

    double slope = 0.0;
    double intercept = 0.0;
    double rSquared = 0.0; ///< the share of the differences in y that the line explains, 0 without any
};

} // namespace kv5

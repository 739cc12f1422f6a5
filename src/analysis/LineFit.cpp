#include "analysis/LineFit.h"

namespace kv5
{

LineFit::LineFit (const std::vector<std::pair<double, double>>& points)
{
    const auto count = (double) points.size();
    double sumX = 0.0, sumY = 0.0, sumXY = 0.0, sumXX = 0.0;

    for (const auto& [x, y] : points)
    {
        sumX += x;
        sumY += y;
        sumXY += x * y;
        sumXX += x * x;
    }

    slope = (count * sumXY - sumX * sumY) / (count * sumXX - sumX * sumX);
    intercept = (sumY - slope * sumX) / count;

    double residual = 0.0, total = 0.0;

    for (const auto& [x, y] : points)
    {
        residual += juce::square (y - at (x));
        total += juce::square (y - sumY / count);
    }

    rSquared = total > 0.0 ? 1.0 - residual / total : 0.0;
}

} // namespace kv5

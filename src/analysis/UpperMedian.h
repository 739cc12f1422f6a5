#pragma once

#include <algorithm>
#include <vector>

namespace kv5
{

/** The upper of the two middle values when their number is even, and 0 when there is none. */
template <typename Value>
Value upperMedian (std::vector<Value> values)
{
    if (values.empty())
        return {};

    const auto middle = values.begin() + (std::ptrdiff_t) (values.size() / 2);
    std::nth_element (values.begin(), middle, values.end());
    return *middle;
}

} // namespace kv5

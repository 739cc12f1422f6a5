#pragma once

#include <algorithm>
#include <cmath>
#include <tuple>

namespace kv5
{

/** One segment placed on a sequencer lane, and how it is played there. A cell lasts one beat. */
struct PatternSlot
{
    int stemIndex = -1;
    int segmentIndex = -1;
    char role = 'A'; ///< the letter of the plan that it stands for
    bool empty = true;
    float velocity = 1.0f;
    float pitch = 0.0f; ///< semitones
    bool reverse = false;
    float probability = 1.0f;
    float trimStart = 0.0f; ///< the used part, as fractions of the segment
    float trimEnd = 1.0f;
    float speed = 1.0f;
    int startCell = 0;
    int cellSpan = 1;
    float baseCells = 0.0f; ///< the span at speed 1 from which a chosen speed rounded cellSpan; 0 before any choice

    /** The span that a speed makes of so many cells. The lane's end cuts it. */
    int spanAt (float newSpeed, float cellsAtSpeed1, int cellsOfLane) const noexcept
    {
        return std::max (1, std::min ((int) std::round (cellsAtSpeed1 / newSpeed), cellsOfLane - startCell));
    }

    bool operator== (const PatternSlot& other) const noexcept
    {
        const auto fieldsOf = [] (const PatternSlot& s)
        {
            return std::tie (s.stemIndex, s.segmentIndex, s.role, s.empty, s.velocity, s.pitch, s.reverse, s.probability,
                             s.trimStart, s.trimEnd, s.speed, s.startCell, s.cellSpan, s.baseCells);
        };

        return fieldsOf (*this) == fieldsOf (other);
    }
};

} // namespace kv5

#pragma once

#include "core/Juce.h"

#include <sstream>

namespace kv4juce
{

using TraceSink = std::function<void (const std::string& line)>;

/** Sends the lines to the sink, or to the standard output when it is empty. Returns the sink that had them before. */
TraceSink exchangeTraceSink (TraceSink sink);

void writeTraceLine (const std::string& line);

/** Writes its arguments as one flushed line to the standard output, numbers with six significant digits.

    For any thread but the audio thread.
*/
template <typename... Pieces>
void trace (const Pieces&... pieces)
{
    std::ostringstream line;
    (line << ... << pieces);
    writeTraceLine (line.str());
}

} // namespace kv4juce

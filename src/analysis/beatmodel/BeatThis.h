#pragma once

#include "core/Juce.h"

#include <cstddef>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace BeatThis
{

struct Result
{
    std::vector<float> beats;     ///< in seconds, ascending
    std::vector<float> downbeats; ///< in seconds, ascending; each is also a beat
    std::vector<int> beat_counts; ///< every beat's position in its bar from 1, or all 0 when unknown
};

/** The beat-tracking model with everything before and after it: from samples at any rate to beat times.

    Failures are reported as std::runtime_error. process_audio() may run on several threads at once.
*/
class BeatThis
{
public:
    explicit BeatThis (const std::string& model_path);
    ~BeatThis();

    /** Takes interleaved samples of one or more channels. Told to stop, it fails within a second or two. */
    Result process_audio (const std::vector<float>& audio, int sampleRate, int channels, const std::function<bool()>& should_stop = {});
    Result process_audio (const float* samples, std::size_t count, int sampleRate, int channels);

private:
    struct Impl;
    std::unique_ptr<Impl> impl;

    JUCE_DECLARE_NON_COPYABLE (BeatThis)
};

} // namespace BeatThis

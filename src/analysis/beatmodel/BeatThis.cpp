#include "analysis/beatmodel/BeatThis.h"

#include "analysis/beatmodel/InferenceProcessor.h"
#include "analysis/beatmodel/MelSpectrogram.h"
#include "analysis/beatmodel/Postprocessor.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <future>
#include <iostream>
#include <numeric>
#include <stdexcept>

namespace BeatThis
{

namespace
{

constexpr auto frames_per_second = (float) MelSpectrogram::sample_rate / MelSpectrogram::hop_length;

[[noreturn]] void report (const Ort::Exception& error, const char* what_failed)
{
    std::cerr << what_failed << error.what() << '\n'
              << "Error code: " << error.GetOrtErrorCode() << '\n';
    throw std::runtime_error (std::string ("ONNX Runtime error: ") + error.what());
}

std::vector<float> mix_to_mono (const std::vector<float>& audio, int channels)
{
    std::vector<float> mono (audio.size() / (std::size_t) channels);
    auto frame = audio.begin();

    for (auto& sample : mono)
    {
        sample = std::accumulate (frame, frame + channels, 0.0f) * (1.0f / (float) channels);
        frame += channels;
    }

    return mono;
}

/** Brings a signal to the model's rate by linear interpolation, without a low-pass filter. */
std::vector<float> resample (const std::vector<float>& audio, int sample_rate)
{
    constexpr auto model_rate = (double) MelSpectrogram::sample_rate;

    if (sample_rate == MelSpectrogram::sample_rate)
        return audio;

    if (audio.empty() || sample_rate <= 0)
        throw std::runtime_error ("Failed to resample audio");

    std::vector<float> resampled ((std::size_t) ((double) audio.size() * model_rate / sample_rate));
    const auto step = sample_rate * (1.0 / model_rate);
    const auto last = audio.size() - 1;
    double position = 0.0;

    for (auto& sample : resampled)
    {
        const auto whole = (std::size_t) position;
        const auto before = audio[std::min (whole, last)];
        const auto after = audio[std::min (whole + 1, last)];

        sample = (float) (before + (position - (double) whole) * (after - before));
        position += step;
    }

    return resampled;
}

/** Runs a function on a thread of its own that gives way to others, which a thread can't take back. The threads of a session
    give way when the one that makes it does; the one that runs it works along with them.
*/
template <typename Function>
auto run_behind_others (Function function)
{
    return std::async (std::launch::async, [&]
                       {
                           kv5::giveWayToOthers();
                           return function();
                       }).get();
}

/** Where the count stands before the first beat, so that a pickup leads up to the first downbeat. */
int count_before_first_beat (const std::vector<float>& beats, const std::vector<float>& downbeats)
{
    const auto count_from_two = [] (const char* reason)
    {
        std::cerr << "WARNING: " << reason
                  << "The beat count will start from 2 without trying to estimate the length of the pickup measure.\n";
        return 1;
    };

    if (downbeats.size() < 2)
        return count_from_two ("There are less than two downbeats in the predictions. Something may be wrong. ");

    const auto index_of = [&beats] (float time)
    { return (int) (std::lower_bound (beats.begin(), beats.end(), time) - beats.begin()); };

    const auto pickup_beats = index_of (downbeats[0]);
    const auto first_bar_beats = index_of (downbeats[1]) - pickup_beats;

    if (pickup_beats >= first_bar_beats)
        return count_from_two ("There are more beats in the pickup measure than in the first measure. ");

    return first_bar_beats - pickup_beats;
}

std::vector<int> count_beats (const std::vector<float>& beats, const std::vector<float>& downbeats)
{
    std::vector<int> counts (beats.size(), 0);

    if (beats.empty() || downbeats.empty())
        return counts;

    if (! std::includes (beats.begin(), beats.end(), downbeats.begin(), downbeats.end()))
    {
        std::cerr << "Error: Not all downbeats are beats. Cannot calculate beat counts.\n";
        return counts;
    }

    auto count = count_before_first_beat (beats, downbeats);
    auto next_downbeat = downbeats.begin();

    for (std::size_t i = 0; i < beats.size(); ++i)
    {
        ++count;

        if (next_downbeat != downbeats.end() && std::abs (beats[i] - *next_downbeat) < 0.000001f)
        {
            count = 1;
            ++next_downbeat;
        }

        counts[i] = count;
    }

    return counts;
}

} // namespace

struct BeatThis::Impl
{
    explicit Impl (const std::string& model_path)
        : env (kv5::createOnnxEnvironment ("beat_this_cpp_api"))
    {
        if (! std::ifstream (model_path).is_open())
            throw std::runtime_error ("ONNX model file not found: " + model_path);

        try
        {
            session = run_behind_others ([&]
                                         { return std::make_unique<Ort::Session> (env, model_path.c_str(), kv5::createModelOptions()); });
        }
        catch (const Ort::Exception& error)
        {
            report (error, "ONNX Runtime error during session creation: ");
        }
    }

    Ort::Env env;
    std::unique_ptr<Ort::Session> session;
};

BeatThis::BeatThis (const std::string& model_path)
    : impl (std::make_unique<Impl> (model_path))
{
}

BeatThis::~BeatThis() = default;

Result BeatThis::process_audio (const std::vector<float>& audio, int sampleRate, int channels, const std::function<bool()>& should_stop)
{
    try
    {
        const auto signal = channels == 1 ? resample (audio, sampleRate)
                                          : resample (mix_to_mono (audio, channels), sampleRate);
        const auto spectrogram = MelSpectrogram().compute (signal);
        const InferenceProcessor processor (*impl->session, impl->env);
        const auto [beat_logits, downbeat_logits] = run_behind_others ([&]
                                                                       { return processor.process_spectrogram (spectrogram, should_stop); });

        Result result;
        std::tie (result.beats, result.downbeats) = Postprocessor (frames_per_second).process (beat_logits, downbeat_logits);
        result.beat_counts = count_beats (result.beats, result.downbeats);
        return result;
    }
    catch (const Ort::Exception& error)
    {
        report (error, "ONNX Runtime error: ");
    }
    catch (const std::exception& error)
    {
        std::cerr << "Processing error: " << error.what() << '\n';
        throw std::runtime_error (std::string ("Processing error: ") + error.what());
    }
}

Result BeatThis::process_audio (const float* samples, std::size_t count, int sampleRate, int channels)
{
    return process_audio (std::vector<float> (samples, samples + count), sampleRate, channels);
}

} // namespace BeatThis

#include "analysis/beatmodel/BeatThisDetector.h"

#include "analysis/beatmodel/BeatThis.h"
#include "analysis/UpperMedian.h"
#include "core/DataPaths.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "audio/MonoMix.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <mutex>
#include <optional>

namespace kv5
{

namespace
{

constexpr auto shortestIntervalSeconds = 0.000001;

constexpr TaggedLog logLine { "[BeatThis] " };

/** A model takes seconds and much memory to load, so all detectors of the process share one while any is alive. */
std::shared_ptr<BeatThis::BeatThis> sharedModel (const juce::String& path)
{
    static std::mutex mutex;
    static std::map<juce::String, std::weak_ptr<BeatThis::BeatThis>> models;

    const std::scoped_lock lock (mutex);
    auto& known = models[path];
    auto model = known.lock();

    if (model == nullptr)
    {
        model = std::make_shared<BeatThis::BeatThis> (path.toStdString());
        known = model;
    }

    return model;
}

/** The indices of the beats whose neighbours on both sides are about one median interval away. */
std::vector<std::size_t> steadyBeats (const std::vector<double>& intervals, double median)
{
    const auto isSteady = [&] (std::size_t i)
    { return intervals[i] >= 0.92 * median && intervals[i] <= 1.08 * median; };

    std::vector<std::size_t> steady;

    for (std::size_t beat = 0; beat <= intervals.size(); ++beat)
        if ((beat == 0 || isSteady (beat - 1)) && (beat == intervals.size() || isSteady (beat)))
            steady.push_back (beat);

    return steady;
}

/** The mean tempo from the first to the last steady beat: finer than the median, which follows the model's 20 ms frames. */
std::optional<double> meanTempo (const std::vector<double>& beatTimes, const std::vector<std::size_t>& steady)
{
    if (steady.size() < 8)
        return {};

    const auto interval = (beatTimes[steady.back()] - beatTimes[steady.front()]) / (double) (steady.back() - steady.front());

    if (interval <= shortestIntervalSeconds || interval >= 2.5)
        return {};

    return 60.0 / interval;
}

} // namespace

struct BeatThisDetector::Impl
{
    /** A failure is final: the model is not looked for again. */
    void ensureInitialised()
    {
        std::call_once (initFlag, [this]
                        { loadModel(); });
    }

    std::shared_ptr<BeatThis::BeatThis> model;

private:
    void loadModel()
    {
        try
        {
            const auto file = resolveModelPath();
            const auto path = file.getFullPathName();

            if (! file.existsAsFile())
                return logLine ("Model file not found: " + path);

            logLine ("Loading ONNX model: " + path);
            model = sharedModel (path);
            logLine ("ONNX session initialised successfully");
        }
        catch (const std::exception& error)
        {
            logLine ("ONNX init failed: " + juce::String::fromUTF8 (error.what()));
        }
        catch (...)
        {
            logLine ("Unknown ONNX initialisation error");
        }
    }

    /** The first place that holds the model, or the place where it belongs. */
    static juce::File resolveModelPath()
    {
        const auto executableFolder = DataPaths::getExecutableFile().getParentDirectory();

        const juce::File candidates[] {
            juce::File::getSpecialLocation (juce::File::commonApplicationDataDirectory).getChildFile ("Korvane5/models/beat_this.onnx"),
            DataPaths::getUserDataDirectory().getChildFile ("models/beat_this.onnx"),
            executableFolder.getChildFile ("models/beat_this.onnx"),
            executableFolder.getParentDirectory().getChildFile ("Resources/models/beat_this.onnx"),
            executableFolder.getChildFile ("beat_this.onnx"),
            DataPaths::getAppDirectory().getChildFile ("models/beat_this.onnx"),
            juce::File::getCurrentWorkingDirectory().getChildFile ("third_party/beat_this/models/beat_this.onnx"),
        };

        const auto* found = std::find_if (std::begin (candidates), std::end (candidates), [] (const juce::File& file)
                                          { return file.existsAsFile(); });

        return found != std::end (candidates) ? *found : candidates[0];
    }

    std::once_flag initFlag;
};

BeatThisDetector::BeatThisDetector()
    : impl_ (std::make_unique<Impl>())
{
}

BeatThisDetector::~BeatThisDetector() = default;

bool BeatThisDetector::isLoaded()
{
    impl_->ensureInitialised();
    return impl_->model != nullptr;
}

BeatThisDetector::Result BeatThisDetector::detect (const juce::AudioBuffer<float>& buffer, double sampleRate, const std::function<bool()>& shouldStop)
{
    if (buffer.getNumChannels() == 0 || buffer.getNumSamples() == 0 || ! (sampleRate > 0.0))
    {
        logLine ("Invalid input buffer/sampleRate");
        return {};
    }

    if (! isLoaded())
    {
        logLine (utf8 ("Engine not initialised — returning invalid result"));
        return {};
    }

    try
    {
        const auto mono = mixAllChannels (buffer);
        logLine ("Running inference on " + juce::String (buffer.getNumSamples()) + " samples @ " + juce::String (sampleRate) + " Hz (mono)");

        const auto found = impl_->model->process_audio (mono, (int) sampleRate, 1, shouldStop);
        return tempoFromBeats ({ found.beats.begin(), found.beats.end() }, { found.downbeats.begin(), found.downbeats.end() });
    }
    catch (const std::exception& error)
    {
        logLine ("Inference threw: " + juce::String::fromUTF8 (error.what()));
    }
    catch (...)
    {
        logLine ("Inference threw unknown exception");
    }

    return {};
}

BeatThisDetector::Result BeatThisDetector::tempoFromBeats (std::vector<double> beatTimes, std::vector<double> downbeatTimes)
{
    Result result;
    result.beatTimes = std::move (beatTimes);
    result.downbeatTimes = std::move (downbeatTimes);

    const auto& beats = result.beatTimes;

    if (beats.size() < 3)
    {
        logLine ("Too few beats (" + juce::String (beats.size()) + utf8 (") — invalid"));
        return result;
    }

    std::vector<double> intervals (beats.size() - 1);
    std::transform (beats.begin() + 1, beats.end(), beats.begin(), intervals.begin(), std::minus<>());
    const auto median = upperMedian (intervals);

    if (median <= shortestIntervalSeconds)
    {
        logLine ("Degenerate median IOI");
        return result;
    }

    const auto steady = steadyBeats (intervals, median);
    const auto fromMedian = 60.0 / median;
    const auto fromMean = meanTempo (beats, steady);
    const auto meanAgrees = fromMean.has_value() && std::abs (*fromMean - fromMedian) / fromMedian < 0.03;

    const auto numRegular = std::count_if (intervals.begin(), intervals.end(), [median] (double interval)
                                           { return std::abs (interval - median) / median <= 0.10; });

    result.bpm = meanAgrees ? *fromMean : fromMedian;
    result.confidence = (double) numRegular / (double) intervals.size();
    result.valid = result.bpm > 30.0 && result.bpm < 300.0;

    logLine (juce::String (result.bpm, 4) + " BPM (median=" + juce::String (fromMedian, 4)
             + " mean=" + juce::String (fromMean.value_or (fromMedian), 4) + (meanAgrees ? " mean picked" : " median picked")
             + "), conf=" + juce::String (result.confidence, 2)
             + ", inliers=" + juce::String (steady.size()) + "/" + juce::String (beats.size())
             + ", downbeats=" + juce::String (result.downbeatTimes.size()));

    return result;
}

} // namespace kv5

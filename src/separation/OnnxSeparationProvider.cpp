#include "separation/OnnxSeparationProvider.h"
#include "audio/AudioFormats.h"
#include "audio/AudioMemory.h"
#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "separation/StemBlender.h"

#include <random>

namespace kv5
{

static constexpr int segmentLength = StemBlender::segmentLength;
static constexpr int segmentStride = StemBlender::segmentStride;
static constexpr int maxLeadIn = 22050; // half a second
static constexpr size_t numOutputValues = (size_t) StemBlender::numStems * StemBlender::numChannels * segmentLength;
static constexpr int numChannelsHeld = (1 + StemBlender::numStems) * StemBlender::numChannels; // the song's and its stems'
static constexpr double modelSeconds = 180.0; // of a song, which take as much memory as the running model

static const std::array<const char*, StemBlender::numStems> stemNames { "Drums", "Bass", "Other", "Vocals" };

static constexpr TaggedLog logLine { "[ONNX] " };

/** The model doesn't answer equally at every position, so each separation moves the song by another amount. */
static int drawShift()
{
    static std::mutex mutex;
    static std::mt19937 generator { std::random_device {}() };

    const std::lock_guard<std::mutex> guard (mutex);
    return std::uniform_int_distribution<int> (0, maxLeadIn - 1) (generator);
}

//==============================================================================
/** A song together with the level the model expects it to be normalised by. */
struct OnnxSeparationProvider::NormalisedSong
{
    std::vector<float> left, right;
    double mean = 0.0;
    double deviation = 1.0;
    int leadIn = 0; // samples of silence before the song

    int length() const noexcept { return (int) left.size(); }
    int lengthWithLeadIn() const noexcept { return leadIn + length(); }

    /** Takes mean and standard deviation from the mono mix. */
    void measure()
    {
        const auto mono = [this] (size_t i) { return 0.5 * ((double) left[i] + (double) right[i]); };

        double sum = 0.0, squares = 0.0;

        for (size_t i = 0; i < left.size(); ++i)
            sum += mono (i);

        mean = sum / length();

        for (size_t i = 0; i < left.size(); ++i)
            squares += juce::square (mono (i) - mean);

        deviation = juce::jmax (std::sqrt (squares / (length() - 1)), 1.0e-8);
    }

    /** Fills the model's input, counting the start from the beginning of the lead-in. */
    void copySegment (int start, int numSamples, std::vector<float>& input) const
    {
        std::fill (input.begin(), input.end(), 0.0f);

        const auto numSilent = juce::jlimit (0, numSamples, leadIn - start);
        const auto offset = (float) mean;
        const auto gain = (float) (1.0 / deviation);
        auto* destination = input.data() + numSilent;

        for (const auto* side : { &left, &right })
        {
            const auto* source = side->data() + (start + numSilent - leadIn);

            for (int i = 0; i < numSamples - numSilent; ++i)
                destination[i] = (source[i] - offset) * gain;

            destination += segmentLength;
        }
    }
};

static double rootMeanSquare (const float* left, const float* right, int numSamples)
{
    double squares = 0.0;

    for (int i = 0; i < numSamples; ++i)
        squares += (double) left[i] * left[i] + (double) right[i] * right[i];

    return std::sqrt (squares / (2.0 * numSamples));
}

static void logSegmentLevels (const float* segment, int numSamples)
{
    juce::StringArray levels;

    for (int stem = 0; stem < StemBlender::numStems; ++stem, segment += 2 * segmentLength)
        levels.add (" " + juce::String (rootMeanSquare (segment, segment + segmentLength, numSamples), 3));

    juce::Logger::writeToLog ("[OnnxSep] chunk 0 sources RMS per stem:" + levels.joinIntoString (","));
}

static void logStemLevels (const StemBlender& blender)
{
    for (int index = 0; index < StemBlender::numStems; ++index)
    {
        const auto& stem = blender.getStem (index);
        const auto numSamples = stem.getNumSamples();
        const auto level = rootMeanSquare (stem.getReadPointer (0), stem.getReadPointer (1), numSamples);

        juce::Logger::writeToLog ("[OnnxSep] stem " + juce::String (index) + " RMS=" + juce::String (level, 4)
                                  + " peak=" + juce::String (stem.getMagnitude (0, numSamples), 4));
    }
}

//==============================================================================
/** Values that are no tensors have no shape. */
static juce::String describeShape (const Ort::TypeInfo& type)
{
    juce::StringArray sizes;

    if (type.GetONNXType() == ONNX_TYPE_TENSOR)
        for (const auto size : type.GetTensorTypeAndShapeInfo().GetShape())
            sizes.add (juce::String (size));

    return "[" + sizes.joinIntoString (",") + "]";
}

OnnxSeparationProvider::OnnxSeparationProvider (const juce::File& modelFile)
{
    logLine ("=== OnnxSeparationProvider ctor START ===");
    logLine ("  model: " + modelFile.getFullPathName());

    if (! modelFile.existsAsFile())
    {
        failAndLog ("ONNX model not found: " + modelFile.getFullPathName());
        return;
    }

    try
    {
        createSession (modelFile);
        ready = true;
        logLine ("=== ctor SUCCESS (provider=" + executionProvider + " segment=" + juce::String (segmentLength)
                 + " stride=" + juce::String (segmentStride) + ") ===");
    }
    catch (const std::exception& e)
    {
        failAndLog ("ONNX session init failed: " + describeError (e));
    }
}

void OnnxSeparationProvider::createSession (const juce::File& modelFile)
{
    giveWayToOthers();
    env = std::make_unique<Ort::Env> (createOnnxEnvironment ("kv5-onnx"));

    const auto numThreads = juce::jmax (1, juce::SystemStats::getNumPhysicalCpus());
    auto options = createModelOptions();
    options.SetIntraOpNumThreads (numThreads);
    options.SetInterOpNumThreads (1);
    options.SetGraphOptimizationLevel (ORT_ENABLE_ALL);
    options.SetExecutionMode (ORT_SEQUENTIAL);
    logLine ("  intra=" + juce::String (numThreads) + " inter=1 mode=SEQUENTIAL gopt=ALL");

    session = std::make_unique<Ort::Session> (*env, modelFile.getFullPathName().toRawUTF8(), options);
    memoryInfo = std::make_unique<Ort::MemoryInfo> (Ort::MemoryInfo::CreateCpu (OrtArenaAllocator, OrtMemTypeDefault));

    const auto numInputs = session->GetInputCount();
    const auto numOutputs = session->GetOutputCount();
    logLine ("  inputs=" + juce::String (numInputs) + " outputs=" + juce::String (numOutputs));

    Ort::AllocatorWithDefaultOptions allocator;

    for (size_t i = 0; i < numInputs; ++i)
        logLine ("  input[" + juce::String (i) + "] name=" + juce::String::fromUTF8 (session->GetInputNameAllocated (i, allocator).get())
                 + " shape=" + describeShape (session->GetInputTypeInfo (i)));

    for (size_t i = 0; i < numOutputs; ++i)
        logLine ("  output[" + juce::String (i) + "] name=" + juce::String::fromUTF8 (session->GetOutputNameAllocated (i, allocator).get())
                 + " shape=" + describeShape (session->GetOutputTypeInfo (i)));
}

bool OnnxSeparationProvider::fail (const juce::String& error)
{
    lastError = error;
    return false;
}

bool OnnxSeparationProvider::failAndLog (const juce::String& error)
{
    logLine ("FAILED: " + error);
    return fail (error);
}

//==============================================================================
bool OnnxSeparationProvider::separate (const juce::File& song,
                                       const juce::File& outputFolder,
                                       bool drumsOnly,
                                       ProgressCallback onProgress,
                                       std::function<bool()> shouldCancel)
{
    logLine ("=== separate START ===");
    logLine ("  input: " + song.getFullPathName());
    logLine ("  output: " + outputFolder.getFullPathName());
    logLine ("  drumsOnly=" + juce::String ((int) drumsOnly));

    drumsStem = bassStem = otherStem = vocalsStem = juce::File();

    if (onProgress == nullptr)
        onProgress = [] (float, const juce::String&) {};

    // A long song may not fit into memory, which must not end the program.
    try
    {
        return separateSong (song, outputFolder, drumsOnly, onProgress, shouldCancel);
    }
    catch (const std::exception& e)
    {
        return failAndLog (describeError (e));
    }
    catch (...)
    {
        return failAndLog ("Unknown error");
    }
}

bool OnnxSeparationProvider::separateSong (const juce::File& file,
                                           const juce::File& outputFolder,
                                           bool drumsOnly,
                                           const ProgressCallback& onProgress,
                                           const std::function<bool()>& shouldCancel)
{
    if (! ready)
        return fail (lastError.isEmpty() ? "ONNX provider not initialised" : lastError);

    if (! file.existsAsFile())
        return fail ("Input audio not found: " + file.getFullPathName());

    outputFolder.createDirectory(); // a failure shows when the first stem is written
    onProgress (0.02f, "Loading audio");

    // For all that comes, because only to decode two hours takes a minute.
    if (const auto reader = openAudioFile (file))
        requireAudioMemory (numChannelsHeld, ((double) reader->lengthInSamples / reader->sampleRate + modelSeconds) * stemSampleRate);

    NormalisedSong song;

    if (! loadAudio441Stereo (file, song.left, song.right, lastError))
        return false;

    if (song.length() < 2)
        return fail ("Audio too short");

    logLine ("  loaded " + juce::String (song.length()) + " samples ("
             + juce::String (song.length() / stemSampleRate, 2) + " s)");

    song.measure();
    logLine ("  [norm] refMean=" + juce::String (song.mean, 8) + " refStd=" + juce::String (song.deviation, 8));

    const auto shift = drawShift();
    song.leadIn = maxLeadIn - shift;
    logLine ("  shift offset = " + juce::String (shift) + " shifted_length = " + juce::String (song.lengthWithLeadIn()));

    if (! hasExpectedContract())
        return false;

    // Without the mean: nobody hears it in the song, but four stems would have it four times, and each cut would click.
    StemBlender blender (song.length(), song.leadIn, song.deviation);

    if (! runModel (song, blender, onProgress, shouldCancel))
        return false;

    onProgress (0.92f, "Finalising stems");
    logLine ("  crop: trim_start=" + juce::String (song.leadIn) + " length=" + juce::String (song.length()));
    logStemLevels (blender);

    onProgress (0.96f, "Writing stems");

    if (! writeStems (blender, file, outputFolder, drumsOnly))
        return false;

    onProgress (1.0f, "Done");
    logLine ("=== separate SUCCESS ===");
    return true;
}

bool OnnxSeparationProvider::hasExpectedContract()
{
    const auto numInputs = session->GetInputCount();
    const auto numOutputs = session->GetOutputCount();

    if (numInputs == 1 && numOutputs == 1)
        return true;

    return failAndLog ("Unexpected model contract: numIn=" + juce::String (numInputs) + " numOut=" + juce::String (numOutputs)
                       + " (expected 1/1 for kvmod/htdemucs.onnx)");
}

bool OnnxSeparationProvider::runModel (const NormalisedSong& song,
                                       StemBlender& blender,
                                       const ProgressCallback& onProgress,
                                       const std::function<bool()>& shouldCancel)
{
    Ort::AllocatorWithDefaultOptions allocator;
    const auto inputName = session->GetInputNameAllocated (0, allocator);
    const auto outputName = session->GetOutputNameAllocated (0, allocator);
    logLine ("  input[0]=" + juce::String::fromUTF8 (inputName.get()));
    logLine ("  output[0]=" + juce::String::fromUTF8 (outputName.get()));

    const auto totalLength = song.lengthWithLeadIn();
    const auto numSegments = (totalLength - 1) / segmentStride + 1;
    logLine ("  nChunks=" + juce::String (numSegments) + " segment=" + juce::String (segmentLength)
             + " stride=" + juce::String (segmentStride));

    std::vector<float> input ((size_t) StemBlender::numChannels * segmentLength);
    const auto startMs = juce::Time::getMillisecondCounterHiRes();

    for (int index = 0; index < numSegments; ++index)
    {
        if (shouldCancel != nullptr && shouldCancel())
        {
            logLine ("=== separate CANCELLED at chunk " + juce::String (index) + " ===");
            return fail ("Cancelled by user");
        }

        onProgress (0.05f + 0.85f * (float) index / (float) numSegments,
                    "Separating chunk " + juce::String (index + 1) + " / " + juce::String (numSegments));

        const auto start = index * segmentStride;
        const auto numSamples = juce::jmin (totalLength - start, segmentLength);
        song.copySegment (start, numSamples, input);

        const auto output = runSegment (input, inputName.get(), outputName.get(), index);

        if (! output)
            return false;

        const auto* segment = output.GetTensorData<float>();

        if (index == 0)
            logSegmentLevels (segment, numSamples);

        blender.add (segment, numSamples);
    }

    const auto seconds = (juce::Time::getMillisecondCounterHiRes() - startMs) / 1000.0;
    logLine ("  inference done in " + juce::String (seconds, 2) + " s (RTF="
             + juce::String (seconds / (song.length() / stemSampleRate), 3) + ")");
    return true;
}

/** Whether a tensor is what the blender takes: stem after stem, each with its channels, and nothing but numbers. */
static bool holdsStems (const Ort::Value& tensor)
{
    const auto info = tensor.GetTensorTypeAndShapeInfo();
    const auto shape = info.GetShape();

    if (info.GetElementType() != ONNX_TENSOR_ELEMENT_DATA_TYPE_FLOAT || info.GetElementCount() < numOutputValues
        || shape.back() != segmentLength)
        return false;

    const auto* values = tensor.GetTensorData<float>();
    return std::all_of (values, values + numOutputValues, [] (float value) { return std::isfinite (value); });
}

/** Null after a failure. */
Ort::Value OnnxSeparationProvider::runSegment (std::vector<float>& input, const char* inputName, const char* outputName, int index)
{
    const auto place = " at chunk " + juce::String (index);
    std::vector<Ort::Value> outputs;

    try
    {
        constexpr std::array<int64_t, 3> shape { 1, StemBlender::numChannels, segmentLength };
        const auto tensor = Ort::Value::CreateTensor<float> (*memoryInfo, input.data(), input.size(), shape.data(), shape.size());
        outputs = session->Run (Ort::RunOptions { nullptr }, &inputName, &tensor, 1, &outputName, 1);
    }
    catch (const std::exception& e)
    {
        failAndLog ("ONNX Run failed" + place + ": " + describeError (e));
        return Ort::Value { nullptr };
    }

    if (outputs.empty() || ! outputs.front().IsTensor())
    {
        fail ("ONNX Run returned no tensor" + place);
        return Ort::Value { nullptr };
    }

    if (! holdsStems (outputs.front()))
    {
        fail ("ONNX Run returned an unexpected output" + place);
        return Ort::Value { nullptr };
    }

    return std::move (outputs.front());
}

//==============================================================================
bool OnnxSeparationProvider::writeStems (const StemBlender& blender, const juce::File& song, const juce::File& outputFolder, bool drumsOnly)
{
    std::array<juce::File, StemBlender::numStems> files;

    for (int index = 0; index < (drumsOnly ? 1 : StemBlender::numStems); ++index)
    {
        const auto& stem = blender.getStem (index);
        auto& file = files[(size_t) index];
        file = childNamed (outputFolder, song.getFileNameWithoutExtension() + "_" + stemNames[(size_t) index] + ".wav");

        if (! writeStemWav (file, stem.getReadPointer (0), stem.getReadPointer (1), stem.getNumSamples(), lastError))
            return false;

        drumsStem = files[0];
    }

    bassStem = files[1];
    otherStem = files[2];
    vocalsStem = files[3];
    return true;
}

} // namespace kv5

#include "analysis/beatmodel/InferenceProcessor.h"

#include <algorithm>
#include <array>
#include <stdexcept>

namespace BeatThis
{

namespace
{

/** The first frame of every chunk; borders make the first one negative.

    The last chunk is moved back to end one border after the spectrogram, so that it is a full one.
*/
std::vector<int> chunk_starts (int num_frames, int chunk_size, int border_size)
{
    const auto step = chunk_size - 2 * border_size;
    std::vector<int> starts;

    for (int start = -border_size; start < num_frames - border_size; start += step)
        starts.push_back (start);

    if (step < num_frames)
        starts.back() = num_frames + border_size - chunk_size;

    return starts;
}

std::vector<float> copy_logits (const Ort::Value& output, int num_frames)
{
    const auto info = output.GetTensorTypeAndShapeInfo();

    if (info.GetElementType() != ONNX_TENSOR_ELEMENT_DATA_TYPE_FLOAT
        || info.GetDimensionsCount() < 2
        || info.GetElementCount() != (std::size_t) num_frames)
        throw std::runtime_error ("The beat model does not give one value per frame");

    const auto* values = output.GetTensorData<float>();
    return { values, values + num_frames };
}

} // namespace

InferenceProcessor::InferenceProcessor (Ort::Session& model_session, Ort::Env&)
    : session (model_session)
{
}

Logits InferenceProcessor::process_spectrogram (const Spectrogram& spectrogram, const std::function<bool()>& should_stop) const
{
    const auto num_frames = (int) spectrogram.size();
    const auto chunks = split_piece (spectrogram, chunk_size, border_size);
    std::vector<Logits> chunk_logits;

    for (const auto& chunk : chunks)
    {
        if (should_stop && should_stop())
        {
            run_onnx_inference ({ chunk.front() }); // gives the memory of those before back
            throw std::runtime_error ("Told to stop");
        }

        chunk_logits.push_back (run_onnx_inference (chunk, &chunk == &chunks.back()));
    }

    return aggregate_prediction (chunk_logits, chunk_starts (num_frames, chunk_size, border_size), num_frames, chunk_size, border_size);
}

std::vector<Spectrogram> InferenceProcessor::split_piece (const Spectrogram& spectrogram, int chunk_frames, int border_frames) const
{
    const auto num_frames = (int) spectrogram.size();
    std::vector<Spectrogram> chunks;

    for (const auto start : chunk_starts (num_frames, chunk_frames, border_frames))
    {
        const auto end = start + chunk_frames;
        const Spectrogram piece (spectrogram.begin() + std::max (start, 0), spectrogram.begin() + std::min (end, num_frames));

        chunks.push_back (zeropad (piece, std::max (-start, 0), std::clamp (end - num_frames, 0, border_frames)));
    }

    return chunks;
}

Logits InferenceProcessor::run_onnx_inference (const Spectrogram& chunk, bool is_last) const
{
    const auto num_frames = (int) chunk.size();
    const auto num_values = chunk.front().size();

    std::vector<float> flat;
    flat.reserve (chunk.size() * num_values);

    for (const auto& frame : chunk)
        flat.insert (flat.end(), frame.begin(), frame.end());

    const auto memory = Ort::MemoryInfo::CreateCpu (OrtArenaAllocator, OrtMemTypeDefault);
    const std::array<int64_t, 3> shape { 1, num_frames, (int64_t) num_values };
    const auto input = Ort::Value::CreateTensor<float> (memory, flat.data(), flat.size(), shape.data(), shape.size());

    // Each published export of the model calls its only input otherwise.
    const auto input_name = session.GetInputNameAllocated (0, Ort::AllocatorWithDefaultOptions());
    const std::array<const char*, 1> input_names { input_name.get() };
    const std::array<const char*, 2> output_names { "beat", "downbeat" };
    Ort::RunOptions options;

    if (is_last)
        options.AddConfigEntry ("memory.enable_memory_arena_shrinkage", "cpu:0");

    const auto outputs = session.Run (options, input_names.data(), &input, 1, output_names.data(), output_names.size());

    return { copy_logits (outputs[0], num_frames), copy_logits (outputs[1], num_frames) };
}

Logits InferenceProcessor::aggregate_prediction (const std::vector<Logits>& chunks, const std::vector<int>& starts, int full_length, int, int border_frames) const
{
    constexpr auto not_covered = -1000.0f;
    Logits joined { std::vector<float> ((std::size_t) full_length, not_covered),
                    std::vector<float> ((std::size_t) full_length, not_covered) };

    // Backwards, so that earlier chunks overwrite later ones.
    for (auto chunk = chunks.size(); chunk-- > 0;)
    {
        const auto& [beats, downbeats] = chunks[chunk];
        const auto length = (int) beats.size();
        const auto border = length < 2 * border_frames ? 0 : border_frames;

        const auto first = std::max (border, -starts[chunk]);
        const auto last = std::min (length - border, full_length - starts[chunk]);

        for (auto frame = first; frame < last; ++frame)
        {
            joined.first[(std::size_t) (starts[chunk] + frame)] = beats[(std::size_t) frame];
            joined.second[(std::size_t) (starts[chunk] + frame)] = downbeats[(std::size_t) frame];
        }
    }

    return joined;
}

Spectrogram zeropad (const Spectrogram& spectrogram, int left, int right)
{
    if (left == 0 && right == 0)
        return spectrogram;

    const std::vector<float> silence (spectrogram.front().size(), 0.0f);

    Spectrogram padded;
    padded.reserve (spectrogram.size() + (std::size_t) (left + right));
    padded.insert (padded.end(), (std::size_t) left, silence);
    padded.insert (padded.end(), spectrogram.begin(), spectrogram.end());
    padded.insert (padded.end(), (std::size_t) right, silence);
    return padded;
}

} // namespace BeatThis

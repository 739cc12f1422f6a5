#pragma once

#include "core/Juce.h"
#include "core/OnnxRuntime.h"

#include <functional>
#include <utility>
#include <vector>

namespace BeatThis
{

/** One row of mel values a frame. */
using Spectrogram = std::vector<std::vector<float>>;

/** Beat logits and downbeat logits, one of each a frame. */
using Logits = std::pair<std::vector<float>, std::vector<float>>;

/** Runs the beat-tracking model over a spectrogram of any length.

    The model sees chunks that overlap by a border on both sides; what it says about border frames, where it
    lacks context, is dropped when the chunks are joined.
*/
class InferenceProcessor
{
public:
    /** The session and the environment it was made in must outlive the processor. */
    InferenceProcessor (Ort::Session& model_session, Ort::Env&);

    /** Throws std::runtime_error when told to stop, which is asked before every chunk. */
    Logits process_spectrogram (const Spectrogram& spectrogram, const std::function<bool()>& should_stop = {}) const;

    std::vector<Spectrogram> split_piece (const Spectrogram& spectrogram, int chunk_frames, int border_frames) const;

    /** One run of the model, which keeps its working memory, most of a gigabyte, for the next one unless it is the last.
        Throws std::runtime_error unless it gives one value of each kind a frame.
    */
    Logits run_onnx_inference (const Spectrogram& chunk, bool is_last = true) const;

    /** Joins the chunks' logits without their borders. Where two chunks overlap the earlier one counts. */
    Logits aggregate_prediction (const std::vector<Logits>& chunks, const std::vector<int>& starts, int full_length, int chunk_frames, int border_frames) const;

private:
    Ort::Session& session;
    int chunk_size = 1500;
    int border_size = 6;
};

/** Adds rows of zeros before and after the spectrogram. */
Spectrogram zeropad (const Spectrogram& spectrogram, int left, int right);

} // namespace BeatThis

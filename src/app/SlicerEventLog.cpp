#include "app/SlicerEventLog.h"
#include "core/TaggedLog.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[UI] " };

void logSlicerEvent (const juce::var& event)
{
    const auto text = [&event] (const char* key) { return event[key].toString(); };

    const auto logProgress = [&] (const juce::String& work, const char* doneKey, const char* totalKey)
    {
        logLine ("???? " + work + ": " + text (doneKey) + "/" + text (totalKey) + " (" + juce::String ((double) event["progress"] * 100.0, 1) + "%)");
    };

    const auto type = text ("type");

    if (type == "fft_info")
        logLine ("Viz FFT: win=" + text ("win") + " hop=" + text ("hop") + " frames=" + text ("frames"));
    else if (type == "phase_start")
        logLine ("???? Starting phase: " + text ("phase"));
    else if (type == "phase_complete")
        logLine ("??? Completed phase: " + text ("phase"));
    else if (type == "mel_progress")
        logProgress ("Mel spectrogram", "frame", "total_frames");
    else if (type == "flux_progress")
        logProgress ("Spectral flux", "frame", "total_frames");
    else if (type == "supervision_progress")
        logProgress ("Supervision", "onset_index", "total_onsets");
    else if (type == "peak_detected")
        logLine ("???? Peak #" + text ("peak_count") + " detected at sample " + text ("sample_position"));
    else if (type == "onset_supervised")
        logLine ("???? Supervised onset " + text ("processed_count") + "/" + text ("total_input") + " at sample " + text ("sample_position"));
    else if (type == "slices")
        logLine ("Received final slices event!");

    if (type == "slices" && event["positions"].isArray())
        logLine ("Final slice positions count: " + juce::String (event["positions"].size()));
}

} // namespace kv5

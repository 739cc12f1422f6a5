#pragma once

#include "core/FileVersion.h"
#include "pages/wavepreview/SlicePlan.h"
#include "processing/ProcessingParams.h"

namespace kv5
{

/** What is done to the sound of a selection, in the preview and in the export alike. */
struct SoundSettings
{
    double speed = 1.0;
    double pitchSemitones = 0.0;
    ProcessingParams dynamics;

    bool isStretched() const noexcept { return std::abs (speed - 1.0) > 1.0e-6 || std::abs (pitchSemitones) > 1.0e-6; }

    bool hasDynamics() const noexcept
    {
        return dynamics.gateEnabled || dynamics.expanderEnabled || dynamics.compressorEnabled || dynamics.limiterEnabled || dynamics.transientEnabled;
    }
};

/** All that was found out and chosen for one file. A single file is a batch of one. */
struct BatchState
{
    enum class Status
    {
        waiting, ///< for its tempo
        analysed,
        unreadable
    };

    juce::File file;
    FileVersion version = FileVersion::of (file); ///< What was last loaded.
    Status status = Status::waiting;
    std::optional<TempoFinding> finding;
    SlicePlan plan;
    SoundSettings sound;

    void adopt (const TempoFinding& found)
    {
        finding = found;
        plan.adopt (found);
        status = Status::analysed;
    }

    /** True when an export would only repeat the source file. */
    bool isUnedited() const noexcept { return plan.selectsAll() && ! sound.isStretched() && ! sound.hasDynamics(); }
};

/** One file of a batch, ready to be processed. */
struct BatchExportItem
{
    juce::File sourceFile;
    juce::File exportedFile; ///< The rendered selection, or the source file itself.
    juce::String songName;
    BeatGridInfo beatGrid;           ///< See SlicePlan::getExportedGrid().
    std::vector<double> slicePoints; ///< Seconds in the exported file.
    int jobMode = 3;                 ///< A ProcessingMode.
    double speed = 1.0;
};

} // namespace kv5

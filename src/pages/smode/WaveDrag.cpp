#include "pages/smode/WaveDrag.h"

#include "audio/AudioFileIO.h"
#include "audio/MicroFade.h"
#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"
#include "pages/smode/StemWaveformComponent.h"

namespace kv5::smode
{
namespace
{
    constexpr TaggedLog logLine { "[SModePage] " };
    constexpr int exportBits = 24;

    std::optional<WaveDrag::Wave> exportOfSegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex)
    {
        const auto audio = copySegment (model, stemIndex, segmentIndex);

        if (audio == nullptr)
            return {};

        fadeEnds (*audio, { 0, audio->getNumSamples() }, microFadeFrames (sampleRateOf (model)));

        const auto note = model.getSegment (stemIndex, segmentIndex)->midiNote;
        const auto notePart = note >= 0 ? StemWaveformComponent::midiNoteToName (note) : juce::String (segmentIndex);
        return WaveDrag::Wave { cleanFileName (model.getStem (stemIndex)->name) + "_" + notePart + "_seg" + juce::String (segmentIndex), audio };
    }
} // namespace

void WaveDrag::dragSegment (const SModeSegmentModel& model, int stemIndex, int segmentIndex)
{
    if (const auto wave = exportOfSegment (model, stemIndex, segmentIndex))
        writeAndDragOne (*wave, sampleRateOf (model), "Drag-out WAV ready: ");
}

void WaveDrag::dragSelectedSegments (const SModeSegmentModel& model)
{
    std::vector<std::pair<int, int>> picks;

    for (int stem = 0; stem < (int) model.stems.size(); ++stem)
        for (int index = 0; const auto* segment = model.getSegment (stem, index); ++index)
            if (segment->selected)
                picks.emplace_back (stem, index);

    if (picks.empty())
        return logLine (utf8 ("Multi-drag: no selected segments — nothing to drag"));

    logLine ("Multi-drag: rendering " + juce::String (picks.size()) + " segment(s)");
    std::vector<Wave> waves;

    for (const auto& [stem, index] : picks)
        if (const auto wave = exportOfSegment (model, stem, index))
            waves.push_back (*wave);

    if (waves.empty())
        return logLine (utf8 ("Multi-drag: all selected segments empty — abort"));

    writeAndDrag (waves, sampleRateOf (model), [] (const juce::StringArray& written)
                  { logLine (written.isEmpty() ? "Multi-drag: no files written" : "Multi-drag-out: " + juce::String (written.size()) + " file(s)"); });
}

void WaveDrag::writeAndDragOne (const Wave& wave, double sampleRate, const juce::String& lineBeforePath)
{
    writeAndDrag ({ wave }, sampleRate, [lineBeforePath] (const juce::StringArray& written)
                  {
                      for (const auto& path : written)
                          logLine (lineBeforePath + path);
                  });
}

void WaveDrag::writeAndDrag (const std::vector<Wave>& waves, double sampleRate, std::function<void (const juce::StringArray&)> report)
{
    fileWorker.add ([this, waves, sampleRate, report] (const Worker::Job& job)
                    {
                        juce::StringArray written;

                        for (const auto& [name, audio] : waves)
                        {
                            // A song in another program may be playing the file of an earlier drag.
                            const auto file = nextFreeFile (DataPaths::getDraggedFilesDirectory(), name, "wav");

                            if (! job.shouldStop() && writeWav (file, *audio, 0, audio->getNumSamples(), sampleRate, exportBits, audio->getNumChannels()))
                                written.add (file.getFullPathName());
                        }

                        job.post ([this, written, report]
                                  {
                                      if (! written.isEmpty())
                                          startFileDrag (written);

                                      report (written);
                                  });
                    });
}

} // namespace kv5::smode

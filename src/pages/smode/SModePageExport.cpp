#include "pages/smode/SModePage.h"

#include "audio/AudioFileIO.h"
#include "audio/MicroFade.h"
#include "core/SafeFiles.h"
#include "core/Text.h"
#include "pages/smode/SegmentAudio.h"

namespace kv5
{
namespace
{
    constexpr int exportBits = 24;
}

smode::Arrangement SModePage::takeArrangement (const SequencerLaneComponent* onlyLane) const
{
    smode::Arrangement arrangement;

    if (service == nullptr)
        return arrangement;

    arrangement.sampleRate = smode::sampleRateOf (*model());
    arrangement.bpm = smode::tempoOrDefault (bpm);
    arrangement.fadeFrames = microFadeFrames (arrangement.sampleRate);

    for (const auto& lane : sequencerLanes)
        if (onlyLane == nullptr || onlyLane == lane.get())
            arrangement.lanes.emplace_back (*model(), lane->slots, lane->numBars, lane->muted && onlyLane == nullptr);

    return arrangement;
}

void SModePage::wireDragArea (WaveDragArea& area, const SequencerLaneComponent* onlyLane)
{
    // Needs no lock: an area never prepares a render while it runs one.
    const auto prepared = std::make_shared<smode::Arrangement>();

    area.onBeforeRender = [this, prepared, onlyLane] { *prepared = takeArrangement (onlyLane); };
    area.onRenderPattern = [this, prepared, onlyLane] (double& sampleRate, std::function<void (float)> progress)
    {
        const auto arrangement = juce::MessageManager::existsAndIsCurrentThread() ? takeArrangement (onlyLane) : std::exchange (*prepared, {});
        sampleRate = arrangement.sampleRate;
        return arrangement.mixForDrag (progress);
    };
}

/** So that nobody drags out what the lanes were before an edit. */
void SModePage::invalidateRenders()
{
    const auto invalidate = [] (WaveDragArea& area)
    {
        if (area.isReadyToDrag())
            area.invalidate();
    };

    invalidate (arrangementDragArea);

    for (auto& lane : sequencerLanes)
        invalidate (lane->dragArea);
}

void SModePage::dragSequencerAsWav()
{
    if (auto audio = takeArrangement().chainSlots())
        writeAndDragOne ({ "KV5_Sequencer_Export.wav", std::move (audio) }, "Sequencer WAV drag ready: ");
}

//==============================================================================
std::optional<SModePage::WaveExport> SModePage::exportOfSegment (int stemIndex, int segmentIndex) const
{
    const auto& segments = *model();
    const auto audio = smode::copySegment (segments, stemIndex, segmentIndex);

    if (audio == nullptr)
        return {};

    smode::fadeEnds (*audio, { 0, audio->getNumSamples() }, microFadeFrames (smode::sampleRateOf (segments)));

    const auto note = segments.getSegment (stemIndex, segmentIndex)->midiNote;
    const auto notePart = note >= 0 ? StemWaveformComponent::midiNoteToName (note) : juce::String (segmentIndex);
    return WaveExport { cleanFileName (segments.getStem (stemIndex)->name) + "_" + notePart + "_seg" + juce::String (segmentIndex) + ".wav", audio };
}

void SModePage::dragSegment (int stemIndex, int segmentIndex)
{
    if (const auto wave = exportOfSegment (stemIndex, segmentIndex))
        writeAndDragOne (*wave, "Drag-out WAV ready: ");
}

void SModePage::dragSelectedSegments()
{
    std::vector<std::pair<int, int>> picks;

    for (int stem = 0; stem < numStems(); ++stem)
        for (int index = 0; const auto* segment = model()->getSegment (stem, index); ++index)
            if (segment->selected)
                picks.emplace_back (stem, index);

    if (picks.empty())
        return logLine (utf8 ("Multi-drag: no selected segments — nothing to drag"));

    logLine ("Multi-drag: rendering " + juce::String (picks.size()) + " segment(s)");
    std::vector<WaveExport> waves;

    for (const auto& [stem, index] : picks)
        if (const auto wave = exportOfSegment (stem, index))
            waves.push_back (*wave);

    if (waves.empty())
        return logLine (utf8 ("Multi-drag: all selected segments empty — abort"));

    writeAndDrag (waves, [] (const juce::StringArray& written)
                  { logLine (written.isEmpty() ? "Multi-drag: no files written" : "Multi-drag-out: " + juce::String (written.size()) + " file(s)"); });
}

//==============================================================================
void SModePage::writeAndDragOne (const WaveExport& wave, const juce::String& lineBeforePath)
{
    writeAndDrag ({ wave }, [lineBeforePath] (const juce::StringArray& written)
                  {
                      for (const auto& path : written)
                          logLine (lineBeforePath + path);
                  });
}

void SModePage::writeAndDrag (const std::vector<WaveExport>& waves, std::function<void (const juce::StringArray&)> report)
{
    fileWorker.add ([this, waves, report, sampleRate = smode::sampleRateOf (*model())] (const Worker::Job& job)
                    {
                        juce::StringArray written;

                        for (const auto& [fileName, audio] : waves)
                        {
                            const auto file = childNamed (juce::File::getSpecialLocation (juce::File::tempDirectory), fileName);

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

} // namespace kv5

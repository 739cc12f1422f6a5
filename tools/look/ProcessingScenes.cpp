#include "Scene.h"
#include "pages/processing/KorvaneAnimation.h"
#include "pages/processing/ProcessingVisualisation.h"
#include "support/MessageLoop.h"

namespace
{
template <typename Wanted>
Wanted* findInside (juce::Component& parent)
{
    for (auto* child : parent.getChildren())
        if (auto* found = dynamic_cast<Wanted*> (child); found != nullptr || (found = findInside<Wanted> (*child)) != nullptr)
            return found;

    return nullptr;
}

void shootJobs (Stage& stage)
{
    using Landscape = kv5::GifAnimatedBackground::BackgroundType;

    struct Job
    {
        const char* name;
        int mode, numFiles;
        double percent;
        const char* status;
        const char* fileName;
        Landscape landscape;
    };

    const Job jobs[] {
        { "separating", 2, 1, 12.5, "Separating drums...", "Night Drive.wav", Landscape::campo },
        { "separating-batch", 2, 3, 100.0 / 3, "Preparing audio for separation...", "A song whose name is far too long for the badge (extended club mix, remastered).flac", Landscape::lava },
        { "slicing", 3, 1, 0.0, "Initializing...", "Break.wav", Landscape::lava },
        { "slicing-batch", 4, 4, 100.0, "Slicing Night Drive...", "Night Drive.wav", Landscape::campo },
    };

    const juce::TemporaryFile folder;
    auto& root = stage.getRoot();
    auto& page = *findInside<kv5::ProcessingPage> (root);
    root.switchTo (kv5::RootComponent::processingPage);
    pumpMessagesUntil ([&] { return page.isBackdropLoaded() && findInside<kv5::LoadingAnimation> (page)->isSheetLoaded(); });

    for (const auto& job : jobs)
    {
        page.resetForNewJob();
        page.inputFile = folder.getFile().getChildFile (job.fileName);
        page.inputFile.create();
        page.jobMode = job.mode;
        page.currentFile = std::min (2, job.numFiles);
        page.totalFiles = job.numFiles;
        page.statusText = job.status;
        page.setProgress (job.percent);
        findInside<kv5::GifAnimatedBackground> (page)->loadPreset (job.landscape);

        for (int tick = 0; tick < 9; ++tick)
        {
            findInside<kv5::GifAnimatedBackground> (page)->timerCallback();
            findInside<kv5::LoadingAnimation> (page)->timerCallback();
        }

        for (const auto scale : { 1, 2 })
        {
            root.setSize (1100 * scale, 750 * scale);
            stage.shoot (root, "processing-" + juce::String (job.name) + (scale > 1 ? "-large" : ""));
        }
    }

    folder.getFile().deleteRecursively();
}

void shootViewer (Stage& stage)
{
    constexpr int numHits = 8, hitLength = 11025;
    juce::AudioBuffer<float> audio (1, numHits * hitLength);

    for (int i = 0; i < audio.getNumSamples(); ++i)
        audio.setSample (0, i, std::sin ((float) i * 0.1f) * std::exp ((float) (i % hitLength) / -2500.0f));

    kv5::WaveformViewer viewer;
    viewer.setSize (800, 240);
    stage.shoot (viewer, "processing-viewer-empty");

    viewer.setAudioData (audio, 44100.0);
    viewer.setPhaseProgress ("Finding hits", 0.75f);
    viewer.setBPM (120.0f);

    for (int hit = 1; hit < numHits - 1; ++hit)
        viewer.addSlicePosition (hit * hitLength);

    stage.shoot (viewer, "processing-viewer");
}

void shootMascot (Stage& stage)
{
    kv5::KorvaneAnimation mascot;
    mascot.setSize (800, 240);
    mascot.setProcessing (true);
    mascot.setProgress (0.6f);
    mascot.timerCallback();
    stage.shoot (mascot, "processing-mascot");
}

const Scene jobsScene ("processing-jobs", shootJobs);
const Scene viewerScene ("processing-viewer", shootViewer);
const Scene mascotScene ("processing-mascot", shootMascot);
} // namespace

#include "pages/browser/SampleBrowserPage.h"
#include "core/ErrorText.h"
#include "analysis/GridFit.h"
#include "audio/AudioFileIO.h"
#include "patterns/LoopMeasures.h"
#include "patterns/RhythmicPatternDatabase.h"
#include "patterns/UserPatternDatabase.h"
#include "sequencer/learn/PatternPreviewDialog.h"
#include "sequencer/PatternRender.h"
#include "sequencer/StepSequencerComponent.h"

namespace kv5
{

/** A loop as the learn dialog needs it, or the reason why not. */
struct SampleBrowserPage::AnalysedLoop
{
    AnalysedLoop (const juce::File& file, const juce::String& name, float sequencerBpm, const std::function<bool()>& shouldStop)
    {
        try
        {
            if (auto loaded = readWholeFile (file, shouldStop))
                analyse (std::move (*loaded), name, sequencerBpm, shouldStop);
            else
                extraction.errorMessage = "The file could not be read.";
        }
        catch (const std::exception& error)
        {
            extraction = { false, describeError (error) };
        }
    }

    void analyse (LoadedAudio loaded, const juce::String& name, float sequencerBpm, const std::function<bool()>& shouldStop)
    {
        // The dialog shows the tempo that a name states, so the bars have to be counted by that one too.
        const auto named = timing::findBpmInName (name);

        MultiBandPatternExtractor::Config config;
        config.leadInWithSilence = true;
        config.shouldStop = shouldStop;

        const auto extractAt = [&] (float bpm)
        {
            config.knownBPM = bpm;
            extraction = MultiBandPatternExtractor().extract (loaded.buffer, loaded.sampleRate, config);
        };

        const auto extract = [&]
        {
            const auto seconds = loops::durationSeconds (loaded.buffer, loaded.sampleRate);
            extractAt (named ? named->bpm : timing::findBpmOfLength (seconds, sequencerBpm));

            // Four bars of another tempo may last as long as three of the sequencer's.
            if (const auto ownBpm = (float) foldIntoDrumsOctave (240.0 / seconds);
                ! named && extraction.success && ! juce::isPowerOfTwo (extraction.numBars) && timing::fitsBetter (extraction, loaded.sampleRate, ownBpm))
                extractAt (ownBpm);
        };

        extract();

        // The grid divides all of a loop, so what rings on behind its bars would stretch it.
        if (const auto tail = timing::findTail (extraction, named ? named->bpm : sequencerBpm))
        {
            const auto numFrames = (int) std::lround (*tail * loaded.sampleRate);
            const auto isWrittenBeat = std::abs (loaded.buffer.getNumSamples() - numFrames - patternTailFrames) <= 1;

            // A loop may be slower than its name says. Without a name only a beat that "Drag Wave" has written is at the sequencer's tempo.
            if (named ? timing::fitsBetter (extraction, loaded.sampleRate, named->bpm) : isWrittenBeat)
            {
                loaded.buffer.setSize (loaded.buffer.getNumChannels(), numFrames, true);
                extract();
            }
        }

        audioToPlay = std::make_shared<juce::AudioBuffer<float>> (loaded.buffer);
        audio = std::move (loaded);
        genres = UserPatternDatabase::getInstance().getUniqueGenres();
    }

    MultiBandPatternExtractor::ExtractionResult extraction;
    LoadedAudio audio;
    SamplePreviewCache::SharedBuffer audioToPlay; ///< A voice may outlast the dialog.
    juce::StringArray genres;
};

static juce::StringArray withShippedGenres (juce::StringArray genres)
{
    if (const auto& shipped = RhythmicPatternDatabase::getInstance(); shipped.isLoaded())
        for (const auto& genre : shipped.getGenres())
            genres.add (genre);

    genres.removeDuplicates (true);
    return genres;
}

void SampleBrowserPage::learnFrom (const juce::File& file, bool appliesToSequencer)
{
    const auto sequencerBpm = (float) stepSequencer_->getTempo();

    learnWorker_.replace ([this, source = shownVersionOf (file), file, sequencerBpm, appliesToSequencer] (const Worker::Job& job)
                          {
                              const auto loop = std::make_shared<AnalysedLoop> (source, file.getFileNameWithoutExtension(), sequencerBpm, job.stopCheck());
                              job.post ([this, loop, file, appliesToSequencer] { offerToLearn (*loop, file, appliesToSequencer); });
                          });
}

void SampleBrowserPage::offerToLearn (AnalysedLoop& loop, const juce::File& file, bool appliesToSequencer)
{
    using Icon = juce::MessageBoxIconType;
    const auto name = file.getFileNameWithoutExtension();

    if (! isVisible()) // the user has gone to another page meanwhile
        return;

    if (! loop.extraction.success)
        return showMessage (Icon::WarningIcon, "Learn Pattern Failed", name + ": " + loop.extraction.errorMessage);

    if (loop.extraction.totalHits == 0)
        return showMessage (Icon::InfoIcon, "No Patterns Found", "No drum hits were found in " + name + ".");

    const auto whileAlive = [alive = alive_.token()] (auto function)
    {
        return [alive, function] (auto... arguments) mutable
        {
            if (alive)
                function (arguments...);
        };
    };

    const auto onComplete = [this, appliesToSequencer] (const LearnedBeat& beat)
    {
        if (! beat.accepted)
            return;

        fileWorker_.add ([this, beat] (const Worker::Job& job)
                         {
                             if (auto& store = UserPatternDatabase::getInstance(); ! beat.storeIn (store))
                                 job.post ([this, path = store.getDatabaseFile().getFullPathName()]
                                           { showMessage (Icon::WarningIcon, "Learn Pattern Failed", "The patterns could not be saved to " + path); });
                         });

        if (appliesToSequencer)
            beat.applyTo (*stepSequencer_);
    };

    constexpr float gain = 0.5f; // the hits sound on top of a loop that has the same ones

    // A category keeps the sample that it was given: a new one at every hit would be no beat.
    const auto onHit = [this, file, samples = std::map<DrumCategory, juce::File>()] (DrumCategory category, int) mutable
    {
        auto& sample = samples[category];

        if (sample == juce::File())
            sample = findStandIn (category, file);

        if (sample != juce::File() && category != DrumCategory::Discard)
            playRowSample (sample, gain, 0.5f);
    };

    const auto onPlay = [this, audio = loop.audioToPlay, rate = loop.audio.sampleRate] (float start, float end)
    {
        OneShot::Sound sound { audio, rate, gain };
        sound.frames = { (int) (start * rate), (int) (end * rate) };
        sound_.stopLearnedLoop();

        if (canBeHeard())
            sound_.playLearnedLoop (std::move (sound));
    };

    stopPreview();
    sound_.sequencerEngine_.stop(); // nobody could stop the beat behind the dialog, which plays the loop

    auto dialog = std::make_unique<PatternPreviewDialog> (loop.extraction, name, std::move (loop.audio.buffer), loop.audio.sampleRate);
    dialog->setAvailableGenres (withShippedGenres (loop.genres));
    dialog->setCallbacks (whileAlive (onComplete), whileAlive (onHit), whileAlive (onPlay), whileAlive ([this] { sound_.stopLearnedLoop(); }));
    showLearnDialog (std::move (dialog));
}

juce::File SampleBrowserPage::findStandIn (DrumCategory category, const juce::File& loop) const
{
    const auto ofRow = stepSequencer_->getFileForCategory (category);
    return ofRow != juce::File() && ofRow != loop && ! markings_.mayBeLoop (ofRow) ? ofRow : pickSampleOf (category, loop);
}

void SampleBrowserPage::showLearnDialog (std::unique_ptr<PatternPreviewDialog> dialog)
{
    PatternPreviewDialog::showInWindow (this, std::move (dialog));
}

} // namespace kv5

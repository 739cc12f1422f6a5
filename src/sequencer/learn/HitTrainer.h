#pragma once

#include "core/Worker.h"
#include "classification/DrumCategory.h"
#include "classification/ml/LabeledHit.h"

namespace kv5
{

/** Teaches both classifiers what a hit is, without keeping the message thread waiting.

    The labelled hits know it at once, and their file has it at the latest when the trainer is gone. The learning
    classifier may train for seconds, so it does that on its own thread, which outlives the trainer.
*/
class HitTrainer
{
public:
    struct Lesson
    {
        ml::HitTags tags;
        ml::SpectralFingerprint fingerprint;
        float timeSeconds;
        juce::AudioBuffer<float> sound; ///< Without it only the labelled hits learn.
        juce::String nameSuffix;        ///< Tells the sound from the others of its source.
    };

    HitTrainer (const juce::String& nameOfSource, double rateOfSource);

    /** Called on the message thread, even after the trainer has gone, when the labelled hits could not be written;
        not again before a save has succeeded. Shows a warning unless it is replaced.
    */
    std::function<void (const juce::File&)> onSaveFailed;

    /** Percussion for the categories that have no tag of their own. */
    static ml::HitTags tagOf (DrumCategory category) noexcept;

    void teach (std::vector<Lesson> lessons);
    bool isBusy() const { return worker.isBusy(); }

private:
    const juce::String sourceName;
    const double sampleRate;
    bool wasSaved = true; ///< The worker's own.
    Worker worker { "HitTrainer" };
};

} // namespace kv5

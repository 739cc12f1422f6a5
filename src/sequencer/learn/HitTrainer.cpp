#include "sequencer/learn/HitTrainer.h"

#include "ui/SaveWarning.h"
#include "analysis/TempoCache.h"
#include "classification/ClassificationService.h"
#include "classification/ml/DrumMLClassifier.h"

namespace kv5
{

HitTrainer::HitTrainer (const juce::String& nameOfSource, double rateOfSource)
    : onSaveFailed (warnOfFailedSave), sourceName (nameOfSource), sampleRate (rateOfSource)
{
}

ml::HitTags HitTrainer::tagOf (DrumCategory category) noexcept
{
    switch (category)
    {
        case DrumCategory::Kick:    return ml::HitTag::K;
        case DrumCategory::Snare:   return ml::HitTag::S;
        case DrumCategory::HiHat:   return ml::HitTag::H;
        case DrumCategory::Tom:     return ml::HitTag::T;
        case DrumCategory::Cymbal:  return ml::HitTag::C;
        case DrumCategory::Ride:    return ml::HitTag::R;
        case DrumCategory::Clap:    return ml::HitTag::CL;
        case DrumCategory::Discard: return ml::HitTag::DISCARD;
        default:                    return ml::HitTag::P;
    }
}

void HitTrainer::teach (std::vector<Lesson> lessons)
{
    if (lessons.empty())
        return;

    std::vector<ml::DrumMLClassifier::TaggedSound> sounds;

    for (auto& lesson : lessons)
    {
        ClassificationService::getInstance().labelFingerprint (lesson.fingerprint, lesson.tags, sourceName, lesson.timeSeconds);

        // Loops of many songs have the same name, and a correction replaces an earlier one under its own.
        if (const auto key = TempoCache::computeKey (lesson.sound, sampleRate).substring (0, 8); key.isNotEmpty())
            sounds.push_back ({ std::move (lesson.sound), lesson.tags, sourceName + lesson.nameSuffix + "_" + key });
    }

    auto record = [batch = std::move (sounds), rate = sampleRate] (const Worker::Job&)
    { ml::DrumMLClassifier::getInstance().recordCorrectionsWithTags (batch, rate); };

    worker.add ([this, work = std::move (record), warn = onSaveFailed] (const Worker::Job&)
                {
                    const auto isSaved = ClassificationService::getInstance().saveDatabase();

                    if (std::exchange (wasSaved, isSaved) && ! isSaved)
                        juce::MessageManager::callAsync ([warn] { warn (ml::LabeledHitDatabase::getInstance().getDatabaseFile()); });

                    ml::DrumMLClassifier::getInstance().runInBackground (work);
                });
}

} // namespace kv5

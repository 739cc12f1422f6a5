#include "pages/browser/markings/LearnedCategory.h"
#include "classification/ml/GradientBoostingModel.h"

namespace kv5
{

/** Ten small trees leave the probabilities close together, the closer the more classes there are. The winner's share of
    their fourth powers is about as high as the chance that it is right.
*/
static float sharpenedConfidence (const ml::GradientBoostingModel::PredictionResult& prediction) noexcept
{
    constexpr auto power = 4.0f;
    auto sum = 0.0f;

    for (const auto probability : prediction.probabilities)
        sum += std::pow (probability, power);

    return std::pow (prediction.confidence, power) / sum;
}

bool isMatterForModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model) noexcept
{
    const auto knows = [&model] (DrumCategory category) { return model.knowsClass ((int) category); };
    const auto byRules = categoryOfSubType (analysis.subType);
    const auto isSingleHit = byRules != DrumCategory::Other;

    return model.isTrained && isSingleHit
        && (knows (byRules) || (knows (DrumCategory::Kick) && knows (DrumCategory::Snare) && knows (DrumCategory::HiHat)));
}

LearnedCategory askModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model, float confidenceThreshold) noexcept
{
    if (! analysis.features || ! isMatterForModel (analysis, model))
        return {};

    const auto prediction = model.predict (*analysis.features);
    const auto confidence = sharpenedConfidence (prediction);
    return { (DrumCategory) prediction.predictedClass, confidence, confidence >= confidenceThreshold };
}

} // namespace kv5

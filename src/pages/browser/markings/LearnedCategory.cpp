#include "pages/browser/markings/LearnedCategory.h"
#include "classification/ml/GradientBoostingModel.h"

namespace kv5
{

/** Ten small trees leave the probabilities close together, the closer the more classes there are. The winner's share of
    their eighth powers fills the range that thresholds are chosen from.
*/
static float sharpenedConfidence (const ml::GradientBoostingModel::PredictionResult& prediction) noexcept
{
    constexpr auto power = 8.0f;
    auto sum = 0.0f;

    for (const auto probability : prediction.probabilities)
        sum += std::pow (probability, power);

    return std::pow (prediction.confidence, power) / sum;
}

bool isMatterForModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model) noexcept
{
    return model.isTrained && categoryOfSubType (analysis.subType) != DrumCategory::Other;
}

LearnedCategory askModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model, float confidenceThreshold) noexcept
{
    if (! analysis.features || ! isMatterForModel (analysis, model))
        return {};

    const auto prediction = model.predict (*analysis.features);
    const auto category = (DrumCategory) prediction.predictedClass;
    const auto confidence = sharpenedConfidence (prediction);

    // Users correct what is wrong and leave alone what is right: where the rules are right, the model has heard nothing.
    const auto isSupported = category == categoryOfSubType (analysis.subType)
                             || model.hasExampleLike (*analysis.features, prediction.predictedClass);

    return { category, confidence, isSupported && confidence >= confidenceThreshold };
}

} // namespace kv5

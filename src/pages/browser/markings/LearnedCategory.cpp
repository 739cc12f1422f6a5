#include "pages/browser/markings/LearnedCategory.h"
#include "classification/ml/GradientBoostingModel.h"

namespace kv5
{

/** Ten small trees leave the probabilities close together, the closer the more classes there are. The winner's share of
    their fourth powers is about as high as the chance that it is right; where an example says the same, of their eighth.
*/
static float sharpenedConfidence (const ml::GradientBoostingModel::PredictionResult& prediction, bool hasExample) noexcept
{
    const auto power = hasExample ? 8.0f : 4.0f;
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

    // Users correct what is wrong and leave alone what is right: where the rules are right, the model has heard nothing.
    const auto agreesWithRules = category == categoryOfSubType (analysis.subType);
    const auto hasExample = ! agreesWithRules && model.hasExampleLike (*analysis.features, prediction.predictedClass);
    const auto confidence = sharpenedConfidence (prediction, hasExample);

    return { category, confidence, confidence >= confidenceThreshold && (agreesWithRules || hasExample) };
}

} // namespace kv5

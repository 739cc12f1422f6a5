#pragma once

#include "pages/browser/markings/SampleAnalysis.h"

namespace kv5
{

namespace ml
{
    class GradientBoostingModel;
}

/** What the browser makes of the learning model's answer for a sample. */
struct LearnedCategory
{
    DrumCategory category = DrumCategory::Unknown; ///< Unknown for no result.
    float confidence = 0.0f;
    bool confident = false;
};

/** Whether there is a trained model and the sample is a single hit: the model answers with a kind of drum whatever it hears. */
bool isMatterForModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model) noexcept;

/** No result for a sample that is no matter for the model, or whose features aren't measured. The answer is confident only
    where the rules or an example say the same.
*/
LearnedCategory askModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model, float confidenceThreshold) noexcept;

} // namespace kv5

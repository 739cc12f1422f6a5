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

/** Whether the model may overrule the rules for this sample. It answers with a class that it was taught whatever it
    hears, so it is asked only about single hits, and only about kinds that it knows until it knows a whole kit.
*/
bool isMatterForModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model) noexcept;

/** No result for a sample that is no matter for the model, or whose features aren't measured. */
LearnedCategory askModel (const SampleAnalysis& analysis, const ml::GradientBoostingModel& model, float confidenceThreshold) noexcept;

} // namespace kv5

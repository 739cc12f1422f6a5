#pragma once

#include "variations/EngineColorManager.h"

namespace kv5
{

/** Which engine makes the variations of each listed sample: the one that the user has chosen for it, else the default. */
class EngineChoices
{
public:
    using EngineType = EngineColorManager::EngineType;

    void choose (int sampleIndex, EngineType engine) { engines_.sampleEngines_[sampleIndex] = chosen_[sampleIndex] = engine; }
    bool isChosen (int sampleIndex) const { return chosen_.count (sampleIndex) > 0; }

    /** Also for the samples that had the last default. */
    void setDefault (EngineType engine)
    {
        engines_.setDefaultEngine (engine);
        engines_.sampleEngines_ = chosen_;
    }

    /** For another listing. The default stays. */
    void forgetSamples()
    {
        chosen_.clear();
        engines_.sampleEngines_.clear();
    }

    EngineType getEngine (int sampleIndex) { return engines_.getAssignedEngine (sampleIndex); }
    juce::Colour getColour (int sampleIndex) { return engines_.getColour (getEngine (sampleIndex)); }

private:
    EngineColorManager engines_;
    std::map<int, EngineType> chosen_; ///< Those given by hand.
};

} // namespace kv5

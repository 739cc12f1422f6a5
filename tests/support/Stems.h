#pragma once

#include "model/SModeSegmentModel.h"

/** Appends a stereo stem at 44100 Hz whose right channel is half its left one. */
inline kv5::StemData& addStem (kv5::SModeSegmentModel& model, const juce::String& name, int numFrames, const std::function<float (int frame)>& sampleAt)
{
    auto audio = std::make_shared<juce::AudioBuffer<float>> (2, numFrames);

    for (int frame = 0; frame < numFrames; ++frame)
        audio->setSample (0, frame, sampleAt (frame));

    audio->copyFrom (1, 0, audio->getReadPointer (0), numFrames, 0.5f);

    auto& stem = model.stems.emplace_back();
    stem.name = name;
    stem.audio = audio;
    return stem;
}

inline float sineAt (int frame, double hertz)
{
    return (float) std::sin (juce::MathConstants<double>::twoPi * hertz * frame / 44100.0);
}

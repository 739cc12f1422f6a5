#pragma once

#include "core/Subscriptions.h"

namespace kv5
{

/** Covers the S-Mode page while the sampler waits for the note that a segment is to get. A click cancels. */
class SModeMidiLearnOverlay : public juce::Component
{
public:
    explicit SModeMidiLearnOverlay (EventBus&);

    std::function<void (int stemIndex, int segmentIndex, int note)> onNoteAssigned;

    void show (int stem, int segment, const juce::String& nameOfStem);
    void dismiss();

    void mouseDown (const juce::MouseEvent&) override { dismiss(); }
    void paint (juce::Graphics&) override;

private:
    void noteLearned (const juce::var& notice);

    Subscriptions subscription;
    int stemIndex = -1, segmentIndex = -1;
    juce::String stemName;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SModeMidiLearnOverlay)
};

} // namespace kv5

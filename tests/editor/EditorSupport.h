#pragma once

#include "editor/MainComponent.h"
#include "editor/Trace.h"
#include "support/MessageLoop.h"
#include "support/Widgets.h"

namespace kv4juce
{

/** Frame n of channel c is (c + 1) * n / 4096: a sample says where it came from. */
inline juce::AudioBuffer<float> makeRamp (int numFrames, int numChannels = 1)
{
    juce::AudioBuffer<float> ramp (numChannels, numFrames);

    for (int channel = 0; channel < numChannels; ++channel)
        for (int frame = 0; frame < numFrames; ++frame)
            ramp.setSample (channel, frame, (float) ((channel + 1) * frame) / 4096.0f);

    return ramp;
}

/** The next frames of the source, in a stereo block that held something else before. */
inline juce::AudioBuffer<float> pullBlock (juce::AudioSource& source, int numFrames)
{
    auto block = makeRamp (numFrames, 2);
    source.getNextAudioBlock (juce::AudioSourceChannelInfo (block));
    return block;
}

/** Over the channels that both have; 1 for audio of different lengths. */
inline float largestDifference (const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b)
{
    if (a.getNumSamples() != b.getNumSamples())
        return 1.0f;

    float largest = 0.0f;

    for (int channel = 0; channel < std::min (a.getNumChannels(), b.getNumChannels()); ++channel)
        for (int frame = 0; frame < a.getNumSamples(); ++frame)
            largest = std::max (largest, std::abs (a.getSample (channel, frame) - b.getSample (channel, frame)));

    return largest;
}

/** Opens a menu of the strip and chooses the item that begins with the text; false when there is none. */
inline bool chooseFromMenu (EffectsSection& strip, const std::function<void()>& open, const juce::String& text)
{
    std::function<void()> choose;

    strip.showMenu = [&] (juce::PopupMenu menu, juce::Component*, std::function<void (int)> useChoice)
    {
        for (juce::PopupMenu::MenuItemIterator items (menu, true); items.next() && choose == nullptr;)
            if (items.getItem().text.startsWith (text))
                choose = [useChoice, id = items.getItem().itemID] { useChoice (id); };
    };

    open();
    juce::NullCheckedInvocation::invoke (choose);
    return choose != nullptr;
}

/** An editor that has never run: no sessions before and after. Its traces are kept out of the tests' output. */
class CleanEditorHome
{
public:
    CleanEditorHome() { wipe(); }

    ~CleanEditorHome()
    {
        wipe();
        exchangeTraceSink (previousSink);
    }

private:
    static void wipe()
    {
        WaveEditorState::getDefaultSessionFile().getParentDirectory().deleteRecursively();
        MainComponent::getEditSessionFile ("/").getParentDirectory().deleteRecursively();
    }

    const TraceSink previousSink = exchangeTraceSink ([] (const std::string&) {});
};

} // namespace kv4juce

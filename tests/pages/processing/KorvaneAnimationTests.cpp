#include "pages/processing/KorvaneAnimation.h"
#include "support/TemporaryFolder.h"

using namespace kv5;

namespace
{
struct KorvaneAnimationTests : juce::UnitTest
{
    KorvaneAnimationTests() : UnitTest ("KorvaneAnimation", "pages") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto cornerOf = [] (juce::Component& component) { return component.createComponentSnapshot (component.getLocalBounds()).getPixelAt (2, 2); };
        KorvaneAnimation mascot (folder.getChildFile ("missing").getFullPathName());

        beginTest ("sways at rest and walks with the progress");
        mascot.setSize (100, 200);
        expectEquals (mascot.getMascotX(), 60.0f);
        mascot.setSize (800, 200);

        for (int tick = 0; tick < 50; ++tick)
        {
            mascot.timerCallback();
            expectWithinAbsoluteError (mascot.getMascotX(), 74.0f, 10.0f);
        }

        mascot.setProcessing (true);

        for (const auto& [progress, x] : { std::pair (0.0f, 54.0f), { 1.0f, 607.6f }, { 3.0f, 607.6f } })
        {
            mascot.setProgress (progress);
            mascot.timerCallback();
            expectWithinAbsoluteError (mascot.getMascotX(), x, 0.01f);
        }

        beginTest ("stands before a picture of its folder, or before black");
        expect (cornerOf (mascot) == juce::Colours::black);

        juce::Image picture (juce::Image::RGB, 8, 8, false);
        picture.clear (picture.getBounds(), juce::Colours::blue);
        juce::PNGImageFormat().writeImageToStream (picture, *folder.getChildFile ("sky.PNG").createOutputStream());
        folder.getChildFile ("notes.txt").create();

        KorvaneAnimation pictured (folder.get().getFullPathName());
        pictured.setSize (200, 200);
        expect (cornerOf (pictured) == juce::Colours::blue);
    }
};

KorvaneAnimationTests korvaneAnimationTests;
} // namespace

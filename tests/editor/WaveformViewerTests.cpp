#include "editor/WaveformViewer.h"
#include "support/RecordedTrace.h"
#include "support/Widgets.h"

namespace
{
using kv4juce::PeakEnvelope;
using Zone = kv4juce::WaveformViewer::Zone;

juce::AudioBuffer<float> constant (float level, int numSamples)
{
    juce::AudioBuffer<float> buffer (1, numSamples);
    juce::FloatVectorOperations::fill (buffer.getWritePointer (0), level, numSamples);
    return buffer;
}

struct Viewer : kv4juce::WaveformViewer
{
    Viewer()
    {
        setSize (400, 200);
        setAudioData (constant (1.0f, 2000), 1000.0);
        onPlayRequested = [this] { ++numPlayRequests; };
    }

    void drag (juce::Point<int> from, std::initializer_list<int> xs)
    {
        mouseDown (mouseEventAt (*this, from));

        for (const auto x : xs)
            mouseDrag (mouseEventAt (*this, from = from.withX (x)));

        mouseUp (mouseEventAt (*this, from));
    }

    int numPlayRequests = 0;
};

struct WaveformViewerTests : juce::UnitTest
{
    WaveformViewerTests() : UnitTest ("WaveformViewer", "editor") {}

    void runTest() override
    {
        const RecordedTrace silenced;
        testEnvelope();
        testZones();
        testDrags();
        testProcessedAudio();
    }

    void expectPoints (const Viewer& viewer, std::initializer_list<std::pair<size_t, float>> points)
    {
        for (const auto& [index, peak] : points)
            expectWithinAbsoluteError (viewer.displayPoints.at (index), peak, 1.0e-5f);
    }

    void testEnvelope()
    {
        beginTest ("the quick peaks are those of the faded samples");
        auto random = getRandom();
        std::vector<float> samples (50000);
        std::generate (samples.begin(), samples.end(), [&] { return std::pow (random.nextFloat() * 2.0f - 1.0f, 5.0f); });
        float* const channels[] { samples.data(), samples.data() };
        const PeakEnvelope envelope (juce::AudioBuffer<float> (channels, 2, (int) samples.size()));

        for (const auto& edit : { kv4juce::EditedRange::whole (50000), { { 77, 41234 }, 30000, 9000 }, { { 49999, 50000 }, 0, 0 } })
        {
            const auto length = edit.length, blockLength = std::max (1, length / 40);
            std::vector<float> expected ((size_t) ((length + blockLength - 1) / blockLength));

            for (int i = 0; i < length; ++i)
            {
                auto& peak = expected[(size_t) (i / blockLength)];
                peak = std::max (peak, std::abs (samples[(size_t) (edit.start + i)]) * edit.gainAt (i));
            }

            expect (envelope.getPeaks (edit, 40) == expected);
        }

        beginTest ("a short sample ends in zeros, an empty one shows nothing");
        Viewer viewer;
        viewer.setAudioData (constant (-0.5f, 999), 1000.0);
        expectPoints (viewer, { { 998, 0.5f }, { 999, 0.0f } });
        viewer.setAudioData ({}, 1000.0);
        viewer.setFadeIn (0.5f);
        expect (viewer.displayPoints.empty());
    }

    void testZones()
    {
        beginTest ("an unset handle is found in its corner, a set one where it stands");
        Viewer plain, edited;
        edited.setFadeIn (0.25f);
        edited.setTrimEnd (0.75f);

        const struct { juce::Point<int> point; Zone whenPlain, whenEdited; } cases[] {
            { { 9, 50 }, Zone::None, Zone::None },           { { 20, 20 }, Zone::FadeIn, Zone::FadeIn },
            { { 121, 20 }, Zone::FadeIn, Zone::None },       { { 120, 150 }, Zone::PlayArea, Zone::FadeIn },
            { { 15, 150 }, Zone::TrimStart, Zone::TrimStart }, { { 200, 150 }, Zone::PlayArea, Zone::PlayArea },
            { { 295, 20 }, Zone::FadeOut, Zone::TrimEnd },   { { 386, 150 }, Zone::TrimEnd, Zone::PlayArea }
        };

        for (const auto& [point, whenPlain, whenEdited] : cases)
            expect (plain.detectZone (point, plain.getLocalBounds()) == whenPlain && edited.detectZone (point, edited.getLocalBounds()) == whenEdited,
                    point.toString());

        expect (Viewer::pixelToPosition (5, { 5, 0, 0, 0 }) == 0.0f && Viewer::pixelToPosition (6, { 5, 0, 0, 0 }) == 1.0f);
    }

    void testDrags()
    {
        beginTest ("a dragged fade shapes the envelope, and its last value is reported however fast it came");
        Viewer viewer;
        float dragged = 0.0f, synced = 0.0f;
        viewer.onFadeInDragged = [&] (float position) { dragged = position; };
        viewer.onFadeChanged = [&] { synced = viewer.fadeIn; };
        viewer.drag ({ 20, 20 }, { 60, 80, 105 });
        expect (dragged == 0.25f && synced == 0.25f && viewer.displayPoints.size() == 1000);
        expectPoints (viewer, { { 0, 0.002f }, { 100, 0.402f }, { 249, 0.998f }, { 250, 1.0f } });

        beginTest ("trims can't cross");
        std::pair<float, float> trims;
        viewer.onTrimDragged = [&] (float start, float end) { trims = { start, end }; };
        viewer.drag ({ 15, 150 }, { 200 });
        viewer.drag ({ 386, 150 }, { -50 });
        expect (trims == std::pair (0.5f, 0.51f));
        viewer.drag ({ 200, 150 }, { 13 }); // nearly back
        expectEquals (trims.first, 0.0f);
        expectEquals (viewer.numPlayRequests, 0);

        beginTest ("whatever moves no handle plays");
        viewer.drag ({ 380, 20 }, { 376 });
        viewer.drag ({ 295, 150 }, { 390 });
        expect (viewer.keyPressed ({ juce::KeyPress::spaceKey, {}, ' ' }) && ! viewer.keyPressed ({ 'a', {}, 'a' }));
        expect (viewer.numPlayRequests == 3 && viewer.fadeOut == 1.0f && viewer.playPosition == 1.0f);
    }

    void testProcessedAudio()
    {
        beginTest ("edits apply to the processed sound with its tail, which is fetched once for each revision");
        Viewer viewer;
        auto processed = constant (0.5f, 4000);
        processed.applyGain (2000, 2000, 0.5f);
        juce::uint64 revision = 0, numFetches = 0;
        viewer.processedAudioProvider = [&] { return ++numFetches, processed; };
        viewer.processedAudioRevision = [&] { return revision; };
        viewer.setTrimStart (0.25f);
        viewer.setTrimEnd (0.75f);
        viewer.setFadeOut (0.5f);
        expectPoints (viewer, { { 499, 0.5f }, { 500, 0.25f }, { 750, 0.125f } });
        expect (numFetches == 1);

        beginTest ("the owner's render is shown with the gain");
        viewer.setGain (-20.0f);
        viewer.updateProcessedAudio (processed);
        expectPoints (viewer, { { 499, 0.05f }, { 750, 0.0125f } });

        beginTest ("no processed sound gives a flat line");
        processed = {};
        ++revision;
        viewer.setFadeIn (0.1f);
        expect (viewer.displayPoints == std::vector<float> (1000));
    }
};

WaveformViewerTests waveformViewerTests;
} // namespace

#include "core/EmbeddedResources.h"
#include "support/TemporaryFolder.h"
#include "ui/Artwork.h"
#include "ui/DriftingBackdrop.h"

using namespace kv5;

namespace
{
void writePicture (const juce::File& file, int width)
{
    file.create();
    juce::FileOutputStream stream (file);
    juce::PNGImageFormat().writeImageToStream (juce::Image (juce::Image::RGB, width, 4, true), stream);
}

struct ArtworkTests : juce::UnitTest
{
    ArtworkTests() : UnitTest ("Artwork", "ui") {}

    void runTest() override
    {
        beginTest ("finds embedded pictures by name");
        expect (loadEmbeddedImage ("REF_png").isValid());
        expect (embeddedResource ("missing_png").empty());
        expect (! loadEmbeddedImage ("missing_png").isValid());

        beginTest ("the nearest backdrop on disk that decodes comes before the embedded one");
        {
            const TemporaryFolder temporary;
            const auto start = temporary.getChildFile ("a/b");
            expectEquals (findBackdropImage (start).getWidth(), 1024);

            writePicture (temporary.getChildFile ("backdrop.png"), 5);
            writePicture (temporary.getChildFile ("Korvane5/backdrop.png"), 6);
            start.getChildFile ("backdrop.png").create();
            expectEquals (findBackdropImage (start).getWidth(), 6);

            writePicture (temporary.getChildFile ("a/backdrop.png"), 7);
            expectEquals (findBackdropImage (start).getWidth(), 7);
        }

        beginTest ("the backdrop drifts left and down and stays within one tile");
        for (int size : { 1, 20 })
        {
            DriftingBackdrop backdrop (juce::Image (juce::Image::RGB, size, size, true));
            const auto tileSize = (float) std::max (1, size / 2);

            backdrop.advance();
            expect (backdrop.getDrift() == juce::Point<float> (-0.5f, 0.3f));

            for (int tick = 0; tick < 100; ++tick)
            {
                backdrop.advance();
                expect (std::abs (backdrop.getDrift().x) < tileSize && std::abs (backdrop.getDrift().y) < tileSize);
            }
        }
    }
};

ArtworkTests artworkTests;
} // namespace

#include "core/DataPaths.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/VariationServices.h"

using namespace kv5;

struct VariationGridTests : juce::UnitTest
{
    VariationGridTests() : UnitTest ("VariationGrid", "variations") {}

    void runTest() override
    {
        const TemporaryFolder folder;
        const auto write = [&] (const char* name, int length)
        {
            writeWav (folder.getChildFile (name), signals::kick(), 0, length, 22050.0, 32, 1);
            return folder.getChildFile (name);
        };

        const auto small = write ("small.wav", 100), large = write ("large.wav", 1000), tiny = write ("tiny.wav", 10);
        const auto missing = folder.getChildFile ("missing.wav");

        VariationExpansionGrid grid;
        grid.setSize (550, 187);

        beginTest ("placeholders stand five in a row under the progress line");
        grid.showLoading (7);
        expectEquals (grid.preferredHeight (0), 187);
        expect (grid.getChildComponent (6)->getBounds() == juce::Rectangle (112, 104, 106, 80));
        expect (hasVisibleLabel (grid, utf8 ("Generating 0/7…")));
        grid.setProgress (8, 7);
        expect (hasVisibleLabel (grid, {}));
        grid.clear();
        expect (grid.getNumChildComponents() == 0 && grid.preferredHeight (0) == 0);

        beginTest ("the first file beyond the budget ends the caching");
        const auto cache = VariationExpansionGrid::decodeWithinBudget ({ missing, small, large, tiny }, 4000, {});
        expect (cache.size() == 1 && cache.at (small.getFullPathName())->sampleRate == 22050.0);

        beginTest ("every file gets a tile, and the readable ones are cached");
        grid.setFiles ({ large, missing, large }, EngineColorManager::EngineType::Impact, folder.getChildFile ("snare.aif"));
        const auto tiles = findWidgets<VariationExpansionGrid::Item> (grid);
        expectEquals ((int) tiles.size(), 3);
        expect (pumpMessagesUntil ([&] { return grid.cache_.size() == 1 && tiles[0]->hasWaveform(); }));

        beginTest ("each drag hands out a lasting copy that is named after the sample");
        for (const auto press : { 1, 1, 2 })
        {
            const juce::Time pressed ((juce::int64) press);
            tiles[0]->mouseDrag ({ juce::Desktop::getInstance().getMainMouseSource(), { 50.0f, 0.0f }, juce::ModifierKeys::leftButtonModifier,
                                   0.0f, 0.0f, 0.0f, 0.0f, 0.0f, tiles[0], tiles[0], pressed, {}, pressed, 1, true });
        }

        const auto lasting = DataPaths::getDraggedFilesDirectory();
        expect (lasting.getChildFile ("snare_large.wav").hasIdenticalContentTo (large));
        expect (lasting.getChildFile ("snare_large_2.wav").existsAsFile() && ! lasting.getChildFile ("snare_large_3.wav").exists());

        beginTest ("a click plays, the arrow replaces, and the owner may clear the grid meanwhile");
        juce::StringArray requests;
        grid.onPlayRequested_ = [&] (const juce::File& file) { requests.add ("play " + file.getFileName()); };
        grid.onReplaceOriginalRequested_ = [&] (const juce::File& file)
        {
            grid.clear();
            requests.add ("replace " + file.getFileName());
        };

        clickToPlay (*tiles[0]);
        clickToReplace (*tiles[1]);
        expectEquals (requests.joinIntoString (", "), juce::String ("play large.wav, replace missing.wav"));
    }
};

static VariationGridTests variationGridTests;

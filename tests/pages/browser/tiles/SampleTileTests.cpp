#include "classification/CustomCategoryManager.h"
#include "support/BrowserFixture.h"

namespace kv5
{

struct SampleTileTests : juce::UnitTest
{
    SampleTileTests() : UnitTest ("SampleTile", "pages") {}

    using Tile = SampleBrowserPage::Tile;

    static void drag (Tile& tile, int fromX, int toX)
    {
        const auto press = mouseEventAt (tile, { fromX, 40 }), end = press.withNewPosition (juce::Point (toX, 40));
        tile.mouseDown (press);
        tile.mouseDrag (end);
        tile.mouseUp (end);
    }

    static void rightClick (juce::Component& component)
    {
        component.mouseUp (mouseEventAt (component, { 5, 5 }, juce::ModifierKeys::rightButtonModifier));
    }

    static bool waitForWaveform (const Tile& tile)
    {
        return pumpMessagesUntil ([&tile] { return tile.thumbnail_.getTotalLength() > 0.0; });
    }

    static juce::String letterOf (const Tile& tile)
    {
        return tile.getLetter().value_or (Tile::Letter {}).text;
    }

    static CustomCategory customCategory (int number, bool enabled = true)
    {
        CustomCategory category;
        category.name = "Mine " + juce::String (number);
        category.letter = "M" + juce::String (number % 10);
        category.color = juce::Colour (0xff102030 + (juce::uint32) number * 0x0400);
        category.enabled = enabled;
        category.id = juce::Uuid();
        return category;
    }

    void runTest() override
    {
        auto& categories = CustomCategoryManager::getInstance();
        const auto earlier = categories.getSnapshot();
        categories.replaceAll ({ customCategory (1), customCategory (2, false), customCategory (3) });

        testGestures();
        testLooks();
        testVariationButtons();
        testMenu();
        testClassifying();
        categories.replaceAll (earlier);
    }

    void testGestures()
    {
        BrowserFixture f;
        f.show (f.addSamples (2));
        auto& tile = *f.page->grid_.getTiles()[0];
        juce::String calls;
        tile.setSize (212, 100);
        tile.onClick_ = [&calls] (int, bool shift) { calls << (shift ? "range " : "click "); };
        tile.onPlay_ = [&calls] { calls << "play "; };

        beginTest ("the handles set a pending trim, never cross and never play");
        drag (tile, 206, 106);
        expect (tile.trimEnd_ == 0.5f && tile.trimButton_.isVisible());
        drag (tile, 106, 0);
        expectEquals (tile.trimEnd_, 0.02f);
        drag (tile, 10, 150); // both are near, and the start wins
        expect (tile.trimStart_ == 0.0f && tile.trimEnd_ == 0.02f);
        drag (tile, 16, 203); // nearly
        expect (tile.trimEnd_ == 1.0f && ! tile.trimButton_.isVisible());
        tile.setSize (12, 100);
        drag (tile, 6, 60);
        expect (tile.trimStart_ == 0.0f && calls.isEmpty());

        beginTest ("a click plays, also an unsteady one; a shift click only selects");
        tile.setSize (212, 100);
        drag (tile, 100, 101);
        drag (tile, 10, 14); // beside a handle
        tile.mouseUp (mouseEventAt (tile, { 100, 40 }, juce::ModifierKeys::shiftModifier));
        expectEquals (calls, juce::String ("click play click play range "));
        expect (! tile.hasPendingTrim());

        beginTest ("a callback may delete its tile");
        tile.onClick_ = [&f] (int, bool) { f.page->rebuildGrid(); };
        drag (tile, 100, 100);
        expect (! calls.endsWith ("play "));
    }

    void testLooks()
    {
        BrowserFixture f;
        juce::AudioBuffer<float> full (1, 3 * 44100);

        for (int i = 0; i < full.getNumSamples(); ++i)
            full.setSample (0, i, i % 2 == 0 ? 0.5f : -0.5f);

        const auto longer = f.addSample ("long.wav", full);
        full.setSize (1, 2 * 44100 + 1, true);
        const auto padded = f.addSample ("padded.wav", full);
        full.setSize (1, 4410, true);
        const auto hit = f.addSample ("hit.wav", full), loop = f.addSample ("loop_a.wav", full);
        f.show ({ hit, loop, longer, padded });

        beginTest ("loops are white and long samples grey, and painting needs no file");
        for (const auto& [file, colour] : { std::pair (hit, 0xff00ffff), { loop, 0xffffffff }, { longer, 0xff666666 } })
        {
            auto& tile = *f.tileOf (file);
            expect (waitForWaveform (tile));
            file.deleteFile();
            const auto painted = tile.createComponentSnapshot (tile.getLocalBounds()).getPixelAt (100, tile.getHeight() / 2 - 10);
            expectWithinAbsoluteError (painted.getFloatRed(), juce::Colour (colour).getFloatRed() * 0.95f, 0.02f);
            expectWithinAbsoluteError (painted.getFloatBlue(), juce::Colour (colour).getFloatBlue() * 0.95f, 0.02f);
        }

        beginTest ("the letter is that of the manual category, else of the confident learned one");
        using C = DrumCategory;
        const struct
        {
            juce::File file;
            std::optional<C> manual;
            bool confident;
            int colourOfCustom;
            const char* letter;
        } cases[] = {
            { hit, {}, true, 0, "T" },       { hit, {}, false, 0, "" },       { hit, C::Snare, true, 0, "S" },
            { hit, C::Unknown, true, 0, "T" }, { hit, C::Other, true, 0, "" },  { hit, C::Custom, true, 3, "M3" },
            { hit, C::Custom, true, 2, "" },  { loop, C::Snare, true, 0, "" }, { longer, {}, true, 0, "" },
            { longer, C::Perc, true, 0, "P" },
        };

        for (const auto& test : cases)
        {
            auto& tile = *f.tileOf (test.file);
            tile.isManual_ = test.manual.has_value();
            tile.manualCategory_ = test.manual.value_or (C::Kick);
            tile.mlCategory_ = C::Tom;
            tile.wasMLConfident_ = test.confident;
            tile.waveformColour_ = customCategory (test.colourOfCustom).color;
            expectEquals (letterOf (tile), juce::String (test.letter), "case " + juce::String (&test - cases));
        }

        beginTest ("a hit before a long silence has a letter, unless it is the beginning of something longer");
        for (const auto& [file, letter] : { std::pair (padded, "T"), { longer, "" } })
        {
            auto& tile = *f.tileOf (file);
            expect (waitForWaveform (tile));
            tile.isManual_ = false;
            tile.mlCategory_ = C::Tom;
            tile.wasMLConfident_ = true;
            expectEquals (letterOf (tile), juce::String());
            f.page->markings_.rememberAnalysis (file.getFullPathName(), { 60.0f, {}, DrumAnalyzer::DrumSubType::Kick });
            expectEquals (letterOf (tile), juce::String (letter));
        }
    }

    void testVariationButtons()
    {
        beginTest ("the dots and the round button's menu announce the engine");
        BrowserFixture f;
        f.show (f.addSamples (2));
        auto& tile = *f.page->findTileForIndex (1);
        juce::String announced;
        f.bus.subscribe ("kv5.variation.engine.changed", [&] (const juce::var& payload) { announced << payload["sampleIndex"].toString() << payload["engine"].toString(); });

        BrowserFixture::click (tile.creativeDot_);
        expect (tile.creativeDot_.active && ! tile.simpleDot_.active);
        rightClick (tile.variationButton_);
        expectEquals (f.page->getMenuTexts().joinIntoString ("|"), juce::String ("Simple|Creative|Impact|Options"));
        f.page->chooseFromMenu ("Impact");
        expectEquals (announced, juce::String ("1creative1impact"));
    }

    void testMenu()
    {
        BrowserFixture f;
        const auto files = f.addSamples (4);
        f.show (files);
        auto& page = *f.page;
        const auto choose = [&] (size_t index, const juce::String& item)
        {
            rightClick (*f.tileOf (files[index]));
            expect (page.chooseFromMenu (item), item);
        };

        beginTest ("the menu speaks of the selection only on a tile that belongs to it");
        choose (0, "Select All on Page");
        BrowserFixture::click (f.tileOf (files[3])->selectToggle_);
        rightClick (*f.tileOf (files[0]));

        for (const auto* text : { "3 samples selected", "Classify 3 Samples as...", "Move 3 Samples to Folder..." })
            expect (page.getMenuTexts().contains (text), text);

        rightClick (*f.tileOf (files[3]));
        expectEquals (page.getMenuTexts().joinIntoString ("|"),
                      juce::String ("Edit Sample|Learn Pattern from Audio|Learn & Apply to Sequencer|Classify as...|Kick (K)|Snare (S)|HiHat (H)|Tom (T)|"
                                    "Cymbal (C)|Percussion (P)|Mine 1 (M1)|Mine 3 (M3)|Reset to Auto|Manage Categories...|Selection|Select All on Page|"
                                    "Select All (Entire List)|Deselect All on Page|Deselect All|Move to Folder...|Assign to MIDI Key..."));
        choose (0, "Deselect All");
        expect (page.pages_.selectedIndices_.empty());

        beginTest ("a choice finds its sample after the grid was built anew, and does nothing when that is gone");
        juce::String opened;
        f.bus.subscribe ("wave_editor.open", [&] (const juce::var& payload) { opened << payload["index"].toString() << payload["file"].toString(); });

        for (const auto& listing : { std::vector { files[2] }, std::vector { files[1] } })
        {
            rightClick (*f.tileOf (files[2]));
            f.show (listing);
            page.chooseFromMenu ("Edit Sample");
            expectEquals (opened, "0" + files[2].getFullPathName());
        }

        beginTest ("a MIDI key is learned, cancelled and unlocked");
        choose (1, "Assign to MIDI Key...");
        expect (hasVisibleLabel (page, "Press any MIDI key to assign: \"sample_001\""));
        choose (1, "Cancel MIDI Learn");
        expect (! page.midiLearnOverlay_.isVisible() && ! f.midi.midiLearnMode);

        choose (1, "Assign to MIDI Key...");
        f.midi.handleIncomingMidiMessage (nullptr, juce::MidiMessage::noteOn (1, 61, 1.0f));
        expect (pumpMessagesUntil ([&] { return ! page.midiLearnOverlay_.isVisible(); }));
        choose (1, "Unlock MIDI Key (C#4)");
        expect (! f.midi.isNoteLocked (61));

        choose (1, "Assign to MIDI Key...");
        f.midi.endMidiLearn(); // as S-Mode does
        expect (pumpMessagesUntil ([&] { return ! page.midiLearnOverlay_.isVisible(); }));

        beginTest ("a trim is undone from the menu");
        f.tileOf (files[1])->setTrim (0.0f, 0.5f);
        page.applyTrim (0);
        f.finishWork();
        choose (1, "Undo Trim");
        f.finishWork();
        expectEquals (files[1].getSize(), files[0].getSize());
    }

    void testClassifying()
    {
        BrowserFixture f;
        const auto file = f.addSample ("a.wav");
        f.show ({ file });
        auto& tile = *f.tileOf (file);
        waitForWaveform (tile);
        f.page->markings_.rememberAnalysis (file.getFullPathName(), SampleAnalysis { 0.0f, juce::Colours::orange });

        std::pair<DrumCategory, bool> reported;
        tile.onClassifyOverride_ = [&reported] (int, DrumCategory category, bool reset) { reported = { category, reset }; };

        beginTest ("one sample is marked at once and reported");
        for (const auto& [item, category, letter, colour] : { std::tuple ("Cymbal (C)", DrumCategory::Cymbal, "C", juce::Colours::orange),
                                                              std::tuple ("Mine 3 (M3)", DrumCategory::Custom, "M3", customCategory (3).color),
                                                              std::tuple ("Reset to Auto", DrumCategory::Other, "", juce::Colours::grey) })
        {
            rightClick (tile);
            f.page->chooseFromMenu (item);
            expect (reported == std::pair (category, category == DrumCategory::Other) && letterOf (tile) == letter && tile.waveformColour_ == colour, item);
        }

        beginTest ("the fiftieth user category isn't listed, and one that is gone isn't applied");
        std::vector<CustomCategory> fifty;

        for (int number = 1; number <= 50; ++number)
            fifty.push_back (customCategory (number));

        CustomCategoryManager::getInstance().replaceAll (fifty);
        rightClick (tile);
        expect (! f.page->getMenuTexts().contains ("Mine 50 (M0)"));
        CustomCategoryManager::getInstance().replaceAll ({});
        expect (f.page->chooseFromMenu ("Mine 49 (M9)") && ! tile.isManual_);
    }
};

static SampleTileTests sampleTileTests;

} // namespace kv5

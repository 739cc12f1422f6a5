#include "classification/CustomCategoryManager.h"
#include "sequencer/BarGeneratorButton.h"
#include "sequencer/VolumeKnobButton.h"
#include "support/MessageLoop.h"
#include "support/SequencerFixture.h"

namespace
{
using namespace kv5;
constexpr int rightButton = juce::ModifierKeys::rightButtonModifier;

StepData makeRoll (int count, RollStyle style = RollStyle::Roll)
{
    StepData roll;
    roll.rollCount = (juce::uint8) count;
    roll.rollStyle = style;
    roll.velocity = 0.5f;
    return roll;
}

void dragKnob (SequencerFixture& editor, int row, int pixelsUp)
{
    auto& knob = *findWidgets<VolumeKnobButton> (editor)[(size_t) row];
    knob.mouseDown (mouseEventAt (knob, {}));
    knob.mouseDrag (mouseEventAt (knob, { 0, -pixelsUp }));
    knob.mouseUp (mouseEventAt (knob, {}));
}

juce::String getNames (const SequencerFixture& editor)
{
    juce::StringArray names;

    for (int row = 0; row < editor.getNumRows(); ++row)
        names.add (editor.getRowName (row));

    return names.joinIntoString (" ");
}

struct StepSequencerEditingTests : juce::UnitTest
{
    StepSequencerEditingTests() : UnitTest ("StepSequencerEditing", "sequencer") {}

    void runTest() override
    {
        testShape();
        testTempoField();
        testPointer();
        testMenus();
        testDrops();
        testLayout();
        testClock();
    }

    void expectText (const juce::String& actual, const char* expected) { expectEquals (actual, juce::String (expected)); }

    void testShape()
    {
        beginTest ("steps resample the hits with their rolls, bars add and drop whole bars");
        SequencerFixture editor;
        editor.setRowText (0, "x..x");
        editor.applyRollToCell (0, 8, makeRoll (3));

        for (const auto stepsPerBar : { 12, 4, 16 })
            editor.getPanel().gridBox.setSelectedId (stepsPerBar, juce::sendNotificationSync);

        expectText (editor.getRowText (0), "x..x....x.......");
        editor.getPanel().gridBox.setSelectedId (8, juce::sendNotificationSync);
        expectText (editor.getRowText (0), "xx..x...");
        expectEquals ((int) editor.getStepData (0, 4).rollCount, 3);
        expectEquals ((int) findWidgets<BarGeneratorButton> (editor).size(), 2);

        editor.getPanel().barsBox.setSelectedId (2, juce::sendNotificationSync);
        expectText (editor.getRowText (0), "xx..x...........");
        editor.getPanel().gridBox.setSelectedId (16, juce::sendNotificationSync);
        expectText (editor.getRowText (0), "x..x....x.......................");
        editor.getPanel().gridBox.setSelectedId (8, juce::sendNotificationSync);

        editor.setCell (0, 4, false);
        expect (! editor.getStepData (0, 4).hasRoll() && editor.getStepData (0, 4).velocity == 0.5f);
        editor.getPanel().gridBox.setSelectedId (16, juce::sendNotificationSync);
        expectText (editor.getRowText (0), "x..x............................");

        beginTest ("values and indices out of range are limited or ignored");
        editor.setBars (7);
        editor.setSteps (0);
        editor.setTempo (500.0);
        editor.getStepDataMutable (99, 0).rollCount = 5;
        editor.setCell (-1, 0, true);
        expect (editor.getBars() == 4 && editor.getRowText (0) == "x" && editor.getPanel().tempoEditor.getText() == "300.000");
        expect (! editor.getStepData (99, 0).hasRoll() && ! editor.getStepDataMutable (99, 0).hasRoll() && editor.getRowVolume (99) == 1.0f);
        editor.createComponentSnapshot (editor.getLocalBounds());
        editor.setBars (2);
        expectEquals (editor.getNumSteps(), 2);

        beginTest ("a clearing or a generated beat takes the rolls of the cells that it switches off");
        editor.setBars (1);
        editor.setSteps (16);
        editor.applyRollToCell (0, 1, makeRoll (3));
        editor.clearUnlockedRows();
        editor.setCell (0, 1, true);
        expect (! editor.getStepData (0, 1).hasRoll());

        editor.setSteps (4);
        editor.clearUnlockedRows();
        editor.setCell (0, 0, true);
        editor.setSteps (16);
        expectText (editor.getRowText (0), "x...............");

        for (int step = 0; step < 4; ++step)
            editor.applyRollToCell (0, step, makeRoll (3));

        editor.onBarGenerate (0, BarPatternGenerator::Mode::Break);

        for (int step = 0; step < 4; ++step)
            expect (editor.getStepData (0, step).hasRoll() == editor.getCell (0, step));

        beginTest ("a beat generated on another grid leaves the hits of the others where they are");
        editor.setRowText (0, "x..x..x..x..x.xx");
        editor.setSteps (12);
        editor.onBarGenerate (0, BarPatternGenerator::Mode::Break);
        editor.setSteps (16);
        expectText (editor.getRowText (0).substring (6), "x..x..x.xx");
    }

    void testTempoField()
    {
        beginTest ("a typed tempo counts on Return, on leaving the field and on Space, which plays; the field then shows what is in force");
        SequencerFixture editor;
        auto& field = editor.getPanel().tempoEditor;
        const auto press = [&] (int key) { field.keyPressed (juce::KeyPress (key, {}, (juce::juce_wchar) key)); };
        const std::function<void()> enter = [&] { press (juce::KeyPress::returnKey); }, space = [&] { press (juce::KeyPress::spaceKey); };
        const std::function<void()> leave = [&] { field.focusLost (juce::Component::focusChangedByMouseClick); };

        for (const auto& [typed, finish, inForce] : { std::tuple ("500", enter, "400"), { "", enter, "120" }, { "15", leave, "20" }, { "96,5", leave, "96.5" }, { "97.5", space, "97.5" } })
        {
            const auto tempoBefore = editor.getTempo();
            editor.numPushes = 0;
            field.clear();

            for (const auto digit : juce::String (typed))
                press ((int) digit);

            deliverPostedMessages();
            expect (editor.getTempo() == tempoBefore && editor.numPushes == 0);
            finish();
            expect (editor.getTempo() == juce::String (inForce).getDoubleValue() && editor.numPushes == 1);
            expectText (field.getText(), inForce);
        }

        expect (editor.isPlaying());
        editor.setTempo (93.4567);
        field.selectAll();
        space();
        expect (! editor.isPlaying() && editor.getTempo() == 93.4567 && field.getText() == "93.457");
    }

    void testPointer()
    {
        beginTest ("a drag paints what its first cell became, also on the second line and from a gap between cells");
        SequencerFixture editor;
        editor.setBars (4);
        editor.setCell (1, 34, true);

        const auto dragOver = [&] (std::initializer_list<int> steps, bool startsInGap = false)
        {
            const auto firstCell = editor.cellBounds (1, *steps.begin());
            editor.mouseDown (mouseEventAt (editor, firstCell.getCentre().withX (startsInGap ? firstCell.getX() - 1 : firstCell.getCentreX())));

            for (const auto step : steps)
                editor.mouseDrag (mouseEventAt (editor, editor.cellBounds (1, step).getCentre()));

            editor.mouseUp (mouseEventAt (editor, {}));
            return editor.getRowText (1).substring (32, 38);
        };

        expectText (dragOver ({ 32, 35 }), "xxxx.."); // a quick hand passes cells between two events
        expectText (dragOver ({ 34, 35, 36 }), "xx....");
        expectText (dragOver ({ 34, 35 }, true), "xxxx..");
        expectEquals (editor.numPushes, 9); // the bars and eight cells

        beginTest ("a press for the ratchet editor leaves the cell as it is");
        for (const auto modifiers : { rightButton, juce::ModifierKeys::leftButtonModifier | juce::ModifierKeys::ctrlModifier })
            editor.mouseDown (mouseEventAt (editor, editor.cellBounds (1, 32).getCentre(), modifiers));

        expectEquals (editor.numPushes, 9);

        beginTest ("the label locks, solos and plays at the row's volume");
        const auto y = editor.cellBounds (2, 40).getCentreY();
        auto playedGain = 0.0f;
        editor.onPlayRowSample = [&] (int, const juce::File&, float gain, float) { playedGain = gain; };
        editor.assignChosenSample (2, editor.makeSample ("hat.wav"));
        dragKnob (editor, 2, 100);

        for (const auto x : { 9, 27, 50 })
            editor.click ({ x, y });

        expect (editor.isRowLocked (2) && editor.isRowSoloed (2));
        expectWithinAbsoluteError (playedGain, 1.995f, 0.001f);

        beginTest ("the top handle follows the pointer while the editor moves under it, and a click expands");
        editor.onPanelHeightChanged = [&] (int height) { editor.setBounds (0, 300 - height, 1000, height); };
        editor.mouseDown (mouseEventAt (editor, { 500, 10 }));

        for (const auto screenY : { -20, -21, -40 })
            editor.mouseDrag (mouseEventAt (editor, { 500, screenY - editor.getY() }));

        editor.mouseUp (mouseEventAt (editor, { 500, 10 }));
        expect (editor.getHeight() == 350 && ! editor.isExpanded());
        editor.click ({ 500, 10 });
        expect (editor.isExpanded());
    }

    void testMenus()
    {
        beginTest ("the row menu leaves the solo alone, and a row takes its volume along");
        SequencerFixture editor;
        const auto chooseInMenu = [&] (int row, int id)
        {
            editor.click ({ editor.getFileForRow (row) == juce::File() ? 27 : 50, editor.cellBounds (row, 0).getCentreY() }, rightButton);
            std::exchange (editor.answerMenu, nullptr) (id);
        };

        editor.setCell (0, 5, true);
        dragKnob (editor, 0, -20);
        chooseInMenu (0, 3);
        expectText (getNames (editor), "Snare Kick Hat Clap");
        expect (editor.getCell (1, 5) && editor.getRowVolume (0) == 1.0f && editor.getRowVolume (1) < 0.6f && ! editor.hasAnySoloed());
        expectEquals (findWidgets<VolumeKnobButton> (editor)[1]->getVolumeDb(), -6.0f);

        chooseInMenu (0, 1);
        auto changedRow = -1;
        editor.onRowVolumeChanged = [&] (int row, float) { changedRow = row; };
        dragKnob (editor, 2, 5);
        expect (getNames (editor) == "Kick Hat Clap" && editor.getRowVolume (0) < 0.6f && changedRow == 2);

        beginTest ("the sample menu swaps, colours and removes a row's sample");
        auto& store = CustomCategoryManager::getInstance();
        const auto categoriesBefore = store.getSnapshot();
        std::vector<CustomCategory> categories (3);

        for (size_t index = 0; index < categories.size(); ++index)
        {
            categories[index].id = juce::Uuid();
            categories[index].color = juce::Colour (0xff102030 + (juce::uint32) index);
            categories[index].enabled = index != 1;
        }

        store.replaceAll (categories);
        editor.assignChosenSample (0, editor.makeSample ("kick.wav"));
        editor.onRequestSampleForCategory = [&] (DrumCategory) { return editor.makeSample ("snare (2).wav"); };

        chooseInMenu (0, 102);
        expect (editor.getFileForCategory (DrumCategory::Snare).getFileName() == "snare (2).wav" && editor.getRowPatternRole (0) == PatternRole::Kick);
        chooseInMenu (0, 201);
        expect (editor.getGrid()[0].colour == categories[2].color);
        chooseInMenu (0, 3);
        expect (editor.getFileForRow (0) == juce::File() && editor.getRowName (0) == "snare" && editor.getCell (0, 5));
        store.replaceAll (categoriesBefore);
    }

    void testDrops()
    {
        beginTest ("a drop replaces or inserts, and the other rows keep all they have");
        struct Case
        {
            int yInSecondRow;
            bool isTile;
            const char* names;
        };

        for (const auto& [y, isTile, names] : { Case { 6, false, "Kick a b Snare Hat Clap" }, Case { 7, false, "Kick a b Hat Clap" },
                                                Case { 16, false, "Kick Snare a b Hat Clap" }, Case { 100, false, "Kick Snare Hat Clap a b" },
                                                Case { 15, true, "Kick a Hat Clap" }, Case { 16, true, "Kick Snare a Hat Clap" } })
        {
            SequencerFixture editor;
            editor.applyRollToCell (3, 2, makeRoll (4));
            editor.toggleRowLock (3);
            dragKnob (editor, 3, -20);

            const juce::Point<int> position (300, editor.getGeometry().getBandTop (1) + y);
            const juce::StringArray files { editor.makeSample ("a.WAV").getFullPathName(), "/notes.txt", editor.makeSample ("b.wav").getFullPathName() };

            if (isTile)
            {
                juce::var description (new juce::DynamicObject);
                description.getDynamicObject()->setProperty ("file", files[0]);
                editor.itemDragMove ({ description, nullptr, position });
                editor.itemDropped ({ description, nullptr, position });
            }
            else
            {
                editor.fileDragMove (files, position.x, position.y);
                editor.filesDropped (files, position.x, position.y);
            }

            expectText (getNames (editor), names);
            const auto clap = juce::StringArray::fromTokens (names, false).indexOf ("Clap");
            expect (editor.isRowLocked (clap) && editor.getStepData (clap, 2).rollCount == 4 && editor.getRowVolume (clap) < 0.6f);
            expectEquals (findWidgets<VolumeKnobButton> (editor)[(size_t) clap]->getVolumeDb(), -6.0f);
        }
    }

    void testLayout()
    {
        beginTest ("Play, Stop and the drag areas are whole and apart at every height");
        SequencerFixture editor;
        auto& panel = editor.getPanel();
        std::vector<juce::Component*> parts { &panel.midiDragArea, &panel.waveDragArea };

        for (auto* button : findWidgets<juce::TextButton> (editor))
            if (button->getTooltip().endsWith (" sequencer"))
                parts.push_back (button);

        for (const auto height : { 72, 99, 100, 112, 135, 150, 600 })
        {
            editor.setSize (1000, height);
            expect (parts.back()->isVisible() == (height >= 100));
            juce::RectangleList<int> taken;

            for (auto* part : parts)
            {
                const auto bounds = editor.getLocalArea (part, part->getLocalBounds());
                expect (! part->isVisible() || (editor.getLocalBounds().contains (bounds) && ! taken.intersectsRectangle (bounds)), juce::String (height));
                taken.add (part->isVisible() ? bounds : juce::Rectangle<int>());
            }
        }

        beginTest ("one section of the panel is open at most");
        const auto isOpen = [] (juce::Component& control) { return control.getParentComponent()->getHeight() > control.getBottom(); };
        expect (isOpen (panel.swingSlider) && ! isOpen (panel.learnButton));
        findButton (panel, "Actions").onClick();
        expect (! isOpen (panel.swingSlider) && ! isOpen (panel.patternsButton) && isOpen (panel.learnButton));
        findButton (panel, "Actions").onClick();
        expect (! isOpen (panel.swingSlider) && ! isOpen (panel.patternsButton) && ! isOpen (panel.learnButton));

        beginTest ("the wheel stops at the last row, and the knobs go with their rows");
        editor.setSize (1000, 72);
        editor.mouseWheelMove (mouseEventAt (editor, {}), { 0.0f, -10.0f, false, false, false });
        expectEquals (editor.getGeometry().getBandTop (4), 72);
        expectEquals (findWidgets<VolumeKnobButton> (editor).back()->getY(), editor.cellBounds (3, 0).getY());
        editor.mouseWheelMove (mouseEventAt (editor, {}), { 0.0f, 3.0f / 512.0f, false, true, false }); // a trackpad's, by three pixels
        expectEquals (editor.getGeometry().getBandTop (4), 75);
    }

    void testClock()
    {
        beginTest ("without an engine a late tick plays what it missed, but no more than one pass");
        SequencerFixture editor;
        juce::String played;
        editor.onPlayRowSample = [&] (int row, const juce::File&, float, float) { played << row; };

        for (int row = 0; row < 3; ++row)
        {
            editor.assignChosenSample (row, editor.makeSample ("hit.wav"));
            editor.setCell (row, 3 - row, true);
        }

        const auto tickAt = [&] (double ms)
        {
            editor.clockMs = ms;
            editor.timerCallback();
            return std::exchange (played, {});
        };

        const juce::KeyPress space (juce::KeyPress::spaceKey);
        editor.keyPressed (space);
        expectText (tickAt (400.0), "210");
        editor.toggleRowSolo (1);
        expectText (tickAt (3600000.0), "1");
        editor.keyPressed (space);

        beginTest ("swing shortens and lengthens the steps in turn, and a roll's later hits follow");
        editor.getPanel().swingSlider.setValue (50.0, juce::sendNotificationSync);
        editor.applyRollToCell (1, 2, makeRoll (3));
        editor.clockMs = 0.0;
        editor.keyPressed (space);
        expectText (tickAt (93.0 + 155.0), "");
        expectText (tickAt (93.0 + 156.0), "1");
        expect (pumpMessagesUntil ([&] { return played == "11"; }));
        editor.keyPressed (space);

        beginTest ("an engine is started by Space and leads the playhead");
        auto enginePlays = false;
        editor.onStartPlayback = [&] { enginePlays = true; };
        editor.onStopPlayback = [&] { enginePlays = false; };
        editor.onGetIsPlaying = [&] { return enginePlays; };
        editor.onGetPlaybackStep = [] { return 7; };
        editor.onGetPlaybackPhase = [] { return 0.5f; };

        editor.keyPressed (space);
        editor.timerCallback();
        expect (enginePlays && editor.getCurrentStep() == 7);
        enginePlays = false;
        editor.timerCallback();
        expect (! editor.isPlaying());
    }
};

StepSequencerEditingTests stepSequencerEditingTests;
} // namespace

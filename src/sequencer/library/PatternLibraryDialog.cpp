#include "sequencer/library/PatternLibraryDialog.h"

#include "sequencer/library/PatternPreviewEngine.h"
#include "sequencer/library/PatternSetItem.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
const juce::Colour backgroundColour (0xff0e0e0e), selectionColour (0xff00cccc);
constexpr int scrollBarRoom = 20;
} // namespace

std::unique_ptr<PatternSet> PatternLibraryDialog::showDialog (juce::Component*, const juce::String& genre, SampleSource sampleSource,
                                                              float initialVariation)
{
    logLine ("=== showDialog START ===");
    logLine ("Initial variation: " + juce::String (initialVariation, 2));

    PatternLibraryDialog dialog;
    dialog.startWith (genre, std::move (sampleSource), initialVariation);

    juce::DialogWindow::LaunchOptions options;
    options.dialogTitle = "Pattern Library";
    options.dialogBackgroundColour = backgroundColour;
    options.content.setNonOwned (&dialog);
    options.escapeKeyTriggersCloseButton = true;
    options.useNativeTitleBar = false;
    options.resizable = true;

    const std::unique_ptr<juce::DialogWindow> window (createDialogWindow (options));
    window->setWantsKeyboardFocus (false);
    window->setResizeLimits (860, 320, 4096, 4096);

    logLine ("Running modal dialog...");
    logLine ("Modal dialog returned: " + juce::String (window->runModalLoop()));

    auto chosen = dialog.takeChosenSet();
    logLine (chosen != nullptr ? "Returning selected pattern" : "=== showDialog END (no selection) ===");
    return chosen;
}

PatternLibraryDialog::PatternLibraryDialog() : PatternLibraryDialog (UserPatternDatabase::getInstance(), RhythmicPatternDatabase::getInstance())
{
}

PatternLibraryDialog::PatternLibraryDialog (UserPatternDatabase& learned, RhythmicPatternDatabase& shipped) : learned_ (learned), shipped_ (shipped)
{
    logLine ("=== Constructor START ===");

    previewEngine_ = std::make_unique<PatternPreviewEngine>();
    createLists();
    createBottomBar();
    setSize (900, 600);
    loadGenres();

    logLine ("=== Constructor END ===");
}

PatternLibraryDialog::~PatternLibraryDialog() = default;

void PatternLibraryDialog::createLists()
{
    titleLabel_.setFont (juce::Font (18.0f, juce::Font::bold));
    titleLabel_.setColour (juce::Label::textColourId, juce::Colours::cyan);
    addAndMakeVisible (titleLabel_);

    searchBox_.setTextToShowWhenEmpty ("Search patterns...", juce::Colours::grey);
    searchBox_.setEscapeAndReturnKeysConsumed (false);
    searchBox_.onTextChange = [this] { filterPatterns (searchBox_.getText()); };
    addAndMakeVisible (searchBox_);

    genreList_.setModel (this);
    genreList_.setRowHeight (24);
    genreList_.setColour (juce::ListBox::backgroundColourId, juce::Colour (0xff1a1a1a));
    addAndMakeVisible (genreList_);

    patternViewport_.setViewedComponent (&patternContainer_, false);
    patternViewport_.setScrollBarsShown (true, false);
    addAndMakeVisible (patternViewport_);
}

void PatternLibraryDialog::createBottomBar()
{
    randomBtn_.onClick = [this] { selectRandom(); };
    useBtn_.onClick = [this] { useSelected(); };
    cancelBtn_.onClick = [this] { closeWindow (0); };
    playBtn_.onClick = [this] { playPreview(); };
    stopBtn_.onClick = [this] { previewEngine_->stop(); };

    bpmSlider_.setRange (PatternPreviewEngine::minBpm, PatternPreviewEngine::maxBpm, 1.0);
    bpmSlider_.setValue (120.0, juce::dontSendNotification);
    bpmSlider_.onValueChange = [this] { previewEngine_->setBpm (bpmSlider_.getValue()); };

    variationSlider_.setRange (0.0, 1.0, 0.01);
    variationSlider_.setDoubleClickReturnValue (true, 0.0);
    variationSlider_.onValueChange = [this]
    {
        variationAmount_ = (float) variationSlider_.getValue();
        logLine ("Variation changed to: " + juce::String (variationAmount_, 2));
        applyVariationToPatterns();
    };

    for (auto* slider : { &bpmSlider_, &variationSlider_ })
        slider->setTextBoxStyle (juce::Slider::TextBoxRight, false, 38, 20);

    for (auto* control : std::initializer_list<juce::Component*> { &bpmLabel_, &bpmSlider_, &playBtn_, &stopBtn_, &variationLabel_,
                                                                   &variationSlider_, &randomBtn_, &useBtn_, &cancelBtn_ })
        addAndMakeVisible (control);
}

void PatternLibraryDialog::startWith (const juce::String& genre, SampleSource sampleSource, float variation)
{
    variationAmount_ = variation;
    variationSlider_.setValue (variation, juce::dontSendNotification);

    if (sampleSource)
    {
        previewEngine_->sampleSourceCallback_ = std::move (sampleSource);
        logLine ("Sample source callback set");
    }

    const auto found = std::find_if (genres_.begin(), genres_.end(), [&] (const GenreInfo& row) { return row.name.equalsIgnoreCase (genre); });
    selectGenre ((int) (found - genres_.begin()));
}

//==============================================================================
void PatternLibraryDialog::playPreview()
{
    if (selectedPatternIndex_ >= 0)
        previewEngine_->start();
}

void PatternLibraryDialog::useSelected()
{
    logLine ("=== Use button clicked ===");
    logLine ("  selectedPatternIndex_: " + juce::String (selectedPatternIndex_));
    logLine ("  currentPatternSets_.size(): " + juce::String (currentPatternSets_.size()));

    const auto* set = findSet (selectedPatternIndex_);

    if (set == nullptr)
    {
        logLine ("WARNING: Invalid pattern index, doing nothing");
        return;
    }

    logLine ("  Pattern name: " + juce::String (set->name));
    logLine ("  Pattern genre: " + juce::String (set->genre));
    logLine ("  Pattern gridSize: " + juce::String (set->gridSize));
    logLine (set->isUserPattern ? "  Pattern isUserPattern: true" : "  Pattern isUserPattern: false");
    logLine ("  Pattern categories: " + juce::String (set->basePatterns.size()));

    logLine ("  Creating pattern copy...");
    chosenSet_ = std::make_unique<PatternSet> (*set);
    logLine ("  Pattern copied successfully");

    logLine ("  Closing dialog...");
    closeWindow (1);
}

void PatternLibraryDialog::closeWindow (int exitCode)
{
    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->exitModalState (exitCode);
    else
        logLine ("WARNING: Could not find parent DialogWindow");
}

//==============================================================================
void PatternLibraryDialog::resized()
{
    auto area = getLocalBounds().reduced (10);

    titleLabel_.setBounds (area.removeFromTop (30));
    area.removeFromTop (5);
    searchBox_.setBounds (area.removeFromTop (25));
    area.removeFromTop (10);
    layOutBottomBar (area.removeFromBottom (35));
    area.removeFromBottom (5);

    genreList_.setBounds (area.removeFromLeft (200));
    patternViewport_.setBounds (area.withTrimmedLeft (10));
    layOutItems();
}

void PatternLibraryDialog::layOutBottomBar (juce::Rectangle<int> bar)
{
    struct Place
    {
        juce::Component& control;
        int width, gapAfter;
    };

    for (const auto& place : { Place { cancelBtn_, 100, 10 }, { useBtn_, 120, 10 }, { randomBtn_, 100, 0 } })
    {
        place.control.setBounds (bar.removeFromRight (place.width));
        bar.removeFromRight (place.gapAfter);
    }

    for (const auto& place : { Place { bpmLabel_, 40, 0 }, { bpmSlider_, 100, 10 }, { playBtn_, 50, 5 }, { stopBtn_, 50, 15 },
                               { variationLabel_, 60, 0 }, { variationSlider_, 100, 0 } })
    {
        place.control.setBounds (bar.removeFromLeft (place.width));
        bar.removeFromLeft (place.gapAfter);
    }
}

void PatternLibraryDialog::layOutItems()
{
    const auto width = std::max (0, patternViewport_.getWidth() - scrollBarRoom);
    auto y = 0;

    for (const auto& item : patternItems_)
    {
        item->setVisible (item->matches (searchText_));
        item->setBounds (0, y, width, item->getPreferredHeight());

        if (item->isVisible())
            y = item->getBottom();
    }

    patternContainer_.setSize (width, y);
}

void PatternLibraryDialog::paint (juce::Graphics& g)
{
    g.fillAll (backgroundColour);

    g.setColour (juce::Colour (0xff303030));
    g.drawRect (genreList_.getBounds().expanded (1));
    g.drawRect (patternViewport_.getBounds().expanded (1));

    g.setColour (juce::Colours::grey);
    g.setFont (12.0f);
    g.drawText ("* = User pattern    o = Database pattern", titleLabel_.getBounds(), juce::Justification::centredRight);
}

void PatternLibraryDialog::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isSelected)
{
    if (! juce::isPositiveAndBelow (row, genres_.size()))
        return;

    const auto& genre = genres_[(size_t) row];

    if (isSelected || row == selectedGenreIndex_)
        g.fillAll (selectionColour.withAlpha (isSelected ? 0.3f : 0.2f));

    g.setFont (14.0f);

    if (genre.userPatternCount > 0)
    {
        g.setColour (juce::Colours::gold);
        g.drawText ("*", 5, 0, 15, height, juce::Justification::centredLeft);
    }

    g.setColour (juce::Colours::white);
    g.drawText (genre.name, 20, 0, width - 60, height, juce::Justification::centredLeft);

    g.setColour (juce::Colours::grey);
    g.drawText ("[" + juce::String (genre.patternCount) + "]", width - 55, 0, 50, height, juce::Justification::centredRight);
}

} // namespace kv5

#include "classification/dialogs/SpectralSeparateDialog.h"

#include "core/AppAccess.h"
#include "core/ErrorText.h"
#include "audio/AudioDeviceService.h"
#include "classification/dialogs/SpectralAnalysisTab.h"
#include "classification/dialogs/SpectralWaveformsTab.h"
#include "ui/DialogWindows.h"

namespace kv5
{

namespace
{
constexpr auto title = "Spectral Separate";
constexpr juce::uint32 backgroundColour = 0xff1a1a2e;
constexpr int headerHeight = 40, stepsPerBeat = 4;

struct BandDefinition
{
    const char *name, *category;
    juce::uint32 argb;
};

constexpr BandDefinition bandDefinitions[] = {
    { "LOW", "Kick", 0xffff6b6b },
    { "MID-LOW", "Snare", 0xffffa94d },
    { "MID", "Perc", 0xffffd43b },
    { "MID-HIGH", "Hi-Hat", 0xff69db7c },
    { "HIGH", "Cymbal", 0xff74c0fc },
};

struct CrossoverDefinition
{
    const char* caption;
    double lowestHz, highestHz;
    float ShapedBands::Crossovers::*frequency;
};

constexpr CrossoverDefinition crossoverDefinitions[] = {
    { "Low-MidLow", 20.0, 500.0, &ShapedBands::Crossovers::lowToMidLow },
    { "MidLow-Mid", 100.0, 2000.0, &ShapedBands::Crossovers::midLowToMid },
    { "Mid-MidHigh", 400.0, 6000.0, &ShapedBands::Crossovers::midToMidHigh },
    { "MidHigh-High", 2000.0, 20000.0, &ShapedBands::Crossovers::midHighToHigh },
};
} // namespace

void showSpectralSeparateDialog (juce::Component* parent, const juce::AudioBuffer<float>& loop, double sampleRate, int numBars, int beatsPerBar,
                                 SpectralSeparateDialog::ApplyCallback onApply)
{
    juce::DialogWindow::LaunchOptions options;
    options.dialogTitle = title;
    options.dialogBackgroundColour = juce::Colour (backgroundColour);
    options.content.setOwned (new SpectralSeparateDialog (loop, sampleRate, numBars, beatsPerBar, std::move (onApply)));
    options.componentToCentreAround = parent;
    options.useNativeTitleBar = false;

    auto* window = createDialogWindow (options);
    window->setResizeLimits (640, 520, 4000, 4000);
    window->enterModalState (true, nullptr, true);
}

SpectralSeparateDialog::SpectralSeparateDialog (juce::AudioBuffer<float> loop, double loopSampleRate, int numBars, int beatsPerBar, ApplyCallback callback)
    : numSourceSamples (loop.getNumSamples()),
      sampleRate (loopSampleRate),
      numSteps (numBars * beatsPerBar * stepsPerBeat),
      onApply (std::move (callback)),
      shapedBands (std::move (loop), loopSampleRate)
{
    logLine ("=== OPENING DIALOG ===");
    logLine ("Source: " + juce::String (numSourceSamples) + " samples @ " + juce::String (sampleRate) + " Hz");
    logLine ("Bars: " + juce::String (numBars) + ", BeatsPerBar: " + juce::String (beatsPerBar));

    for (size_t i = 0; i < bands.size(); ++i)
    {
        bands[i].name = bandDefinitions[i].name;
        bands[i].colour = juce::Colour (bandDefinitions[i].argb);
        bands[i].category = bandDefinitions[i].category;
    }

    addButton (waveformsTabButton, [this] { switchToTab (Tab::Waveforms); });
    addButton (analysisTabButton, [this] { switchToTab (Tab::Analysis); });
    addCrossoverControls();
    addButton (analyzeButton, [this] { analyzePatterns(); });
    addButton (applyButton, [this] { applyPatterns(); });
    addButton (closeButton, [this] { closeWindow(); });
    enableApply (false);

    statusLabel.setJustificationType (juce::Justification::centred);
    statusLabel.setColour (juce::Label::textColourId, juce::Colour (Palette::dimText));
    addAndMakeVisible (statusLabel);

    waveformsTab = std::make_unique<WaveformsTab> (*this);
    analysisTab = std::make_unique<AnalysisTab> (*this);
    addChildComponent (*waveformsTab);
    addChildComponent (*analysisTab);
    switchToTab (Tab::Waveforms);
    setSize (900, 700);

    runSeparation();
    setupAudio();
}

SpectralSeparateDialog::~SpectralSeparateDialog()
{
    logLine ("=== CLOSING DIALOG ===");
    cleanupAudio();
}

void SpectralSeparateDialog::addButton (juce::TextButton& button, std::function<void()> onClick)
{
    button.onClick = std::move (onClick);
    addAndMakeVisible (button);
}

void SpectralSeparateDialog::addCrossoverControls()
{
    crossoverTitleLabel.setFont ({ 12.0f, juce::Font::bold });
    crossoverTitleLabel.setColour (juce::Label::textColourId, juce::Colour (Palette::dimText));
    addAndMakeVisible (crossoverTitleLabel);

    for (size_t i = 0; i < crossoverSliders.size(); ++i)
    {
        const auto& definition = crossoverDefinitions[i];

        auto& slider = crossoverSliders[i];
        slider.setTextBoxStyle (juce::Slider::TextBoxRight, false, 60, 18);
        slider.setTextValueSuffix (" Hz");
        slider.setRange (definition.lowestHz, definition.highestHz, 1.0);
        slider.setValue (ShapedBands::Crossovers().*definition.frequency);
        slider.onValueChange = [this] { runSeparation(); };
        addAndMakeVisible (slider);

        auto& caption = crossoverLabels[i];
        caption.setText (definition.caption, juce::dontSendNotification);
        caption.setFont (10.0f);
        caption.setColour (juce::Label::textColourId, juce::Colour (0xff606070));
        addAndMakeVisible (caption);
    }
}

void SpectralSeparateDialog::switchToTab (Tab tab)
{
    currentTab = tab;
    waveformsTab->setVisible (tab == Tab::Waveforms);
    analysisTab->setVisible (tab == Tab::Analysis);
    updateTabButtonStyles();
}

void SpectralSeparateDialog::updateTabButtonStyles()
{
    const auto colourOf = [this] (Tab tab) { return juce::Colour (tab == currentTab ? 0xff4a4a7a : 0xff2a2a4a); };
    waveformsTabButton.setColour (juce::TextButton::buttonColourId, colourOf (Tab::Waveforms));
    analysisTabButton.setColour (juce::TextButton::buttonColourId, colourOf (Tab::Analysis));
}

void SpectralSeparateDialog::enableApply (bool isEnabled)
{
    applyButton.setEnabled (isEnabled);
    applyButton.setAlpha (isEnabled ? 1.0f : 0.4f); // the program's look doesn't show it
}

void SpectralSeparateDialog::closeWindow()
{
    if (auto* window = findParentComponentOfClass<juce::DialogWindow>())
        window->closeButtonPressed();
}

//==============================================================================
void SpectralSeparateDialog::runSeparation()
{
    logLine ("Running spectral separation...");

    if (numSourceSamples == 0)
        return logLine ("ERROR: No source audio");

    ShapedBands::Crossovers crossovers;

    for (size_t i = 0; i < crossoverSliders.size(); ++i)
        crossovers.*crossoverDefinitions[i].frequency = (float) crossoverSliders[i].getValue();

    nextRequest.crossovers = crossovers;
    triggerAsyncUpdate();
}

void SpectralSeparateDialog::analyzePatterns()
{
    logLine ("=== ANALYZING PATTERNS ===");
    setStatus ("Analyzing patterns...");
    enableApply (false);
    nextRequest.analyses = true;
    triggerAsyncUpdate();
}

void SpectralSeparateDialog::handleAsyncUpdate()
{
    hasChangedMeanwhile = std::exchange (isUpdating, true);

    if (hasChangedMeanwhile)
        return;

    for (size_t i = 0; i < bands.size(); ++i)
        nextRequest.settings[i] = bands[i].settings;

    worker.add ([this, request = std::exchange (nextRequest, {})] (const Worker::Job& job)
                {
                    job.post ([this, update = compute (request, job)] { show (update); });
                });
}

SpectralSeparateDialog::Update SpectralSeparateDialog::compute (const Request& request, const Worker::Job& job)
{
    const auto attempt = [] (const juce::String& step, auto&& work)
    {
        try
        {
            work();
        }
        catch (const std::exception& error)
        {
            logLine ("Exception in " + step + ": " + describeError (error));
        }
    };

    Update update;

    if (request.crossovers)
        attempt ("runSeparation", [&] { update.separation = shapedBands.separate (*request.crossovers, job.stopCheck()); });

    attempt ("updateBandDisplayBuffers", [&] { shapedBands.shape (request.settings, job.stopCheck()); });
    update.bands = shapedBands.getBands();

    if (request.analyses && ! job.shouldStop())
    {
        update.patterns = ShapedBands::PerBand<BandPattern>();

        for (size_t i = 0; i < update.bands.size(); ++i)
        {
            logLine ("Detecting pattern for band " + juce::String (i) + ": " + bandDefinitions[i].name);
            (*update.patterns)[i] = BandPattern::detect ((int) i, *update.bands[i].displayBuffer, numSteps);
        }
    }

    return update;
}

void SpectralSeparateDialog::show (const Update& update)
{
    for (size_t i = 0; i < bands.size(); ++i)
        static_cast<ShapedBands::Band&> (bands[i]) = update.bands[i];

    waveformsTab->repaint();

    if (update.separation && update.separation->failed())
    {
        setStatus ("Separation failed: " + update.separation->getErrorMessage());
        logLine (statusLabel.getText());
    }
    else if (update.separation)
    {
        setStatus ("Separation complete - Click 'Analyze' to detect patterns");
    }

    if (update.patterns)
        showPatterns (*update.patterns);

    isUpdating = false;

    if (hasChangedMeanwhile)
        triggerAsyncUpdate();
}

void SpectralSeparateDialog::showPatterns (const ShapedBands::PerBand<BandPattern>& patterns)
{
    for (size_t i = 0; i < bands.size(); ++i)
        static_cast<BandPattern&> (bands[i]) = patterns[i];

    analysisTab->updatePatterns();
    enableApply (! nextRequest.analyses); // another may have been asked for meanwhile
    switchToTab (Tab::Analysis);
    setStatus ("Patterns detected! Click 'Apply' to use them.");
    logLine ("=== ANALYSIS COMPLETE ===");
}

void SpectralSeparateDialog::applyPatterns()
{
    logLine ("=== APPLYING PATTERNS ===");
    const SafePointer<SpectralSeparateDialog> self (this);

    if (const auto callback = std::exchange (onApply, nullptr))
    {
        std::vector<std::vector<bool>> patterns;
        std::vector<std::string> categories;

        for (const auto& band : bands)
        {
            if (! band.included)
            {
                logLine ("  " + band.name + ": Excluded by user, skipping");
            }
            else if (band.hasSignal && band.hitCount != 0)
            {
                patterns.push_back (band.pattern);
                categories.push_back (band.category.toStdString());
                logLine ("  " + band.name + " -> " + band.category + ": Included with " + juce::String (band.hitCount) + " hits");
            }
            else
            {
                logLine ("  " + band.name + ": No activity, skipping");
            }
        }

        logLine ("Sending " + juce::String (patterns.size()) + " category patterns to callback");
        callback (patterns, categories);
    }

    if (self != nullptr)
        closeWindow();
}

//==============================================================================
void SpectralSeparateDialog::setupAudio()
{
    logLine ("Setting up audio...");
    auto* audio = AppAccess::service<AudioDeviceService> ("audio");

    if (audio == nullptr)
        return logLine ("ERROR: Could not get AudioDeviceService");

    audioPlayer.setSource (&rateConverter);
    audio->addAudioCallback (&audioPlayer);
    logLine ("Audio setup complete");
}

void SpectralSeparateDialog::cleanupAudio()
{
    logLine ("Cleaning up audio...");
    audioSource.playing = false;
    audioPlayer.setSource (nullptr);

    // Asked for anew: a window that is open when the program quits outlives the services.
    if (auto* audio = AppAccess::service<AudioDeviceService> ("audio"))
        audio->removeAudioCallback (&audioPlayer);

    logLine ("Audio cleanup complete");
}

void SpectralSeparateDialog::playBand (int index)
{
    if (! juce::isPositiveAndBelow (index, numBands))
        return logLine ("ERROR: Invalid band index: " + juce::String (index));

    const auto& band = getBand (index);
    logLine ("Play band: " + band.name);

    const auto wasPlayingIt = index == playingBand && audioSource.playing;
    stopPlayback();

    if (wasPlayingIt)
        return;

    const auto& buffer = *band.playbackBuffer;

    if (buffer.getNumSamples() == 0)
        return logLine ("ERROR: No audio buffer for band " + band.name);

    logLine ("  Buffer: " + juce::String (buffer.getNumSamples()) + " samples @ " + juce::String (sampleRate) + " Hz");

    {
        // The source only reads, so it needs no copy.
        const std::lock_guard lock (audioSource.lock);
        audioSource.buffer.setDataToReferTo (const_cast<float**> (buffer.getArrayOfReadPointers()), buffer.getNumChannels(), buffer.getNumSamples());
        audioSource.sourceSampleRate = sampleRate;
        audioSource.position = 0;
        audioSource.loaded = true;
    }

    playedBuffer = band.playbackBuffer;
    audioSource.playing = true;
    playingBand = index;
    logLine ("  Playback started for band: " + band.name);
}

void SpectralSeparateDialog::stopPlayback()
{
    if (std::exchange (playingBand, -1) < 0)
        return;

    logLine ("Stop playback");
    audioSource.playing = false;
}

//==============================================================================
void SpectralSeparateDialog::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (backgroundColour));

    g.setColour (juce::Colour (0xff252540));
    g.fillRect (0, 0, getWidth(), headerHeight);

    g.setColour (juce::Colours::white);
    g.setFont (16.0f);
    g.drawText (title, 15, 0, 200, headerHeight, juce::Justification::centredLeft);

    g.setColour (juce::Colour (Palette::panel));
    g.fillRect (0, 80, getWidth(), 60);
}

void SpectralSeparateDialog::resized()
{
    auto area = getLocalBounds().withTrimmedTop (headerHeight);
    waveformsTabButton.setBounds (185, 5, 80, 30);
    analysisTabButton.setBounds (275, 5, 70, 30);

    statusLabel.setBounds (area.removeFromBottom (50).removeFromTop (20));
    closeButton.setBounds (getWidth() - 85, getHeight() - 25, 70, 20);
    applyButton.setBounds (closeButton.getBounds().translated (-80, 0));
    analyzeButton.setBounds (applyButton.getBounds().translated (-80, 0));

    auto strip = area.removeFromTop (60).reduced (15, 5);
    crossoverTitleLabel.setBounds (strip.removeFromTop (18));
    const auto columnWidth = strip.getWidth() / (int) crossoverSliders.size();

    for (size_t i = 0; i < crossoverSliders.size(); ++i)
    {
        auto column = strip.removeFromLeft (columnWidth);
        crossoverLabels[i].setBounds (column.removeFromTop (14));
        crossoverSliders[i].setBounds (column.withTrimmedTop (2).withHeight (14));
    }

    waveformsTab->setBounds (area.reduced (5));
    analysisTab->setBounds (area.reduced (5));
}

} // namespace kv5

#include "variations/EngineLabPage.h"
#include "core/AppAccess.h"
#include "audio/AudioDeviceService.h"
#include "audio/AudioFormats.h"
#include "ui/DialogWindows.h"
#include "variations/VariationSettings.h"

namespace kv5
{

static constexpr int readAheadFrames = 65536;
static constexpr int windowButtonsHeight = 28, margin = 12;
static constexpr int headerHeight = 28, controlsHeight = 90, labelHeight = 18, sliderHeight = 24, rowGap = 6, panelWidth = 280;

EngineLabPage::EngineLabPage() : Component ("Engine Lab")
{
    addHeader();
    addControls();
    addChildComponent (simplePanel_);
    addAndMakeVisible (grid_);
    grid_.onPlayRequested_ = [this] (const juce::File& file) { playFile (file); };
    refreshPanelVisibility();

    player_.setSource (&transport_);

    if (auto* audio = AppAccess::service<AudioDeviceService> ("audio"))
        audio->addAudioCallback (&player_);

    binding_ = bindToAppState ({ "engineLab", 1, [this] (auto& tree) { writeState (tree); }, [this] (const auto& tree) { readState (tree); } });
}

EngineLabPage::~EngineLabPage()
{
    if (auto* audio = AppAccess::service<AudioDeviceService> ("audio"))
        audio->removeAudioCallback (&player_);

    stopPlayback();
    player_.setSource (nullptr);
}

void EngineLabPage::addHeader()
{
    titleLabel_.setFont (juce::Font (18.0f, juce::Font::bold));
    titleLabel_.setColour (juce::Label::textColourId, juce::Colours::cyan);
    fileLabel_.setColour (juce::Label::textColourId, juce::Colours::whitesmoke.withAlpha (0.8f));
    loadButton_.onClick = [this] { chooseFile(); };

    addAndMakeVisible (titleLabel_);
    addAndMakeVisible (loadButton_);
    addAndMakeVisible (fileLabel_);
}

void EngineLabPage::addControls()
{
    engineBox_.addItemList (EngineColorManager::getKeysForMenus(), 1);
    engineBox_.setSelectedItemIndex (0, juce::dontSendNotification);
    engineBox_.onChange = [this] { refreshPanelVisibility(); };
    addAndMakeVisible (engineBox_);

    const auto addSlider = [this] (juce::Slider& slider, juce::Label& label, juce::Range<double> range, double step, double value, int boxWidth)
    {
        slider.setTitle (label.getText());
        slider.setRange (range, step);
        slider.setValue (value);
        slider.setTextBoxStyle (juce::Slider::TextBoxLeft, false, boxWidth, 18);
        addAndMakeVisible (slider);
        addAndMakeVisible (label);
    };

    addSlider (countSlider_, countLabel_, { 1.0, 20.0 }, 1.0, 10.0, 50);
    addSlider (rateSlider_, rateLabel_, { 0.0, 1.0 }, 0.01, 0.8, 60);
    addSlider (strengthSlider_, strengthLabel_, { 0.0, 1.0 }, 0.01, 0.3, 60);

    preserveToggle_.setToggleState (true, juce::dontSendNotification);
    addAndMakeVisible (preserveToggle_);

    generateButton_.onClick = [this] { onGenerate(); };
    addAndMakeVisible (generateButton_);
}

//==============================================================================
void EngineLabPage::paint (juce::Graphics& g)
{
    g.setGradientFill (juce::ColourGradient::vertical (juce::Colour (0xff2a2a2a), juce::Colour (0xff0d0d0d), getLocalBounds()));
    g.fillAll();
}

void EngineLabPage::resized()
{
    auto area = getLocalBounds().reduced (margin).withTop (windowButtonsHeight);

    auto header = area.removeFromTop (headerHeight);
    titleLabel_.setBounds (header.removeFromLeft (240));
    loadButton_.setBounds (header.removeFromLeft (120));
    fileLabel_.setBounds (header);

    layOutControls (area.removeFromTop (controlsHeight));

    if (simplePanel_.isVisible())
        simplePanel_.setBounds (area.removeFromLeft (panelWidth).reduced (4));

    grid_.setBounds (area);
}

void EngineLabPage::visibilityChanged()
{
    if (! isVisible())
        stopPlayback();
}

void EngineLabPage::layOutControls (juce::Rectangle<int> row)
{
    const auto stack = [] (juce::Rectangle<int>& column, juce::Label& label, juce::Slider& slider)
    {
        label.setBounds (column.removeFromTop (labelHeight));
        slider.setBounds (column.removeFromTop (sliderHeight));
        column.removeFromTop (rowGap);
    };

    auto engineColumn = row.removeFromLeft (220);
    engineBox_.setBounds (engineColumn.removeFromTop (26));
    preserveToggle_.setBounds (engineColumn.withTrimmedTop (rowGap).removeFromTop (24));

    auto mutationColumn = row.removeFromLeft (260);
    stack (mutationColumn, rateLabel_, rateSlider_);
    stack (mutationColumn, strengthLabel_, strengthSlider_);

    stack (row, countLabel_, countSlider_);
    generateButton_.setBounds (row.removeFromTop (28));
}

void EngineLabPage::refreshPanelVisibility()
{
    simplePanel_.setVisible (engineBox_.getText() == "simple");
    resized();
}

void EngineLabPage::showMessage (juce::MessageBoxIconType icon, const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (icon, "Engine Lab", text);
}

//==============================================================================
void EngineLabPage::chooseFile()
{
    chooser_ = makeFileChooser ("Choose audio file", juce::File(), inEitherCase ("*.wav;*.aif;*.aiff;*.mp3;*.flac;*.ogg"));
    openFileChooser (*chooser_, juce::FileBrowserComponent::openMode | juce::FileBrowserComponent::canSelectFiles,
                     [this] (const juce::FileChooser& chooser) { setCurrentFile (chooser.getResult()); });
}

void EngineLabPage::setCurrentFile (const juce::File& file)
{
    if (! file.existsAsFile())
        return;

    currentFile_ = file;
    fileLabel_.setText (file.getFileName(), juce::dontSendNotification);
}

void EngineLabPage::onGenerate()
{
    if (! currentFile_.existsAsFile())
    {
        showMessage (juce::MessageBoxIconType::InfoIcon, "Please load an audio file first.");
        return;
    }

    const auto engineKey = engineBox_.getText();
    VariationSettings { engineKey, rateSlider_.getValue(), strengthSlider_.getValue(), preserveToggle_.getToggleState(), {} }.announce();

    const VariationManager::VariationRequest request { 0, currentFile_, EngineColorManager::typeOf (engineKey), (int) countSlider_.getValue(),
                                                       engineKey == "simple" ? simplePanel_.getOverrides() : juce::NamedValueSet() };
    stopPlayback();
    grid_.clear();
    grid_.showLoading (request.count);

    const SafePointer<EngineLabPage> page (this);

    variationManager_.generateVariationsAsync (
        request,
        [page, sample = currentFile_] (const auto& result)
        {
            if (page != nullptr)
                page.getComponent()->showResult (result, sample);
        },
        [page] (int current, int total)
        {
            if (page != nullptr)
                page.getComponent()->grid_.setProgress (current, total);
        });
}

void EngineLabPage::showResult (const VariationManager::VariationResult& result, const juce::File& sample)
{
    grid_.setFiles (result.files, result.engine, sample);

    if (! result.success)
        showMessage (juce::MessageBoxIconType::WarningIcon, result.message);
}

//==============================================================================
void EngineLabPage::playFile (const juce::File& file)
{
    if (! file.existsAsFile())
        return;

    const auto wasPlaying = isPlaying() && file == playedFile_;
    stopPlayback();

    auto reader = wasPlaying ? nullptr : openAudioFile (file);

    if (reader == nullptr)
        return;

    const auto sampleRate = reader->sampleRate;
    readerSource_ = std::make_unique<juce::AudioFormatReaderSource> (reader.release(), true);
    readingThread_.startThread();
    transport_.setSource (readerSource_.get(), readAheadFrames, &readingThread_, sampleRate);
    transport_.start();
    playedFile_ = file;
}

void EngineLabPage::stopPlayback()
{
    // Not the transport's stop(): that waits for the device's next block, a whole second where there is no device.
    transport_.setSource (nullptr);
    readerSource_.reset();
}

//==============================================================================
void EngineLabPage::writeState (juce::ValueTree& tree) const
{
    tree.setProperty ("file", currentFile_.getFullPathName(), nullptr);
    tree.setProperty ("engine", engineBox_.getText(), nullptr);
}

void EngineLabPage::readState (const juce::ValueTree& tree)
{
    if (const auto path = tree["file"].toString(); juce::File::isAbsolutePath (path))
        playFile (path);

    if (const auto index = EngineColorManager::getKeysForMenus().indexOf (tree["engine"].toString()); index >= 0)
    {
        engineBox_.setSelectedItemIndex (index, juce::dontSendNotification);
        refreshPanelVisibility();
    }
}

} // namespace kv5

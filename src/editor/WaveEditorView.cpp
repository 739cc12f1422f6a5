#include "editor/WaveEditorView.h"
#include "core/TaggedLog.h"
#include "editor/ColourTools.h"
#include "editor/EditorOutput.h"
#include "editor/EditorSample.h"
#include "editor/MainComponent.h"
#include "ui/Artwork.h"
#include "ui/MinimisedWindow.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[WaveEditorView] " }, logFailure { "❌ [WaveEditorView] " };

constexpr int backdropHz = 30, footerHeight = 40, footerMargin = 10, homeWidth = 100, homeHeight = 28, editorMargin = 4;
constexpr double maxSecondsToRunOut = 5.0;
const juce::Colour backgroundBottom { 0xff161b22 };
} // namespace

/** In this order, because the output and the shell use the source until they are gone. */
struct WaveEditorView::Editor
{
    explicit Editor (juce::Component& page) : colourTools (page) { shell.setBufferSource (source); }

    FileVersion sampleVersion;
    kv4juce::BufferSource source;
    kv4juce::MainComponent shell;
    EditorOutput output { source };
    ColourTools colourTools;
};

WaveEditorView::WaveEditorView()
{
    setOpaque (true);

    homeButton_.onClick = [this] { goHome(); };
    addAndMakeVisible (homeButton_);

    notice_.setColour (juce::Label::textColourId, juce::Colours::whitesmoke);
    addAndMakeVisible (notice_);
}

WaveEditorView::~WaveEditorView() = default;

void WaveEditorView::ensureEditor()
{
    if (editor_ != nullptr)
        return;

    editor_ = std::make_unique<Editor> (*this);
    editor_->shell.onNotice = [this] (const juce::String& text) { showNotice (text); };
    editor_->shell.onApplyEdits = [this] (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)
    {
        // An edit of what another program has replaced since would hide the new sound. Its settings are stored, and fit that too.
        if (const auto present = FileVersion::of (samplePath); present.exists() && present != editor_->sampleVersion)
            open (samplePath, sampleIndex, "This sample has changed and was loaded again, with your edits.");
        else
            juce::NullCheckedInvocation::invoke (onEditorClosed, edited, samplePath, sampleIndex);
    };

    addAndMakeVisible (editor_->shell);
    resized();
}

//==============================================================================
void WaveEditorView::openFile (const juce::File& file)
{
    open (file, {});
}

void WaveEditorView::openFileWithSampleInfo (const juce::File& file, int sampleIndex)
{
    open (file, sampleIndex);
}

void WaveEditorView::open (const juce::File& file, std::optional<int> sampleIndex, const juce::String& reason)
{
    logLine ("openFile called: " + file.getFullPathName());
    ensureEditor();
    editor_->shell.dropWaitingAction();
    shouldPlayWhenLoaded_ = reason.isEmpty();
    setLoading (true);
    showNotice ("Loading " + file.getFileName() + "...");

    fileReader_.replace ([this, file, sampleIndex, reason] (const Worker::Job& job)
                         {
                             job.post ([this, file, sampleIndex, reason, sample = kv4juce::EditorSample::read (file, job.stopCheck())]
                                       {
                                           // What can't be loaded again stays out of view, and HOME only goes back.
                                           if (sample != nullptr || reason.isEmpty())
                                               setLoading (false);

                                           showNotice (reason);

                                           if (sample != nullptr)
                                               showSample (file, std::move (*sample), sampleIndex);
                                           else
                                               refuse (file);
                                       });
                         });
}

/** The sample before is out of view meanwhile, so that nobody edits it by mistake. */
void WaveEditorView::setLoading (bool isLoading)
{
    isLoading_ = isLoading;
    editor_->shell.setVisible (! isLoading);
    showNotice ({});
}

void WaveEditorView::showSample (const juce::File& file, kv4juce::EditorSample sample, std::optional<int> sampleIndex)
{
    auto& shell = editor_->shell;

    logLine ("Reset fade/trim state for new file");
    editor_->sampleVersion = sample.version;
    editor_->source.playing = false;
    editor_->output.prepareFor (file.getFileName(), sample.sampleRate);

    logLine ("loadStereoAudio: channels=" + juce::String (sample.audio.getNumChannels()) + " samples=" + juce::String (sample.audio.getNumSamples())
             + " sr=" + juce::String ((int) sample.sampleRate) + " editorVisible=" + (shell.isVisible() ? "YES" : "NO") + " editorBounds=" + shell.getBounds().toString());
    shell.loadSample (std::move (sample.audio), sample.sampleRate, std::move (sample.envelope));

    if (sampleIndex.has_value())
        shell.setSampleInfo (file.getFullPathName(), *sampleIndex);

    if (shouldPlayWhenLoaded_)
        shell.playWhenRendered();
}

void WaveEditorView::refuse (const juce::File& file)
{
    logFailure ((file.existsAsFile() ? "Cannot create reader for file (unsupported format?): " : "File does not exist: ") + file.getFullPathName());
    showNotice ("Could not open " + file.getFileName() + ": it is missing, damaged or too long for the memory that is left");
}

void WaveEditorView::showNotice (const juce::String& text)
{
    notice_.setText (text, juce::dontSendNotification);
}

void WaveEditorView::goHome()
{
    logLine ("Back button clicked");

    if (editor_ != nullptr && ! isLoading_ && onEditorClosed != nullptr)
        editor_->shell.applyEditsAndReturn();
    else
        juce::NullCheckedInvocation::invoke (onBack);
}

//==============================================================================
void WaveEditorView::visibilityChanged()
{
    if (! isVisible())
    {
        stopTimer();
        return quieten();
    }

    ensureEditor();
    ensureBackdropLoaded();
    startTimerHz (backdropHz);
}

/** A hit may ring out on the next page, but nobody could stop a loop or a song from there. */
void WaveEditorView::quieten()
{
    shouldPlayWhenLoaded_ = false;
    showNotice ({});

    if (editor_ == nullptr)
        return;

    editor_->shell.dropWaitingAction();

    if (auto& source = editor_->source; source.looping || source.getSecondsLeft() > maxSecondsToRunOut)
        source.playing = false;
}

void WaveEditorView::ensureBackdropLoaded()
{
    if (! backdrop_.isValid())
        backdrop_ = DriftingBackdrop (findBackdropImage());
}

void WaveEditorView::timerCallback()
{
    if (isInMinimisedWindow (*this))
        return;

    const auto anchor = backdrop_.getDrift();
    backdrop_.advance();

    // The picture stands on whole pixels, and not every tick reaches the next.
    if ((int) anchor.x == (int) backdrop_.getDrift().x && (int) anchor.y == (int) backdrop_.getDrift().y)
        return;

    juce::RectangleList<int> uncovered (getLocalBounds());

    if (editor_ != nullptr && editor_->shell.isVisible())
    {
        const auto& viewer = editor_->shell.getWaveformSection().getViewer();
        uncovered.subtract (getLocalArea (&viewer, viewer.getLocalBounds())); // it fills all of that
    }

    for (const auto& area : uncovered)
        repaint (area);
}

void WaveEditorView::paint (juce::Graphics& g)
{
    const auto hasPicture = backdrop_.isValid();

    backdrop_.paint (g);
    g.setGradientFill (juce::ColourGradient::vertical (juce::Colours::black.withAlpha (hasPicture ? 0.2f : 1.0f),
                                                       backgroundBottom.withAlpha (hasPicture ? 0.5f : 1.0f), getLocalBounds()));
    g.fillAll();
}

void WaveEditorView::resized()
{
    auto area = getLocalBounds();
    auto footer = area.removeFromBottom (footerHeight);
    const auto homeLeft = getWidth() >= homeWidth + 2 * footerMargin ? footerMargin : (getWidth() - homeWidth) / 2;

    homeButton_.setBounds (homeLeft, footer.getY() + (footer.getHeight() - homeHeight) / 2, homeWidth, homeHeight);
    notice_.setBounds (footer.withTrimmedLeft (homeButton_.getRight()).reduced (footerMargin, 0));

    if (editor_ != nullptr)
        editor_->shell.setBounds (area.reduced (editorMargin));
}

} // namespace kv5

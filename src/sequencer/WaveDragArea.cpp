#include "sequencer/WaveDragArea.h"

#include "audio/AudioFileIO.h"
#include "core/ErrorText.h"
#include "core/SafeFiles.h"
#include "core/Text.h"
#include "sequencer/OncePerSecond.h"
#include "sequencer/PatternRender.h"
#include "ui/DialogWindows.h"

namespace kv5
{
namespace
{
    constexpr int progressIntervalMs = 50;
    constexpr float renderShareOfProgress = 0.8f;

    enum MenuItem
    {
        saveAsItem = 1,
        renderAgainItem
    };

    bool copySafely (const juce::File& source, const juce::File& target)
    {
        const juce::TemporaryFile copy (target);
        return copyCompletely (source, copy.getFile()) && ! target.isDirectory()
               && copy.overwriteTargetFileWithTemporary();
    }
} // namespace

WaveDragArea::WaveDragArea() : DragOutArea ({ "[WaveDragArea] " }, "WAV")
{
    logLine ("=== CONSTRUCTOR ===");
}

WaveDragArea::~WaveDragArea()
{
    logLine ("=== DESTRUCTOR ===");
    stopTimer();
}

void WaveDragArea::setHasContent (bool hasContent)
{
    logLine ("setHasContent: " + trueOrFalse (hasContent));
    hasContent_ = hasContent;
    repaint();
}

bool WaveDragArea::canRender() const
{
    const auto result = onCanRender ? onCanRender() : hasContent_;

    if (static OncePerSecond diagnostics; diagnostics.isDue())
        logLine ("canRender: hasCallback=" + yesOrNo (onCanRender != nullptr) + ", hasContent_=" + yesOrNo (hasContent_) + ", result=" + yesOrNo (result));

    return result;
}

void WaveDragArea::invalidate()
{
    logLine ("invalidate - clearing prepared file");

    if (state_ == State::Rendering)
        return;

    fileReady_ = false;
    prepared_.reset();
    state_ = State::Idle;
    repaint();
}

//==============================================================================
void WaveDragArea::startPreparing()
{
    if (state_ == State::Rendering)
        return logLine ("Already preparing, ignoring");

    if (! onRenderPattern)
        return logLine ("No render callback set!");

    if (onCanRender && ! onCanRender())
        return;

    if (onBeforeRender)
        onBeforeRender();

    state_ = State::Rendering;
    progress_ = 0.0f;
    startTimer (progressIntervalMs);
    repaint();

    worker_.add ([this, render = onRenderPattern] (const Worker::Job& job)
                 {
                     PreparedFile file;

                     try
                     {
                         if (! job.shouldStop())
                             file = renderAndPrepareWavFile (render);
                     }
                     catch (const std::exception& error)
                     {
                         logLine ("ERROR: " + describeError (error));
                     }
                     catch (...)
                     {
                         logLine ("ERROR: Unknown exception");
                     }

                     job.post ([this, file] { onPrepareComplete (file); });
                 });
}

WaveDragArea::PreparedFile WaveDragArea::renderAndPrepareWavFile (const decltype (onRenderPattern)& render)
{
    logLine ("=== renderAndPrepareWavFile START ===");

    auto sampleRate = 44100.0;
    const auto audio = render (sampleRate, [this] (float done) { progress_ = renderShareOfProgress * done; });

    if (audio == nullptr || audio->getNumSamples() == 0)
    {
        logLine ("ERROR: Render returned empty buffer");
        return {};
    }

    logLine ("Render complete: " + juce::String (audio->getNumSamples()) + " samples, " + juce::String (audio->getNumChannels()) + " channels, "
             + juce::String (sampleRate) + " Hz");
    keepFromClipping (*audio);
    progress_ = renderShareOfProgress;

    const auto file = nextFreeFile (juce::File::getSpecialLocation (juce::File::tempDirectory),
                                    "kv5_pattern_" + juce::String (juce::Time::currentTimeMillis()), "wav");
    logLine ("Writing to: " + file.getFullPathName());
    progress_ = 0.9f;
    auto prepared = std::make_shared<juce::TemporaryFile> (juce::File(), file);

    if (! writeWav (file, *audio, 0, audio->getNumSamples(), sampleRate, 16, audio->getNumChannels()))
    {
        logLine ("ERROR: Write failed");
        return {};
    }

    progress_ = 1.0f;
    logLine ("=== renderAndPrepareWavFile COMPLETE ===");
    logLine ("File size: " + juce::String (file.getSize() / 1024) + " KB");
    return prepared;
}

void WaveDragArea::onPrepareComplete (const PreparedFile& file)
{
    const auto success = file != nullptr;
    logLine ("onPrepareComplete - success: " + trueOrFalse (success));
    stopTimer();

    prepared_ = file;
    fileReady_ = getPreparedFile().existsAsFile();
    state_ = success ? State::Ready : State::Idle;
    logLine (success ? "File ready for drag: " + getPreparedFile().getFullPathName() : "Render/preparation failed");

    progress_ = 0.0f;
    repaint();
}

//==============================================================================
void WaveDragArea::mouseDown (const juce::MouseEvent& event)
{
    const auto mayRender = canRender();
    logLine ("mouseDown - state: " + juce::String ((int) state_) + ", canRender: " + trueOrFalse (mayRender));
    DragOutArea::mouseDown (event);

    if (event.mods.isPopupMenu() || event.mods.isCtrlDown())
    {
        if (isReadyToDrag())
            showContextMenu();
    }
    else if (state_ == State::Idle && mayRender)
    {
        logLine ("Starting render...");
        startPreparing();
    }
}

void WaveDragArea::mouseDrag (const juce::MouseEvent& event)
{
    if (isReadyToDrag())
        dragOut (event, getPreparedFile());
}

void WaveDragArea::showContextMenu()
{
    logLine ("showContextMenu");

    juce::PopupMenu menu;
    menu.addItem (saveAsItem, "Save As...");
    menu.addSeparator();
    menu.addItem (renderAgainItem, "Re-render", canRender());
    menu.showMenuAsync ({}, [area = SafePointer (this)] (int itemId)
                        {
                            if (area != nullptr)
                                area->handleMenuResult (itemId);
                        });
}

void WaveDragArea::handleMenuResult (int itemId)
{
    if (itemId == saveAsItem)
    {
        saveAs();
    }
    else if (itemId == renderAgainItem)
    {
        invalidate();

        if (canRender())
            startPreparing();
    }
}

//==============================================================================
void WaveDragArea::saveAs()
{
    logLine ("saveAs");

    if (! fileReady_)
        return logLine ("No file to save");

    if (! getPreparedFile().existsAsFile())
        return logLine ("Source file not found: " + getPreparedFile().getFullPathName());

    using Browser = juce::FileBrowserComponent;
    const auto proposal = juce::File::getSpecialLocation (juce::File::userDocumentsDirectory).getChildFile ("pattern_render.wav");

    chooser_ = makeFileChooser ("Save Pattern as Wave", proposal, "*.wav");
    openFileChooser (*chooser_, Browser::saveMode | Browser::canSelectFiles | Browser::warnAboutOverwriting,
                     [area = SafePointer (this), source = prepared_] (const juce::FileChooser& chooser)
                     {
                         if (area != nullptr && chooser.getResult() != juce::File())
                             area->confirmAndSave (source, chooser.getResult());
                     });
}

void WaveDragArea::savePreparedFileTo (const juce::File& chosen)
{
    if (fileReady_)
        confirmAndSave (prepared_, chosen);
}

void WaveDragArea::confirmAndSave (const PreparedFile& source, const juce::File& chosen)
{
    logLine ("Saving to: " + chosen.getFullPathName());
    const auto target = chosen.hasFileExtension ("wav") ? chosen : chosen.withFileExtension ("wav");

    if (target == chosen || ! target.exists())
        return save (source, target);

    // The save dialog has asked about another name.
    juce::AlertWindow::showAsync (juce::MessageBoxOptions()
                                      .withIconType (juce::MessageBoxIconType::WarningIcon)
                                      .withTitle ("Replace File?")
                                      .withMessage (target.getFileName().quoted() + " already exists. Do you want to replace it?")
                                      .withButton ("OK")
                                      .withButton ("Cancel"),
                                  [area = SafePointer (this), source, target] (int answer)
                                  {
                                      if (area != nullptr && answer == 1)
                                          area->save (source, target);
                                  });
}

void WaveDragArea::save (const PreparedFile& source, const juce::File& target)
{
    worker_.add ([this, source, target] (const Worker::Job& job)
                 {
                     if (copySafely (source->getFile(), target))
                         return logLine ("Save successful");

                     logLine ("Save failed!");
                     job.post ([this, target]
                               {
                                   if (isShowing())
                                       juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, "Save Failed",
                                                                               "Could not write " + target.getFullPathName());
                               });
                 });
}

//==============================================================================
DragOutArea::Look WaveDragArea::getLook() const
{
    auto look = Look::available ("Drag Wave");

    if (state_ == State::Rendering)
    {
        look.label = "Rendering...";
        look.progress = progress_.load();
        look.reactsToHover = canRender();
    }
    else if (state_ == State::Ready)
    {
        look.background = juce::Colour (0xff1a2e1a);
        look.icon = juce::Colour (0xff00ff88);
        look.border = look.icon.withAlpha (0.6f);
    }
    else if (canRender())
    {
        look.border = look.border.withAlpha (0.4f);
        look.icon = look.icon.withAlpha (0.6f);
        look.text = look.text.withAlpha (0.7f);
    }
    else
    {
        look = Look::unavailable (look.label);
    }

    return look;
}

void WaveDragArea::drawIcon (juce::Graphics& g, juce::Rectangle<float> square) const
{
    const auto pointAt = [&] (int index)
    {
        const auto angle = juce::degreesToRadians (15.0f * (float) index);
        return square.getRelativePoint (0.1f + (float) index / 15.0f, 0.5f + 0.3f * std::sin (angle) * std::sin (4.0f * angle));
    };

    juce::Path wave;
    wave.startNewSubPath (pointAt (0));

    for (int index = 1; index <= 12; ++index)
        wave.lineTo (pointAt (index));

    g.strokePath (wave, juce::PathStrokeType (1.5f));
}

} // namespace kv5

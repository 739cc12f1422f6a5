#include "sequencer/learn/PatternPreviewDialog.h"

#include "classification/dialogs/SpectralSeparateDialog.h"

namespace kv5
{

static constexpr int beatsPerBar = 4;

void PatternPreviewDialog::setViewMode (ViewMode mode)
{
    constexpr juce::uint32 offColour = 0xff405060, onColour = 0xff4488aa;

    for (auto* button : { &waveformViewButton_, &spectralViewButton_ })
    {
        const auto isOn = (button == &spectralViewButton_) == (mode == ViewMode::Spectral);
        button->setToggleState (isOn, juce::dontSendNotification);

        // The program's look takes the first colour in either state.
        for (const auto colourId : { juce::TextButton::buttonColourId, juce::TextButton::buttonOnColourId })
            button->setColour (colourId, juce::Colour (isOn ? onColour : offColour));
    }

    content_.setViewMode (mode);
}

void PatternPreviewDialog::openBandSplitter()
{
    if (sound_.isEmpty())
        return;

    logLine ("Opening Spectral Separate dialog");
    logLine ("  Bars: " + juce::String (numBars_) + ", BeatsPerBar: " + juce::String (beatsPerBar));

    showSpectralSeparateDialog (this, sound_.audio, sound_.sampleRate, numBars_, beatsPerBar,
                                [self = SafePointer<PatternPreviewDialog> (this)] (const auto& patterns, const auto& names)
                                {
                                    juce::MessageManager::callAsync ([self, patterns, names]
                                                                     {
                                                                         if (self != nullptr)
                                                                             self->applySpectralSeparationResult (patterns, names);
                                                                     });
                                });
}

void PatternPreviewDialog::applySpectralSeparationResult (const std::vector<std::vector<bool>>& patterns, const std::vector<std::string>& names)
{
    logLine ("=== APPLYING SPECTRAL SEPARATION RESULT ===");
    logLine ("Received " + juce::String (patterns.size()) + " band patterns");

    if (! patterns.empty() && (int) patterns.front().size() != grid_.gridSize)
        returnToSixteenths();

    grid_.takeBands (patterns, names, CustomCategoryManager::getInstance().getCategories());
    rebuildSaveToggles (true);
    rebuildHitMarkers();
    updateInfoLabel();

    logLine ("Spectral separation applied successfully!");
    rowsChanged();
}

} // namespace kv5

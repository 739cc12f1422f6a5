#pragma once

#include "core/AppState.h"
#include "variations/SimpleParameterPanel.h"
#include "variations/VariationExpansionGrid.h"
#include "variations/VariationManager.h"

namespace kv5
{

/** Runs any variation engine on a file of the user's choice, by the same road as the sample browser.

    Its mutation settings and its engine hold for all pages from the next "Generate" on, until the program ends.
*/
class EngineLabPage : public juce::Component
{
public:
    EngineLabPage();
    ~EngineLabPage() override;

    /** Makes it the file that "Generate" works on, unless it doesn't exist. */
    void setCurrentFile (const juce::File& file);

    /** Stops the file instead when it is the one that plays. */
    void playFile (const juce::File& file);
    bool isPlaying() const noexcept { return transport_.isPlaying(); }

    void paint (juce::Graphics& g) override;
    void resized() override;
    void visibilityChanged() override;

protected:
    virtual void showMessage (juce::MessageBoxIconType icon, const juce::String& text);

private:
    void addHeader();
    void addControls();
    void layOutControls (juce::Rectangle<int> row);
    void refreshPanelVisibility();

    void chooseFile();
    void onGenerate();
    void showResult (const VariationManager::VariationResult& result, const juce::File& sample);
    void stopPlayback();

    void writeState (juce::ValueTree& tree) const;
    void readState (const juce::ValueTree& tree);

    juce::Label titleLabel_ { {}, "Engine Lab (Debug)" }, fileLabel_ { {}, "No file loaded" };
    juce::TextButton loadButton_ { "Load Audio" }, generateButton_ { "Generate" };
    juce::ComboBox engineBox_;
    juce::Label countLabel_ { {}, "Count" }, rateLabel_ { {}, "Mutation Rate" }, strengthLabel_ { {}, "Mutation Strength" };
    juce::Slider countSlider_, rateSlider_, strengthSlider_;
    juce::ToggleButton preserveToggle_ { "Preserve ADSR" };
    SimpleParameterPanel simplePanel_;
    VariationExpansionGrid grid_;
    std::unique_ptr<juce::FileChooser> chooser_;

    juce::TimeSliceThread readingThread_ { "EngineLabPlayback" }; ///< Keeps the disk away from the audio thread.
    std::unique_ptr<juce::AudioFormatReaderSource> readerSource_;
    juce::AudioTransportSource transport_;
    juce::AudioSourcePlayer player_;

    juce::File currentFile_, playedFile_;
    VariationManager variationManager_;
    std::unique_ptr<ScopedStateBinding> binding_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (EngineLabPage)
};

} // namespace kv5

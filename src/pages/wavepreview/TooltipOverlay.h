#pragma once

#include "core/JsonStoreFile.h"
#include "pages/wavepreview/PreparationStep.h"

namespace kv5
{

/** The step guide: a bubble that points down at the controls of a step. Remembers what was read, and in which language. */
class TooltipOverlay : public juce::Component
{
public:
    static constexpr int preferredWidth = 460, preferredHeight = 170;

    TooltipOverlay();

    static juce::File getSettingsFile();

    void show (PreparationStep newStep);

    /** Hides itself for a step that the user has read about. */
    void showIfUnseen (PreparationStep newStep);

    void paint (juce::Graphics&) override;
    void resized() override;
    bool hitTest (int x, int y) override;

private:
    void showTexts();
    void save();

    JsonStoreFile store { getSettingsFile() };
    juce::StringArray seen;
    bool spanish = false;
    PreparationStep step = PreparationStep::length;

    juce::Label text;
    juce::TextButton languageButton, okButton { "OK" };

    JUCE_DECLARE_NON_COPYABLE (TooltipOverlay)
};

} // namespace kv5

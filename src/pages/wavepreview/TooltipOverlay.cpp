#include "pages/wavepreview/TooltipOverlay.h"

#include "core/DataPaths.h"
#include "core/EventBus.h"
#include "core/Text.h"
#include "pages/wavepreview/WavePreviewLook.h"
#include "ui/FocusOutline.h"

namespace kv5
{

namespace
{
struct Tip
{
    const char *key, *english, *spanish;
};

constexpr Tip tips[numPreparationSteps] {
    { "1", "Drag over the waveform to choose the part you want, or press Select All.",
      "Arrastra sobre la onda para elegir la parte que quieres, o pulsa Select All." },
    { "2", "Check the BPM and drag the grid until the lines meet the beats.",
      "Revisa el BPM y arrastra la grilla hasta que coincida con los golpes." },
    { "2.5", "Clean the sound with Gate, Comp and Limit before slicing.",
      "Limpia el sonido con Gate, Comp y Limit antes de cortar." },
    { "3", "Choose how to slice, click a slice to hear it, then press PROCESS.",
      "Elige cómo cortar, pulsa un corte para oírlo y luego PROCESS." },
};

constexpr int arrowHeight = 72; // reaches across the row between waveform and controls
} // namespace

TooltipOverlay::TooltipOverlay()
{
    store.load ([this] (const juce::var& root)
                {
                    if (const auto* keys = root["seen"].getArray())
                        for (const auto& key : *keys)
                            seen.addIfNotAlreadyThere (key.toString());

                    spanish = root["spanish"];
                    return root.getDynamicObject() != nullptr;
                });

    text.setFont (16.0f);
    text.setBorderSize ({});
    text.setJustificationType (juce::Justification::topLeft);
    text.setMinimumHorizontalScale (1.0f);
    addAndMakeVisible (text);

    languageButton.onClick = [this]
    {
        spanish = ! spanish;
        showTexts();
        save();
    };

    okButton.onClick = [this]
    {
        seen.addIfNotAlreadyThere (tips[(size_t) step].key);
        setVisible (false);
        save();
    };

    WavePreviewLook::makePrimary (okButton);

    for (auto* button : { &languageButton, &okButton })
    {
        outlineKeyboardFocus (*button);
        addAndMakeVisible (button);
    }
}

juce::File TooltipOverlay::getSettingsFile()
{
    return DataPaths::getUserDataDirectory().getChildFile ("tooltip_settings.json");
}

void TooltipOverlay::show (PreparationStep newStep)
{
    step = newStep;
    showTexts();
    setVisible (true);
}

void TooltipOverlay::showIfUnseen (PreparationStep newStep)
{
    if (seen.contains (tips[(size_t) newStep].key))
        setVisible (false);
    else
        show (newStep);
}

void TooltipOverlay::showTexts()
{
    const auto& tip = tips[(size_t) step];
    text.setText (utf8 (spanish ? tip.spanish : tip.english), juce::dontSendNotification);
    languageButton.setButtonText (spanish ? "EN" : "ES");
}

void TooltipOverlay::save()
{
    if (! store.save (makePayload ({ { "seen", seen }, { "spanish", spanish } })))
        juce::Logger::writeToLog ("[WavePreviewPage] Could not save " + store.getFile().getFullPathName());
}

void TooltipOverlay::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds().toFloat().reduced (1.0f);

    juce::Path bubble;
    bubble.addBubble (bounds.withTrimmedBottom (arrowHeight), bounds.expanded (1.0f), bounds.getRelativePoint (0.5f, 1.0f), WavePreviewLook::cardCorner, 12.0f);

    g.setColour (WavePreviewLook::card.brighter (0.05f));
    g.fillPath (bubble);
    g.setColour (WavePreviewLook::accent);
    g.strokePath (bubble, juce::PathStrokeType (1.5f));
}

bool TooltipOverlay::hitTest (int, int y)
{
    return y < getHeight() - arrowHeight;
}

void TooltipOverlay::resized()
{
    auto area = getLocalBounds().withTrimmedBottom (arrowHeight).reduced (16, 12);
    auto buttons = area.removeFromBottom (26);

    okButton.setBounds (buttons.removeFromRight (64));
    languageButton.setBounds (buttons.withTrimmedRight (6).removeFromRight (44));
    text.setBounds (area);
}

} // namespace kv5

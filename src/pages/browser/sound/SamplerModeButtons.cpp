#include "pages/browser/sound/SamplerModeButtons.h"
#include "audio/MidiMappingService.h"
#include "pages/browser/BrowserColours.h"

namespace kv5
{

static constexpr struct
{
    std::atomic<bool> MidiMappingService::*flag;
    const char *nameWhenOff, *nameWhenOn, *tooltip;
} modes[] = {
    { &MidiMappingService::mono, "POLY", "MONO", "Toggle polyphonic / monophonic MIDI triggering" },
    { &MidiMappingService::sampleGate, "S:1SH", "S:GAT", "Sample trigger: One-shot (S:1SH) or Gate-mode (S:GAT)" },
    { &MidiMappingService::loopGate, "L:1SH", "L:GAT", "Loop trigger: One-shot (L:1SH) or Gate-mode (L:GAT)" },
};

SamplerModeButtons::SamplerModeButtons()
{
    setInterceptsMouseClicks (false, true);

    for (size_t mode = 0; mode < buttons_.size(); ++mode)
    {
        auto& button = buttons_[mode];
        button.setButtonText (modes[mode].nameWhenOff);
        button.setTooltip (modes[mode].tooltip);
        button.onClick = [this, mode] { flip (mode); };
        BrowserColours::triggerButton.applyTo (button);
        addAndMakeVisible (button);
    }
}

void SamplerModeButtons::setSampler (MidiMappingService* sampler)
{
    sampler_ = sampler;
}

void SamplerModeButtons::showModes()
{
    if (sampler_ != nullptr)
        for (size_t mode = 0; mode < buttons_.size(); ++mode)
            buttons_[mode].setButtonText (sampler_->*modes[mode].flag ? modes[mode].nameWhenOn : modes[mode].nameWhenOff);
}

void SamplerModeButtons::flip (size_t mode)
{
    if (sampler_ == nullptr)
        return;

    auto& flag = sampler_->*modes[mode].flag;
    flag = ! flag;

    // No note-off ends a loop any more, so one that is held now would never end.
    if (&flag == &sampler_->loopGate && ! flag)
        sampler_->stopLoopingNotes();

    showModes();
}

void SamplerModeButtons::resized()
{
    auto row = getLocalBounds();

    for (auto& button : buttons_)
    {
        button.setBounds (row.removeFromLeft (buttonWidth));
        row.removeFromLeft (gap);
    }
}

} // namespace kv5

#include "sequencer/VolumeKnobButton.h"

#include "sequencer/SequencerGrid.h"

namespace kv5
{
namespace
{
    constexpr float dbPerPixel = 0.3f;
    constexpr float minDb = SequencerRow::minVolumeDb, maxDb = SequencerRow::maxVolumeDb;
} // namespace

VolumeKnobButton::VolumeKnobButton (float volumeDb) : volumeDb_ (volumeDb)
{
    setRepaintsOnMouseActivity (true);
    setTooltip ("Drag up/down to adjust preview volume");
}

void VolumeKnobButton::mouseDown (const juce::MouseEvent& event)
{
    dragging_ = true;
    dragStartY_ = event.y;
    dragStartDb_ = volumeDb_;
    showValue();
}

void VolumeKnobButton::mouseDrag (const juce::MouseEvent& event)
{
    if (! dragging_)
        return;

    volumeDb_ = juce::jlimit (minDb, maxDb, dragStartDb_ + (float) (dragStartY_ - event.y) * dbPerPixel);
    juce::NullCheckedInvocation::invoke (onValueChange, volumeDb_);
    showValue();
}

void VolumeKnobButton::mouseUp (const juce::MouseEvent&)
{
    dragging_ = false;
    valueLabel_.reset();
    repaint();
}

void VolumeKnobButton::showValue()
{
    repaint();
    auto* parent = getParentComponent();

    if (parent == nullptr)
        return;

    if (valueLabel_ == nullptr)
    {
        valueLabel_ = std::make_unique<juce::Label>();
        valueLabel_->setJustificationType (juce::Justification::centred);
        valueLabel_->setColour (juce::Label::backgroundColourId, juce::Colour (0xe0000000));
        valueLabel_->setColour (juce::Label::textColourId, juce::Colours::cyan);
        valueLabel_->setFont (juce::Font (12.0f, juce::Font::bold));
        valueLabel_->setBounds (juce::Rectangle (getX() - 10, getY() - 26, 60, 22).constrainedWithin (parent->getLocalBounds()));
        parent->addAndMakeVisible (*valueLabel_);
    }

    valueLabel_->setText ((volumeDb_ >= 0.0f ? "+" : "") + juce::String (volumeDb_, 1) + " dB", juce::dontSendNotification);
}

void VolumeKnobButton::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds().toFloat();
    const auto level = juce::jlimit (0.0f, 1.0f, 1.0f - volumeDb_ / minDb);
    const auto isBoosted = volumeDb_ > 0.0f;
    const juce::Colour unity (0xff00aaaa);
    const auto fill = isBoosted ? unity.interpolatedWith (juce::Colour (0xffff4040), volumeDb_ / maxDb)
                                : juce::Colour (0xff606060).interpolatedWith (unity, level);

    if (level > 0.01f)
    {
        g.setColour (isMouseOver() || dragging_ ? fill.brighter (0.3f) : fill);
        g.fillRoundedRectangle (bounds.withTop (bounds.getHeight() * (1.0f - level)), 4.0f);
    }

    g.setColour (juce::Colour (isBoosted ? 0xffff6060 : 0xff00ffff));
    g.drawRoundedRectangle (bounds.reduced (1.0f), 4.0f, 1.5f);

    g.setColour (isBoosted ? juce::Colours::yellow : juce::Colours::white);
    g.setFont (juce::Font (12.0f, juce::Font::bold));
    g.drawText ("V", bounds, juce::Justification::centred);
}

} // namespace kv5

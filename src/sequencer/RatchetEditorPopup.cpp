#include "sequencer/RatchetEditorPopup.h"

#include "core/TaggedLog.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[RatchetEditorPopup] " };

const juce::Colour backgroundColour (0xff1a1a2e), headerColour (0xff2a2a3e), fieldColour (0xff252535);
const juce::Colour textColour (0xffe0e0e0), accentColour (0xff00ffff);

constexpr int margin = 8;
constexpr int hitCounts[] = { 1, 2, 3, 4, 6, 8, 12 };

struct StyleChoice
{
    char letter;       ///< Its caption and, but for no roll, its key.
    int hitsWithShift; ///< What Shift and the key set.
};

/** In the order of the enumerations. */
constexpr StyleChoice styleChoices[] = { { '-', 1 }, { 'R', 4 }, { 'T', 3 }, { 'F', 2 }, { 'D', 2 }, { 'B', 4 } };
constexpr const char* shapeNames[] = { "FLAT", "DECAY", "RISE", "ACCENT" };

/** Empty for a style that a newer version may have stored. */
juce::String getStyleLetter (RollStyle style)
{
    return (size_t) style < std::size (styleChoices) ? juce::String::charToString (styleChoices[(size_t) style].letter) : juce::String();
}

juce::String summarise (const StepData& step)
{
    if (step.rollStyle == RollStyle::None || step.rollCount <= 1)
        return "Single Hit";

    return juce::String ((int) step.rollCount) + getStyleLetter (step.rollStyle);
}

void logRoll (const StepData& step)
{
    logLine ("  rollCount: " + juce::String ((int) step.rollCount));
    logLine ("  rollStyle: " + juce::String ((int) step.rollStyle));
}

void setColours (juce::TextButton& button, juce::Colour face, juce::Colour text)
{
    button.setColour (juce::TextButton::buttonColourId, face);
    button.setColour (juce::TextButton::textColourOffId, text);
}

void highlight (const std::vector<std::unique_ptr<juce::TextButton>>& group, size_t chosen)
{
    for (size_t i = 0; i < group.size(); ++i)
        setColours (*group[i], i == chosen ? accentColour : fieldColour, i == chosen ? juce::Colours::black : textColour);
}

void layOutRow (const std::vector<std::unique_ptr<juce::TextButton>>& group, int y, int width)
{
    for (size_t i = 0; i < group.size(); ++i)
        group[i]->setBounds (margin + (int) i * (width + 4), y, width, 32);
}
} // namespace

void RatchetEditorPopup::show (juce::Component*, const StepData& step, juce::Point<int> screenPosition, StepCallback onApply,
                               std::function<void()> onCancel, StepCallback onPreview)
{
    logLine ("=== SHOW POPUP ===");
    logRoll (step);
    logLine (onPreview ? "  livePreview: enabled" : "  livePreview: disabled");

    auto owned = std::make_unique<RatchetEditorPopup> (step, std::move (onApply), std::move (onCancel), std::move (onPreview));
    auto& popup = *owned;

    juce::CallOutBox::launchAsynchronously (std::move (owned), { screenPosition.x, screenPosition.y, 1, 1 }, nullptr);
    popup.grabKeyboardFocus();
}

RatchetEditorPopup::RatchetEditorPopup (const StepData& step, StepCallback onApply, std::function<void()> onCancel, StepCallback onPreview)
    : step_ (step), onApply_ (std::move (onApply)), onCancel_ (std::move (onCancel)), onPreview_ (std::move (onPreview))
{
    logLine ("=== CONSTRUCTOR ===");
    setWantsKeyboardFocus (true);

    createHitCountButtons();
    createRollStyleButtons();
    createVelocityShapeButtons();
    createLabels();
    createIntensitySlider();
    createActionButtons();

    logLine ("Updating button states");
    updateButtonStates();

    logLine ("Setting size (triggers resized)");
    setSize (280, 320);

    logLine ("Starting timer");
    startTimer (50);
    logLine ("=== CONSTRUCTOR COMPLETE ===");
}

RatchetEditorPopup::~RatchetEditorPopup()
{
    logLine ("=== DESTRUCTOR ===");
    stopTimer();
}

void RatchetEditorPopup::addChoice (Buttons& group, const juce::String& text, std::function<void()> onClick)
{
    auto& button = *group.emplace_back (std::make_unique<juce::TextButton> (text));
    button.onClick = std::move (onClick);

    // With the focus it would take Return for itself, which is meant to apply.
    button.setWantsKeyboardFocus (false);
    addAndMakeVisible (button);
}

void RatchetEditorPopup::createHitCountButtons()
{
    logLine ("Creating hit count buttons");

    for (const auto count : hitCounts)
        addChoice (hitCountButtons_, juce::String (count), [this, count] { setHitCount (count); });
}

void RatchetEditorPopup::createRollStyleButtons()
{
    logLine ("Creating roll style buttons");

    for (size_t i = 0; i < std::size (styleChoices); ++i)
        addChoice (rollStyleButtons_, getStyleLetter ((RollStyle) i), [this, i] { setRollStyle ((RollStyle) i); });
}

void RatchetEditorPopup::createVelocityShapeButtons()
{
    logLine ("Creating velocity shape buttons");

    for (size_t i = 0; i < std::size (shapeNames); ++i)
        addChoice (velocityShapeButtons_, shapeNames[i], [this, i] { setVelocityShape ((VelocityShape) i); });
}

void RatchetEditorPopup::createLabels()
{
    logLine ("Setting up labels");

    for (auto* label : { &hitsLabel_, &styleLabel_, &velocityLabel_, &previewLabel_, &intensityLabel_ })
    {
        label->setColour (juce::Label::textColourId, textColour);
        label->setFont (juce::Font (12.0f, juce::Font::bold));
        addAndMakeVisible (label);
    }
}

void RatchetEditorPopup::createIntensitySlider()
{
    logLine ("Setting up intensity slider");

    intensitySlider_.setRange (0.5, 1.5, 0.05);
    intensitySlider_.setValue (step_.rollIntensity);
    intensitySlider_.setColour (juce::Slider::thumbColourId, accentColour);
    intensitySlider_.setColour (juce::Slider::trackColourId, fieldColour);
    intensitySlider_.setTextBoxStyle (juce::Slider::TextBoxRight, false, 45, 20);
    intensitySlider_.onValueChange = [this]
    {
        step_.rollIntensity = (float) intensitySlider_.getValue();
        repaint();
    };

    addAndMakeVisible (intensitySlider_);
}

void RatchetEditorPopup::createActionButtons()
{
    logLine ("Setting up action buttons");

    setColours (applyButton_, juce::Colour (0xff00aa00), juce::Colours::white);
    applyButton_.onClick = [this] { applyAndClose(); };
    addAndMakeVisible (applyButton_);

    setColours (cancelButton_, juce::Colour (0xff555555), juce::Colours::white);
    cancelButton_.onClick = [this] { cancelAndClose(); };
    addAndMakeVisible (cancelButton_);
}

//==============================================================================
void RatchetEditorPopup::setHitCount (int count)
{
    logLine ("setHitCount: " + juce::String (count));
    step_.rollCount = (juce::uint8) count;

    if (count == 1)
        step_.rollStyle = RollStyle::None;
    else if (count >= 2 && step_.rollStyle == RollStyle::None)
        step_.rollStyle = RollStyle::Roll;

    stepChanged();
}

void RatchetEditorPopup::setRollStyle (RollStyle style)
{
    logLine ("setRollStyle: " + juce::String ((int) style));
    step_.rollStyle = style;
    step_.rollCount = style == RollStyle::None ? juce::uint8 (1) : std::max (step_.rollCount, juce::uint8 (2));
    stepChanged();
}

void RatchetEditorPopup::setVelocityShape (VelocityShape shape)
{
    logLine ("setVelocityShape: " + juce::String ((int) shape));
    step_.velocityShape = shape;
    stepChanged();
}

void RatchetEditorPopup::stepChanged()
{
    updateButtonStates();

    if (onPreview_)
        onPreview_ (step_);
}

void RatchetEditorPopup::updateButtonStates()
{
    highlight (hitCountButtons_, (size_t) (std::find (std::begin (hitCounts), std::end (hitCounts), step_.rollCount) - std::begin (hitCounts)));
    highlight (rollStyleButtons_, (size_t) step_.rollStyle);
    highlight (velocityShapeButtons_, (size_t) step_.velocityShape);
    repaint();
}

void RatchetEditorPopup::applyAndClose()
{
    logLine ("=== APPLY ===");
    logRoll (step_);

    if (onApply_)
        onApply_ (step_);

    dismiss();
}

void RatchetEditorPopup::cancelAndClose()
{
    logLine ("=== CANCEL ===");

    if (onCancel_)
        onCancel_();

    dismiss();
}

void RatchetEditorPopup::dismiss()
{
    if (auto* box = findParentComponentOfClass<juce::CallOutBox>())
        box->dismiss();
}

bool RatchetEditorPopup::keyPressed (const juce::KeyPress& key)
{
    if (key.isKeyCode (juce::KeyPress::returnKey))
    {
        applyAndClose();
        return true;
    }

    if (key.isKeyCode (juce::KeyPress::escapeKey))
    {
        cancelAndClose();
        return true;
    }

    const auto character = (int) juce::CharacterFunctions::toUpperCase ((juce::juce_wchar) key.getKeyCode());

    for (const auto count : hitCounts)
    {
        if (count < 10 && character == '0' + count)
        {
            setHitCount (count);
            return true;
        }
    }

    for (auto style = (size_t) RollStyle::Roll; style < std::size (styleChoices); ++style)
    {
        if (character != styleChoices[style].letter)
            continue;

        if (key.getModifiers().isShiftDown())
            setHitCount (styleChoices[style].hitsWithShift);

        setRollStyle ((RollStyle) style);
        return true;
    }

    return false;
}

//==============================================================================
void RatchetEditorPopup::timerCallback()
{
    playheadPhase_ += 0.05f;

    if (playheadPhase_ >= 1.0f)
        playheadPhase_ = 0.0f;

    isAnimating_ = true;
    repaint();
}

void RatchetEditorPopup::resized()
{
    hitsLabel_.setBounds (margin, 35, 50, 18);
    layOutRow (hitCountButtons_, 53, 32);
    styleLabel_.setBounds (margin, 93, 50, 18);
    layOutRow (rollStyleButtons_, 111, 38);
    velocityLabel_.setBounds (margin, 151, 80, 18);
    layOutRow (velocityShapeButtons_, 169, 60);

    intensityLabel_.setBounds (margin, 209, 70, 18);
    intensitySlider_.setBounds (78, 209, getWidth() - 86, 24);
    previewLabel_.setBounds (margin, 237, 80, 18);

    const auto buttonWidth = (getWidth() - 3 * margin) / 2;
    cancelButton_.setBounds (margin, getHeight() - 35, buttonWidth, 28);
    applyButton_.setBounds (cancelButton_.getBounds().withX (buttonWidth + 2 * margin));
}

void RatchetEditorPopup::paint (juce::Graphics& g)
{
    const auto header = getLocalBounds().removeFromTop (30);

    g.fillAll (backgroundColour);
    g.setColour (headerColour);
    g.fillRect (header);

    g.setColour (accentColour);
    g.setFont (juce::Font (14.0f, juce::Font::bold));
    g.drawText ("RATCHET EDITOR", header, juce::Justification::centred);

    g.setColour (textColour.withAlpha (0.7f));
    g.setFont (juce::Font (11.0f));
    g.drawText (summarise (step_), header.withTrimmedLeft (margin), juce::Justification::centredLeft);

    drawTimingPreview (g, intensitySlider_.getBounds().withY (intensitySlider_.getBottom() + 2).withBottom (cancelButton_.getY() - 3));
}

void RatchetEditorPopup::drawTimingPreview (juce::Graphics& g, juce::Rectangle<int> area) const
{
    g.setColour (fieldColour);
    g.fillRoundedRectangle (area.toFloat(), 4.0f);

    const auto hits = RollCalculator::calculateTriggers (step_.rollStyle, step_.rollCount, step_.velocity, step_.velocityShape, step_.rollIntensity);
    const auto xAt = [line = area.reduced (10, 0).toFloat()] (float position) { return line.getX() + line.getWidth() * position; };
    const auto midY = (float) area.getCentreY();

    g.setColour (textColour.withAlpha (0.3f));
    g.drawLine (xAt (0.0f), midY, xAt (1.0f), midY);

    for (const auto tick : { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f })
        g.drawLine (xAt (tick), midY - 5.0f, xAt (tick), midY + 5.0f);

    for (const auto& [position, velocity] : hits)
    {
        const auto diameter = 2.0f * (4.0f + 6.0f * velocity);
        const auto circle = juce::Rectangle<float> (diameter, diameter).withCentre ({ xAt (position), midY });

        g.setColour (accentColour.withAlpha (juce::jlimit (0.0f, 1.0f, 0.5f + 0.5f * velocity)));
        g.fillEllipse (circle);
        g.setColour (accentColour);
        g.drawEllipse (circle, 1.0f);
    }

    if (isAnimating_)
    {
        g.setColour (juce::Colours::white);
        g.drawLine (xAt (playheadPhase_), (float) area.getY() + 5.0f, xAt (playheadPhase_), (float) area.getBottom() - 5.0f, 2.0f);
    }

    g.setColour (textColour);
    g.setFont (juce::Font (10.0f));
    g.drawText (juce::String (hits.size()) + " hits", area.removeFromBottom (15), juce::Justification::centred);
}

} // namespace kv5

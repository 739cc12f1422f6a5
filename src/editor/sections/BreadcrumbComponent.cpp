#include "editor/sections/BreadcrumbComponent.h"
#include "editor/Trace.h"

namespace kv4juce
{

namespace
{
constexpr int margin = 2, arrowWidth = 30, crumbWidth = 80, gap = 5;
const juce::Colour background { 0xff141414 }, frame { 0xff202020 }, currentCrumb { 0xff00a0a0 };
} // namespace

BreadcrumbComponent::BreadcrumbComponent()
{
    trace ("[Breadcrumb] ctor: begin");
    leftArrow.onClick = [this] { undo(); };
    rightArrow.onClick = [this] { redo(); };
    addAndMakeVisible (leftArrow);
    addAndMakeVisible (rightArrow);
    updateArrowStates();
    trace ("[Breadcrumb] ctor: end (deferred state init)");
}

void BreadcrumbComponent::addState (const juce::String& description, double fadeIn, double fadeOut, double trimStart, double trimEnd)
{
    pruneForwardHistory();
    states.push_back ({ generateStateId(), description, fadeIn, fadeOut, trimStart, trimEnd, juce::Time::currentTimeMillis() });

    if ((int) states.size() > maxStates)
        states.erase (states.begin());

    currentIndex = (int) states.size() - 1;
    updateDisplay();
    updateArrowStates();
    trace ("[Breadcrumb] Added state: " + description + " (total: " + juce::String (states.size()) + ")");
}

void BreadcrumbComponent::clearTrail()
{
    states.clear();
    currentIndex = -1;
    addState ("Original", 0.0, 1.0, 0.0, 1.0);
}

void BreadcrumbComponent::navigateToState (const juce::String& id)
{
    moveTo ((int) (std::find_if (states.begin(), states.end(), [&] (const auto& state) { return state.id == id; }) - states.begin()));
}

const BreadcrumbState* BreadcrumbComponent::findState (int index) const
{
    return juce::isPositiveAndBelow (index, states.size()) ? &states[(size_t) index] : nullptr;
}

juce::String BreadcrumbComponent::generateStateId()
{
    // Two states of the same millisecond must not answer to one button.
    lastIdNumber = std::max (lastIdNumber + 1, juce::Time::currentTimeMillis());
    return "state_" + juce::String (lastIdNumber);
}

void BreadcrumbComponent::pruneForwardHistory()
{
    states.erase (states.begin() + (currentIndex + 1), states.end());
}

void BreadcrumbComponent::moveTo (int index)
{
    if (findState (index) == nullptr)
        return;

    currentIndex = index;
    updateDisplay();
    updateArrowStates();

    // A copy, because the owner may answer by adding a state.
    juce::NullCheckedInvocation::invoke (onStateSelected, BreadcrumbState (*getCurrentState()));
}

void BreadcrumbComponent::updateDisplay()
{
    crumbButtons.clear();

    auto row = getLocalBounds().reduced (margin).reduced (arrowWidth + gap, 0);
    const auto numVisible = row.getWidth() / (crumbWidth + gap);
    const auto first = std::max (0, currentIndex - numVisible / 2);

    for (int index = first; index < std::min (first + numVisible, (int) states.size()); ++index)
    {
        const auto& state = states[(size_t) index];
        const auto isCurrent = index == currentIndex;
        auto& button = *crumbButtons.emplace_back (std::make_unique<juce::TextButton> (state.description));

        button.setColour (juce::TextButton::buttonColourId, isCurrent ? currentCrumb : frame);
        button.setColour (juce::TextButton::textColourOffId, juce::Colours::whitesmoke.withAlpha (isCurrent ? 1.0f : 0.8f));
        button.setBounds (row.removeFromLeft (crumbWidth + gap).withWidth (crumbWidth));
        button.onClick = [this, id = state.id] { navigateToState (juce::String (id)); }; // the click destroys this closure
        addAndMakeVisible (button);
    }
}

void BreadcrumbComponent::updateArrowStates()
{
    const auto pointAt = [] (juce::TextButton& arrow, const BreadcrumbState* state, const char* tipWithoutState)
    {
        arrow.setEnabled (state != nullptr);
        arrow.setTooltip (state != nullptr ? "Go to: " + state->description : juce::String (tipWithoutState));
    };

    pointAt (leftArrow, findState (currentIndex - 1), "No previous state");
    pointAt (rightArrow, findState (currentIndex + 1), "No next state");
}

void BreadcrumbComponent::paint (juce::Graphics& g)
{
    g.fillAll (background);
    g.setColour (frame);
    g.drawRect (getLocalBounds());
}

void BreadcrumbComponent::resized()
{
    auto row = getLocalBounds().reduced (margin);
    leftArrow.setBounds (row.removeFromLeft (arrowWidth));
    row.removeFromLeft (gap);
    rightArrow.setBounds (row.removeFromRight (arrowWidth));
    updateDisplay();
}

} // namespace kv4juce

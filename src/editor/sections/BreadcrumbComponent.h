#pragma once

#include "core/Juce.h"

namespace kv4juce
{

/** The fades and trims at one moment of an edit. */
struct BreadcrumbState
{
    juce::String id, description;
    double fadeIn = 0.0, fadeOut = 1.0, trimStart = 0.0, trimEnd = 1.0;
    juce::int64 timestamp = 0; ///< Milliseconds since 1970.
};

/** The last ten states of an edit as a row of buttons between two arrows, which works like an undo history. */
class BreadcrumbComponent : public juce::Component
{
public:
    BreadcrumbComponent();

    /** Told the state that an arrow, a button or their functions made current. */
    std::function<void (const BreadcrumbState&)> onStateSelected;

    /** Drops the states ahead of the current one, and makes the new one current. */
    void addState (const juce::String& description, double fadeIn, double fadeOut, double trimStart, double trimEnd);

    /** Starts again with the one state "Original". */
    void clearTrail();

    void navigateToState (const juce::String& id);
    void undo() { moveTo (currentIndex - 1); }
    void redo() { moveTo (currentIndex + 1); }

    /** Null while the trail is empty. */
    const BreadcrumbState* getCurrentState() const { return findState (currentIndex); }

    void paint (juce::Graphics&) override;
    void resized() override;

private:
    static constexpr int maxStates = 10;

    const BreadcrumbState* findState (int index) const;
    juce::String generateStateId();
    void pruneForwardHistory();
    void moveTo (int index);
    void updateDisplay();
    void updateArrowStates();

    std::vector<BreadcrumbState> states; ///< Oldest first.
    int currentIndex = -1;
    juce::int64 lastIdNumber = 0;
    juce::TextButton leftArrow { "<" }, rightArrow { ">" };
    std::vector<std::unique_ptr<juce::TextButton>> crumbButtons;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (BreadcrumbComponent)
};

} // namespace kv4juce

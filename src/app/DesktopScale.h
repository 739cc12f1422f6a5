#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

namespace kv5
{

/** Draws all windows as large as the desktop asks for, now and whenever that changes: the framework heeds only whole factors. */
void followDesktopScale();

/** Keeps a window as large as it is when GNOME's or KDE's scale changes, as with another monitor: a quarter of it would be left, or it would be
    larger than the screen, or its words half as large. Other systems need nothing.
*/
class SizeKeeper : juce::ComponentListener
{
public:
    explicit SizeKeeper (juce::Component& windowToKeep);
    ~SizeKeeper() override;

    /** To be called whenever the monitors or their scale have changed. */
    void monitorsChanged();

private:
    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;

    juce::Component& window;
    juce::Rectangle<int> size;
    juce::Rectangle<int> earlierSize; ///< Before the latest change, or the latest few that followed each other closely.
    juce::uint32 latestChange = 0;
};

} // namespace kv5

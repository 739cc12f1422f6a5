#pragma once

#include "pages/smode/StemWaveformComponent.h"

#include <set>

namespace kv5::smode
{

/** The stems' lanes under their ruler: which of them are in view, what they look at, and the playhead that crosses them. */
class StemLanes
{
public:
    using Lane = StemWaveformComponent;

    /** The page becomes the lanes' parent, and is laid out anew when others are in view. */
    explicit StemLanes (juce::Component& parent) : page (parent) {}

    /** New lanes, all in view. `wire` sets the callbacks of each before it is shown. */
    void rebuild (SModeSegmentModel&, const std::function<void (Lane&)>& wire);

    const std::vector<std::unique_ptr<Lane>>& getAll() const noexcept { return lanes; }
    Lane* find (int stemIndex) const;
    void repaint();
    void refreshLinkButtons();

    /** Shows one stem alone, or all again. */
    void toggleFocus (int stemIndex);
    void remove (int stemIndex);
    const std::set<int>& getRemoved() const noexcept { return removedStems; }
    void setRemoved (std::set<int> stems);

    /** Gives the lanes that are linked to this one its view and grid offset. */
    void shareView (int stemIndex, double startSeconds, double endSeconds);
    void copyGridOffsetToLinkedLanes (int stemIndex, double offsetSeconds);
    double gridOffsetOf (int stemIndex) const;

    /** Lays the grids on the song's first bar line, but for those that the user has moved. */
    void beginGridsAt (double firstBarSeconds);
    bool isGridMoved (int stemIndex) const { return gridOffsetOf (stemIndex) != songOffsetSeconds; }

    /** Below 0 all are bright again. */
    void highlightStem (int stemIndex);

    void layOut (juce::Rectangle<int> rulerArea, juce::Rectangle<int> lanesArea);
    void drawRuler (juce::Graphics&, juce::Colour playheadColour) const;
    bool isOnRuler (juce::Point<int> position) const { return rulerBounds.contains (position); }

    double getPlayhead() const noexcept { return playheadSeconds; }
    void movePlayhead (double seconds);
    void scrubTo (int x);

private:
    void showStemLanes();
    std::vector<Lane*> lanesFollowing (int stemIndex) const;
    juce::Rectangle<int> rulerScale() const;
    std::optional<int> playheadX() const;
    int stemLanesBottom() const;
    void repaintPlayhead();

    juce::Component& page;
    const SModeSegmentModel* model = nullptr;
    std::vector<std::unique_ptr<Lane>> lanes; ///< By stem index.
    std::set<int> removedStems;
    int focusedStem = -1;
    juce::Rectangle<int> rulerBounds;
    double playheadSeconds = 0.0;
    double songOffsetSeconds = 0.0; ///< Of grids that nobody has moved.
};

} // namespace kv5::smode

#pragma once

#include "core/Juce.h"

#include <set>

namespace kv5
{

/** Which of the listed samples the grid shows, in which order and on which page, and which of them are selected.
    Goes by the samples' places in the listing and knows nothing of files and tiles.
*/
class SamplePages
{
public:
    static constexpr int tilesPerPage_ = 20;

    // Each takes effect with the next updateVisible().
    std::set<int> selectedIndices_, silentIndices_;
    bool showSelectedOnly_ = false, hasFrequencyFilter_ = false;
    std::set<int> frequencyFilterIndices_; ///< The samples that pass the chart's range and category.
    std::set<int> excludedColours_;        ///< The samples whose colour the chart hides.

    /** May lie beyond the last page until the next updateVisible(), so that it can be restored before the samples are listed. */
    int currentPage_ = 0;

    /** For another listing. Stays on the page, as far as there is one then. */
    void clear();

    /** Applies the filters above and the given one, and shuffles every page anew: each gets an even mix of colours. */
    void updateVisible (int numSamples, const std::function<bool (int)>& passes, const std::function<juce::Colour (int)>& colourOf);

    /** Lets the sample change places with the one that has its earlier place, and turns to its page. */
    void putBack (int index, int earlierPlace);

    /** The samples that pass the filters, page after page. */
    const juce::Array<int>& getVisibleIndices() const noexcept { return visibleIndices_; }
    int getPageCount() const noexcept { return pageCount_; }

    /** The places that the current page has among the visible samples, and the samples there. */
    juce::Range<int> getPageRange() const;
    std::vector<int> getIndicesOnPage() const;

    /** Where the sample stands on the current page, if it does. */
    std::optional<int> findOnPage (int index) const;

    /** Drops the selection, unless the pages are the selection. False when there is no such page. */
    bool turnPage (int step);

    /** Does nothing for a sample that is filtered out. */
    void turnToPageOf (int index);

private:
    bool passesFilters (int index) const;
    void redistributeForVisualParity (const std::function<juce::Colour (int)>& colourOf);

    juce::Array<int> visibleIndices_;
    int pageCount_ = 1;
};

} // namespace kv5

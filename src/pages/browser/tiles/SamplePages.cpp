#include "pages/browser/tiles/SamplePages.h"
#include "pages/browser/tiles/ColourBalance.h"

namespace kv5
{

void SamplePages::clear()
{
    selectedIndices_.clear();
    silentIndices_.clear();
    showSelectedOnly_ = hasFrequencyFilter_ = false;
    frequencyFilterIndices_.clear();
    excludedColours_.clear();
    visibleIndices_.clear();
}

bool SamplePages::passesFilters (int index) const
{
    return silentIndices_.count (index) == 0 && excludedColours_.count (index) == 0
           && (! showSelectedOnly_ || selectedIndices_.count (index) > 0)
           && (! hasFrequencyFilter_ || frequencyFilterIndices_.count (index) > 0);
}

void SamplePages::updateVisible (int numSamples, const std::function<bool (int)>& passes, const std::function<juce::Colour (int)>& colourOf)
{
    visibleIndices_.clearQuick();

    for (int index = 0; index < numSamples; ++index)
        if (passesFilters (index) && passes (index))
            visibleIndices_.add (index);

    pageCount_ = std::max (1, (visibleIndices_.size() + tilesPerPage_ - 1) / tilesPerPage_);
    currentPage_ = juce::jlimit (0, pageCount_ - 1, currentPage_);
    redistributeForVisualParity (colourOf);
}

void SamplePages::redistributeForVisualParity (const std::function<juce::Colour (int)>& colourOf)
{
    if (visibleIndices_.isEmpty())
        return;

    ColourBalance balance;

    for (const auto index : visibleIndices_)
        balance.add (index, colourOf (index));

    visibleIndices_ = balance.deal (tilesPerPage_, juce::Time::currentTimeMillis());
    juce::Logger::writeToLog ("[Browser] [CREATIVE] Visual parity with randomized positions complete - " + juce::String (visibleIndices_.size())
                                   + " samples redistributed across " + juce::String (pageCount_) + " pages");
}

void SamplePages::putBack (int index, int earlierPlace)
{
    if (const auto place = visibleIndices_.indexOf (index); place >= 0)
        visibleIndices_.swap (place, std::min (earlierPlace, visibleIndices_.size() - 1)); // there may be fewer now

    turnToPageOf (index);
}

//==============================================================================
juce::Range<int> SamplePages::getPageRange() const
{
    return juce::Range (0, visibleIndices_.size()).getIntersectionWith (juce::Range<int>::withStartAndLength (currentPage_ * tilesPerPage_, tilesPerPage_));
}

std::vector<int> SamplePages::getIndicesOnPage() const
{
    const auto positions = getPageRange();

    if (positions.isEmpty())
        return {};

    return { visibleIndices_.begin() + positions.getStart(), visibleIndices_.begin() + positions.getEnd() };
}

std::optional<int> SamplePages::findOnPage (int index) const
{
    const auto position = visibleIndices_.indexOf (index);
    return getPageRange().contains (position) ? std::optional (position - getPageRange().getStart()) : std::nullopt;
}

bool SamplePages::turnPage (int step)
{
    if (! juce::isPositiveAndBelow (currentPage_ + step, pageCount_))
        return false;

    currentPage_ += step;

    if (! showSelectedOnly_)
        selectedIndices_.clear();

    return true;
}

void SamplePages::turnToPageOf (int index)
{
    if (const auto position = visibleIndices_.indexOf (index); position >= 0)
        currentPage_ = position / tilesPerPage_;
}

} // namespace kv5

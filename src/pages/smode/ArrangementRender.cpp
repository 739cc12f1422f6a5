#include "pages/smode/ArrangementRender.h"

namespace kv5::smode
{
namespace
{
    using Slots = std::vector<const SlotRender*>;

    enum class Muted
    {
        included,
        leftOut
    };

    Slots slotsOf (const Arrangement& arrangement, Muted muted)
    {
        Slots slots;

        for (const auto& lane : arrangement.lanes)
            if (muted == Muted::included || ! lane.muted)
                for (const auto& [index, render] : lane.slots)
                    slots.push_back (&render);

        return slots;
    }

    int longestLaneCells (const Arrangement& arrangement, Muted muted)
    {
        int numCells = 0;

        for (const auto& lane : arrangement.lanes)
            if (muted == Muted::included || ! lane.muted)
                numCells = std::max (numCells, lane.numCells);

        return numCells;
    }

    /** The indices of the lane's slots. */
    std::vector<int> inOrderOfCells (const Arrangement::Lane& lane)
    {
        std::vector<int> order;

        for (const auto& [index, render] : lane.slots)
            order.push_back (index);

        std::stable_sort (order.begin(), order.end(), [&] (int a, int b) { return lane.slots.at (a).slot.startCell < lane.slots.at (b).slot.startCell; });
        return order;
    }

    /** With the channels of the stems: those of the first slot in the last lane that has one. */
    Arrangement::Audio createSilence (const Arrangement& arrangement, Muted muted, juce::int64 numFrames)
    {
        if (numFrames < 1 || numFrames > std::numeric_limits<int>::max())
            return nullptr;

        int numChannels = 2;

        for (const auto& lane : arrangement.lanes)
            if ((muted == Muted::included || ! lane.muted) && ! lane.slots.empty())
                numChannels = lane.slots.begin()->second.audio->getNumChannels();

        auto silence = std::make_unique<juce::AudioBuffer<float>> (numChannels, (int) numFrames);
        silence->clear();
        return silence;
    }

    void addSlot (juce::AudioBuffer<float>& mix, int position, const SlotRender& render, const Arrangement& arrangement)
    {
        const auto cells = render.renderCells (framesPerCell (arrangement.sampleRate, arrangement.bpm), arrangement.fadeFrames);

        if (cells == nullptr || position >= mix.getNumSamples())
            return;

        for (int channel = 0; channel < std::min (mix.getNumChannels(), cells->getNumChannels()); ++channel)
            mix.addFrom (channel, position, *cells, channel, 0, std::min (cells->getNumSamples(), mix.getNumSamples() - position));
    }

    /** Muted lanes never sound; `forLength` says whether their bars count. */
    Arrangement::Audio mixLanes (const Arrangement& arrangement, Muted forLength, const Arrangement::Progress& progress)
    {
        const auto cellFrames = framesPerCell (arrangement.sampleRate, arrangement.bpm);
        auto mix = createSilence (arrangement, forLength, framesOfCells (longestLaneCells (arrangement, forLength), cellFrames));

        if (mix == nullptr)
            return nullptr;

        const auto slots = slotsOf (arrangement, Muted::leftOut);

        for (size_t i = 0; i < slots.size(); ++i)
        {
            addSlot (*mix, framesOfCells (slots[i]->slot.startCell, cellFrames), *slots[i], arrangement);

            if (progress != nullptr)
                progress ((float) (i + 1) / (float) slots.size());
        }

        return mix;
    }
} // namespace

Arrangement::Lane::Lane (const SModeSegmentModel& model, const std::vector<PatternSlot>& laneSlots, int numBars, bool isMuted)
    : numCells (numBars * cellsPerBar), muted (isMuted)
{
    for (size_t i = 0; i < laneSlots.size(); ++i)
    {
        auto shown = laneSlots[i];
        shown.cellSpan = std::min (shown.cellSpan, numCells - shown.startCell);

        if (const auto render = SlotRender::resolve (model, shown); render.has_value() && shown.cellSpan > 0)
            slots.emplace ((int) i, *render);
    }
}

std::vector<juce::Range<int>> Arrangement::segmentsHeard() const
{
    std::vector<juce::Range<int>> segments;

    for (const auto* render : slotsOf (*this, Muted::leftOut))
        segments.push_back (render->segmentFrames);

    return segments;
}

Timeline Arrangement::timelineOf (const Lane& lane) const
{
    Timeline timeline;
    int nextCell = 0;

    const auto append = [&] (int slotIndex, int numCells)
    {
        const auto startFrame = framesOfCells (nextCell, framesPerCell (sampleRate, bpm));
        timeline.push_back ({ slotIndex, nextCell, numCells, nullptr, startFrame, numCells * 60000.0 / bpm });
        nextCell += numCells;
    };

    for (const auto index : inOrderOfCells (lane))
    {
        const auto& slot = lane.slots.at (index).slot;

        if (const auto gap = slot.startCell - nextCell; gap > 0)
            append (-1, gap);

        append (index, slot.cellSpan);
    }

    auto played = lane;
    played.numCells = nextCell;
    const std::shared_ptr<const juce::AudioBuffer<float>> sound = mixLanes ({ { played }, sampleRate, bpm, fadeFrames }, Muted::leftOut, {});

    for (auto& entry : timeline)
        entry.buffer = sound;

    return timeline;
}

Timeline Arrangement::timelineOfMix() const
{
    auto mix = mixLanes (*this, Muted::included, {});

    if (mix == nullptr)
        return {};

    const auto numCells = longestLaneCells (*this, Muted::included);
    return { { -1, 0, numCells, std::move (mix), 0, numCells * 60000.0 / bpm } };
}

Arrangement::Audio Arrangement::mixForDrag (const Progress& progress) const
{
    return mixLanes (*this, Muted::leftOut, progress);
}

Arrangement::Audio Arrangement::chainSegments() const
{
    const auto slots = slotsOf (*this, Muted::included);
    juce::int64 total = 0;

    for (const auto* render : slots)
        total += render->segmentFrames.getLength();

    auto chain = createSilence (*this, Muted::included, total);

    if (chain == nullptr)
        return nullptr;

    int position = 0;

    for (const auto* render : slots)
    {
        render->addWholeSegment (*chain, position);
        position += render->segmentFrames.getLength();
    }

    return chain;
}

Arrangement::Audio Arrangement::chainSlots() const
{
    const auto lengthOf = [cellFrames = framesPerCell (sampleRate, bpm)] (const SlotRender& render) { return framesOfCells (render.slot.cellSpan, cellFrames); };
    juce::int64 total = 0;

    for (const auto* render : slotsOf (*this, Muted::included))
        total += lengthOf (*render);

    auto chain = createSilence (*this, Muted::included, total);

    if (chain == nullptr)
        return nullptr;

    int position = 0;

    for (const auto& lane : lanes)
    {
        for (const auto index : inOrderOfCells (lane))
        {
            const auto& render = lane.slots.at (index);
            addSlot (*chain, position, render, *this);
            position += lengthOf (render);
        }
    }

    return chain;
}

} // namespace kv5::smode

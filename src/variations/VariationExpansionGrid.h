#pragma once

#include "core/Worker.h"
#include "variations/EngineColorManager.h"

namespace kv5
{

/** Shows the variations of one sample, five in a row: placeholders while they are made, then a tile for each file.

    It asks for nothing itself. For every request its owner calls clear(), showLoading(), setProgress() and setFiles().
*/
class VariationExpansionGrid : public juce::Component
{
public:
    class Item;

    struct CachedSample
    {
        juce::AudioBuffer<float> buffer;
        double sampleRate = 44100.0;
    };

    using Cache = std::map<juce::String, std::shared_ptr<CachedSample>>;

    VariationExpansionGrid();

    void showLoading (int count);
    void setProgress (int current, int total);

    /** The tiles stand at once; cache_ is filled a moment later. What is dragged out is named after the sample. */
    void setFiles (const std::vector<juce::File>& files, EngineColorManager::EngineType engine, const juce::File& sample);
    void clear();

    int preferredHeight (int width) const;
    void resized() override;

    /** Decodes the readable files, up to the first that would pass the budget. Slow: for workers. */
    static Cache decodeWithinBudget (const std::vector<juce::File>& files, juce::int64 budgetBytes, const std::function<bool()>& shouldStop);

    /** At 0 or below, the size follows from that of the grid. */
    int tileWidth_ = -1, tileHeight_ = -1;

    /** Both may clear the grid. */
    std::function<void (const juce::File&)> onPlayRequested_, onReplaceOriginalRequested_;

    /** By full path. A file that is missing here is played from the disk. */
    Cache cache_;

private:
    int getNumRows() const;

    juce::AudioFormatManager formatManager_;
    juce::AudioThumbnailCache thumbnailCache_ { 32 };
    juce::OwnedArray<juce::Component> items_; ///< Placeholders or tiles, never both.
    juce::Label statusLabel_;
    Worker decoder_ { "VariationCache" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (VariationExpansionGrid)
};

} // namespace kv5

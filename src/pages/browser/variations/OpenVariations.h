#pragma once

#include "core/Liveness.h"
#include "audio/SamplePreviewCache.h"
#include "variations/VariationManager.h"

namespace kv5
{

class VariationExpansionGrid;
struct BrowserLayout;

/** Ten new samples made from one, in a grid that lies over the other tiles.

    Only those of the newest request are shown: what arrives for one that was closed or replaced is dropped.
*/
class OpenVariations
{
public:
    /** The grid becomes a child of the page when it is first needed. */
    explicit OpenVariations (juce::Component& page);
    ~OpenVariations();

    std::function<void (const juce::File& variation)> onPlay, onReplace; ///< The latter wants it in the sample's place.
    std::function<void (const juce::String& reason)> onFailed;           ///< They are still open, and empty.

    /** Asks for variations of the audio, which may be an edited copy of the sample. They show with the next layOut(). */
    void open (int sampleIndex, const juce::File& sample, const juce::File& audio, EngineColorManager::EngineType engine);
    void close();

    /** -1 when none are open. */
    int getSampleIndex() const noexcept { return sampleIndex_; }

    /** False until they are laid out. */
    bool isShown() const noexcept;

    /** The position is that of the sample's tile on its page. */
    void layOut (const BrowserLayout& layout, int position);

    /** With its rate. Null unless it is one of those shown, and decoded by now. */
    std::pair<SamplePreviewCache::SharedBuffer, double> findDecodedAudio (const juce::File& variation) const;

private:
    void createGrid();
    void showResult (const VariationManager::VariationResult& result, const juce::File& sample);

    juce::Component& page_;
    std::unique_ptr<VariationExpansionGrid> grid_;
    VariationManager manager_;
    int sampleIndex_ = -1, requestId_ = 0;
    Liveness alive_;

    JUCE_DECLARE_NON_COPYABLE (OpenVariations)
};

} // namespace kv5

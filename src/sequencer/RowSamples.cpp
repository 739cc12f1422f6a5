#include "sequencer/RowSamples.h"

#include "audio/AudioFormats.h"
#include "ui/ThumbnailLoader.h"

namespace kv5
{
namespace
{
    constexpr int framesPerThumbnailPoint = 512;

    /** Lets a file that was changed in place be read again. */
    struct VersionedSource : juce::FileInputSource
    {
        explicit VersionedSource (const juce::File& sample) : FileInputSource (sample), hash (ThumbnailLoader::hashOf (sample)) {}
        juce::int64 hashCode() const override { return hash; }

        const juce::int64 hash;
    };
} // namespace

RowSamples::RowSamples (std::function<void()> onWaveformGrown) : onWaveformGrown_ (std::move (onWaveformGrown))
{
    registerAudioFormats (formatManager_);
}

bool RowSamples::load (const juce::File& sample)
{
    auto& entry = entries_[sample];
    entry.check = {};

    if (entry.thumbnail == nullptr)
    {
        entry.thumbnail = std::make_unique<juce::AudioThumbnail> (framesPerThumbnailPoint, formatManager_, thumbnailCache_);
        entry.thumbnail->addChangeListener (this);
    }

    return entry.thumbnail->setSource (new VersionedSource (getShownFile (sample)));
}

void RowSamples::showAs (const juce::File& sample, const juce::File& displayFile)
{
    entries_[sample].displayFile = displayFile;
    load (sample);
}

juce::File RowSamples::getShownFile (const juce::File& sample) const
{
    const auto found = entries_.find (sample);
    return found != entries_.end() && found->second.displayFile.existsAsFile() ? found->second.displayFile : sample;
}

void RowSamples::forgetUnused (const SequencerGrid& grid)
{
    for (auto entry = entries_.begin(); entry != entries_.end();)
    {
        const auto isUsed = std::any_of (grid.rows.begin(), grid.rows.end(), [&] (const auto& row) { return row.file == entry->first; });
        entry = isUsed ? std::next (entry) : entries_.erase (entry);
    }
}

bool RowSamples::exists (const juce::File& sample) const
{
    const auto found = entries_.find (sample);

    if (found == entries_.end())
        return false;

    if (found->second.check.isDue())
        found->second.exists = sample.existsAsFile();

    return found->second.exists;
}

juce::AudioThumbnail* RowSamples::getWaveform (const juce::File& sample) const
{
    auto* thumbnail = exists (sample) ? entries_.at (sample).thumbnail.get() : nullptr;
    return thumbnail != nullptr && thumbnail->getTotalLength() > 0.0 ? thumbnail : nullptr;
}

} // namespace kv5

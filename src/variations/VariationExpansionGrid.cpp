#include "variations/VariationExpansionGrid.h"
#include "core/TaggedLog.h"
#include "core/Text.h"
#include "audio/AudioFileIO.h"
#include "audio/AudioFormats.h"
#include "variations/VariationItem.h"

namespace kv5
{

namespace
{

constexpr TaggedLog logLine { "[VariationGrid] " };

constexpr juce::int64 cacheBudgetBytes = 100 * 1024 * 1024;
constexpr int numColumns = 5, gap = 3, statusHeight = 18;
constexpr int smallestTile = 40, usualTileHeight = 80;

struct Placeholder : juce::Component
{
    void paint (juce::Graphics& g) override
    {
        g.setColour (juce::Colours::black);
        g.fillRoundedRectangle (getLocalBounds().toFloat(), 6.0f);
        g.setColour (juce::Colours::grey);
        g.drawFittedText ("Generating...", getLocalBounds(), juce::Justification::centred, 1);
    }
};

} // namespace

VariationExpansionGrid::VariationExpansionGrid()
{
    setInterceptsMouseClicks (false, true);
    registerAudioFormats (formatManager_);

    statusLabel_.setJustificationType (juce::Justification::centredLeft);
    statusLabel_.setColour (juce::Label::textColourId, juce::Colours::white.withAlpha (0.85f));
    statusLabel_.setColour (juce::Label::backgroundColourId, juce::Colours::transparentBlack);
    statusLabel_.setInterceptsMouseClicks (false, false); // in the browser it lies on the buttons of the row above
}

void VariationExpansionGrid::showLoading (int count)
{
    items_.clear();

    for (int i = 0; i < count; ++i)
        addAndMakeVisible (items_.add (new Placeholder()));

    addAndMakeVisible (statusLabel_);
    setProgress (0, count);
    resized();
}

void VariationExpansionGrid::setProgress (int current, int total)
{
    const auto text = "Generating " + juce::String (std::max (0, current)) + "/" + juce::String (total) + utf8 ("…");
    statusLabel_.setText (total > 0 && current <= total ? text : juce::String(), juce::dontSendNotification);
}

void VariationExpansionGrid::setFiles (const std::vector<juce::File>& files, EngineColorManager::EngineType engine, const juce::File& sample)
{
    items_.clear();
    cache_.clear();

    decoder_.replace ([this, files] (const Worker::Job& job)
                      { job.post ([this, decoded = decodeWithinBudget (files, cacheBudgetBytes, job.stopCheck())] { cache_ = decoded; }); });

    const auto* known = EngineColorManager::find (engine);
    const auto colour = known != nullptr ? juce::Colour (known->argb) : juce::Colours::transparentWhite;

    for (const auto& file : files)
        addAndMakeVisible (items_.add (new Item (*this, file, sample.getFileNameWithoutExtension(), colour)));

    setProgress (0, 0);
    resized();
}

void VariationExpansionGrid::clear()
{
    decoder_.cancel();
    items_.clear();
    cache_.clear();
    removeAllChildren();
}

VariationExpansionGrid::Cache VariationExpansionGrid::decodeWithinBudget (const std::vector<juce::File>& files, juce::int64 budgetBytes,
                                                                          const std::function<bool()>& shouldStop)
{
    Cache cache;
    juce::int64 totalBytes = 0;

    for (const auto& file : files)
    {
        const auto reader = openAudioFile (file);

        if (reader == nullptr)
            continue;

        const auto numBytes = reader->lengthInSamples * reader->numChannels * (juce::int64) sizeof (float);

        if (totalBytes + numBytes > budgetBytes)
        {
            logLine ("Cache budget exceeded, skipping " + file.getFileName());
            break;
        }

        if (auto audio = readWholeFile (*reader, shouldStop))
        {
            cache[file.getFullPathName()] = std::make_shared<CachedSample> (CachedSample { std::move (audio->buffer), audio->sampleRate });
            totalBytes += numBytes;
        }
    }

    logLine ("Cached " + juce::String (cache.size()) + " variations in RAM (~" + juce::String (totalBytes / 1024) + " KB)");
    return cache;
}

//==============================================================================
int VariationExpansionGrid::getNumRows() const
{
    return (items_.size() + numColumns - 1) / numColumns;
}

int VariationExpansionGrid::preferredHeight (int) const
{
    return items_.isEmpty() ? 0 : statusHeight + gap + getNumRows() * ((tileHeight_ > 0 ? tileHeight_ : usualTileHeight) + gap);
}

void VariationExpansionGrid::resized()
{
    statusLabel_.setBounds (4, 0, std::max (0, getWidth() - 8), std::min (getHeight(), statusHeight));

    const auto share = [] (int space, int count) { return std::max (smallestTile, (space - gap * (count + 1)) / count); };
    const auto top = statusLabel_.getBottom();
    const auto width = tileWidth_ > 0 ? tileWidth_ : share (getWidth(), numColumns);
    const auto height = tileHeight_ > 0 ? tileHeight_ : share (getHeight() - top, std::max (1, getNumRows()));

    for (int i = 0; i < items_.size(); ++i)
        items_[i]->setBounds (gap + i % numColumns * (width + gap), top + gap + i / numColumns * (height + gap), width, height);
}

} // namespace kv5

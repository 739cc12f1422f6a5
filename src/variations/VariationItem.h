#pragma once

#include "ui/ThumbnailLoader.h"
#include "variations/VariationExpansionGrid.h"

namespace kv5
{

/** The tile of one variation. A click plays it, a drag takes it out of the program, and its arrow or its menu
    puts it in place of the original. The playhead follows the clock, not the sound.
*/
class VariationExpansionGrid::Item : public juce::Component,
                                     private juce::Timer,
                                     private juce::ChangeListener
{
public:
    Item (VariationExpansionGrid& owner, const juce::File& file, const juce::String& sampleName, juce::Colour colour);

    const juce::File& getFile() const noexcept { return file_; }
    bool hasWaveform() const { return thumbnail_.getTotalLength() > 0.0; }

    void paint (juce::Graphics& g) override;
    void mouseDrag (const juce::MouseEvent& event) override;
    void mouseUp (const juce::MouseEvent& event) override;

private:
    void timerCallback() override;
    void changeListenerCallback (juce::ChangeBroadcaster*) override { repaint(); }

    juce::Rectangle<int> getBadgeBounds() const { return { getWidth() - 18, 4, 14, 14 }; }
    double getSecondsPlayed() const;
    double getSecondsToPlay() const;
    void paintBadge (juce::Graphics& g) const;
    void paintPlayback (juce::Graphics& g, juce::Rectangle<float> inner) const;

    void showMenu();
    void handleBadgeClick();
    void play();

    VariationExpansionGrid& owner_;
    const juce::File file_;
    const juce::String sampleName_;
    const juce::Colour colour_;
    juce::AudioThumbnail thumbnail_;
    ThumbnailLoader loader_;
    double playStartMs_ = 0.0; ///< The tile plays for as long as its timer runs.
    juce::Time draggedPress_;  ///< When the button went down for the last drag.

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (Item)
};

} // namespace kv5

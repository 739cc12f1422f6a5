#include "pages/browser/SampleTile.h"

namespace kv5
{

using Tile = SampleBrowserPage::Tile;

Tile::CircleButton::CircleButton() : Button ("V") {}
void Tile::CircleButton::mouseUp (const juce::MouseEvent& event) { Button::mouseUp (event); }
void Tile::CircleButton::paintButton (juce::Graphics&, bool, bool) {}

Tile::RecycleButton::RecycleButton() : Button ("Recycle") {}
void Tile::RecycleButton::paintButton (juce::Graphics&, bool, bool) {}

Tile::EngineDotButton::EngineDotButton (const juce::String& engine, juce::Colour dotColour) : Button (engine), colour (dotColour), engineId (engine) {}
bool Tile::EngineDotButton::hitTest (int, int) { return true; }
void Tile::EngineDotButton::paintButton (juce::Graphics&, bool, bool) {}

//==============================================================================
Tile::Tile (int index,
            const juce::File& file,
            juce::AudioFormatManager& formats,
            juce::AudioThumbnailCache& thumbnails,
            std::function<void (bool)> onSelectionChanged,
            std::function<void()> onOpen,
            std::function<void()> onPlay,
            std::function<void()> onGenerate,
            juce::Colour accentColour)
    : index_ (index),
      file_ (file),
      thumbnail_ (1024, formats, thumbnails),
      onSelectionChanged_ (std::move (onSelectionChanged)),
      onOpen_ (std::move (onOpen)),
      onPlay_ (std::move (onPlay)),
      onGenerate_ (std::move (onGenerate)),
      accentColour_ (accentColour)
{
    addAndMakeVisible (selectToggle_);
    selectToggle_.onClick = [this]
    {
        selected_ = selectToggle_.getToggleState();

        if (onSelectionChanged_)
            onSelectionChanged_ (selected_);
    };

    thumbnail_.addChangeListener (this);
    setDisplayFile (file);
}

void Tile::setSelected (bool selected)
{
    selected_ = selected;
    selectToggle_.setToggleState (selected, juce::dontSendNotification);
}

void Tile::setDisplayFile (const juce::File& file)
{
    displayFile_ = file;
    thumbnail_.setSource (new juce::FileInputSource (file, true));
    repaint();
}

void Tile::setExpandedIndex (int expandedIndex)
{
    for (auto* button : std::initializer_list<juce::Button*> { &recycleButton_, &simpleDot_, &creativeDot_, &impactDot_ })
        button->setVisible (expandedIndex == index_);

    dimmed_ = expandedIndex >= 0 && expandedIndex != index_;
    repaint();
}

void Tile::setEngineName (const juce::String& engineId)
{
    for (auto* dot : { &simpleDot_, &creativeDot_, &impactDot_ })
        if (std::exchange (dot->active, dot->engineId == engineId) != (dot->engineId == engineId))
            dot->repaint();
}

void Tile::setPlaybackState (bool playing, float progress, bool fading, float fadeAlpha)
{
    isPlaying_ = playing;
    playbackProgress_ = progress;
    isFading_ = fading;
    fadeAlpha_ = fadeAlpha;
}

void Tile::mouseMove (const juce::MouseEvent&) {}
void Tile::mouseEnter (const juce::MouseEvent&) {}
void Tile::mouseExit (const juce::MouseEvent&) {}
void Tile::mouseDown (const juce::MouseEvent&) {}
void Tile::mouseDrag (const juce::MouseEvent&) {}
void Tile::mouseUp (const juce::MouseEvent&) {}

void Tile::paint (juce::Graphics& g)
{
    g.setColour (juce::Colours::black);
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 10.0f);
    g.setColour (waveformColour_);
    thumbnail_.drawChannel (g, getLocalBounds().reduced (6), 0.0, thumbnail_.getTotalLength(), 0, 1.0f);
}

void Tile::resized()
{
    selectToggle_.setBounds (6, getHeight() - 26, 20, 20);
}

} // namespace kv5

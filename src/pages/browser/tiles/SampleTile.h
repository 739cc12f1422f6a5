#pragma once

#include "ui/ThumbnailLoader.h"
#include "classification/DrumCategory.h"

namespace kv5
{

class SampleBrowserPage;

/** One sample of the browser's grid: its waveform, markings and playback, its trim handles and its menu.

    The page writes the public fields. A callback may rebuild the grid and so delete the tile that calls it.
    Its painting, its menu and its buttons each have a SampleTile<Theme>.cpp.
*/
class SampleTile : public juce::Component,
                   private juce::ChangeListener
{
public:
    /** The round "V" that opens the variations; a popup click offers the engines. */
    class CircleButton : public juce::Button
    {
    public:
        CircleButton();

        void mouseUp (const juce::MouseEvent& event) override;
        void paintButton (juce::Graphics& g, bool highlighted, bool pressed) override;

        std::function<void()> onOptions;
        std::function<void (const juce::String& engineId)> onChooseEngine;
        juce::Colour ringColour; ///< Cyan while transparent.
    };

    /** Makes the open variations anew. */
    class RecycleButton : public juce::Button
    {
    public:
        RecycleButton();

        void paintButton (juce::Graphics& g, bool highlighted, bool pressed) override;

        juce::Colour ringColour; ///< Cyan while transparent.
    };

    /** Chooses one variation engine. */
    class EngineDotButton : public juce::Button
    {
    public:
        explicit EngineDotButton (const juce::String& engine);

        bool hitTest (int x, int y) override;
        void paintButton (juce::Graphics& g, bool highlighted, bool pressed) override;

        juce::Colour colour;
        juce::String engineId;
        bool active = false;
    };

    //==============================================================================
    /** The format manager and the thumbnail cache must outlive the tile. */
    SampleTile (int index,
                const juce::File& file,
                juce::AudioFormatManager& formats,
                juce::AudioThumbnailCache& thumbnails,
                std::function<void (bool)> onSelectionChanged,
                std::function<void()> onOpen,
                std::function<void()> onPlay,
                std::function<void()> onGenerate,
                juce::Colour accentColour);

    /** Sets the tick without telling anybody. */
    void setSelected (bool selected);

    /** Draws the waveform of this file: the sample as it is now, or its edited copy. */
    void setDisplayFile (const juce::File& file);

    /** Shows the recycle button and the engine dots when the open variations are this sample's, dims the tile when
        they are another's. -1 for none.
    */
    void setExpandedIndex (int expandedIndex);
    void setEngineName (const juce::String& engineId);

    /** Repaints only when something has changed. */
    void setPlaybackState (bool playing, float progress, bool fading, float fadeAlpha);
    void updatePlaybackProgress (float progress);
    void requestAnimationFrame();

    /** Takes fractions of the sample, and shows the CUT button unless they span all of it. */
    void setTrim (float start, float end);
    bool hasPendingTrim() const noexcept { return trimStart_ > 0.001f || trimEnd_ < 0.999f; }
    bool isBeingTrimmed() const noexcept { return draggedHandle_ != noHandle || hasPendingTrim(); }

    struct Letter
    {
        juce::String text;
        juce::Colour colour;
    };

    /** That of the manual category, else of the confident learned one. Loops have none. */
    std::optional<Letter> getLetter() const;

    void mouseMove (const juce::MouseEvent& event) override;
    void mouseEnter (const juce::MouseEvent& event) override;
    void mouseExit (const juce::MouseEvent& event) override;
    void mouseDown (const juce::MouseEvent& event) override;
    void mouseDrag (const juce::MouseEvent& event) override;
    void mouseUp (const juce::MouseEvent& event) override;
    void paint (juce::Graphics& g) override;
    void resized() override;

    //==============================================================================
    static constexpr int noHandle = 0, startHandle = 1, endHandle = 2;

    const int index_;
    juce::File file_, displayFile_;
    bool selected_ = false, dimmed_ = false, hovered_ = false;

    bool isPlaying_ = false, isFading_ = false;
    float playbackProgress_ = 0.0f, fadeAlpha_ = 0.0f;

    float trimStart_ = 0.0f, trimEnd_ = 1.0f; ///< The pending trim, as fractions of the sample.
    int draggedHandle_ = noHandle;
    bool draggingHandle_ = false;

    bool isManual_ = false;
    DrumCategory manualCategory_ = DrumCategory::Unknown, mlCategory_ = DrumCategory::Unknown;
    float mlConfidence_ = 0.0f;
    bool wasMLConfident_ = false;

    int songIndex_ = -1;
    juce::String songName_;

    juce::TextButton trimButton_ { "CUT" };
    juce::ToggleButton selectToggle_;
    CircleButton variationButton_;
    RecycleButton recycleButton_;
    EngineDotButton simpleDot_ { "simple" };
    EngineDotButton creativeDot_ { "creative" };
    EngineDotButton impactDot_ { "impact" };
    juce::AudioThumbnail thumbnail_; ///< Of length 0 until it is loaded.

    std::function<void (bool selected)> onSelectionChanged_;
    std::function<void()> onOpen_, onPlay_, onGenerate_;
    std::function<void (int index, DrumCategory category, bool reset)> onClassifyOverride_;
    std::function<void (int index, bool shift)> onClick_;

    juce::Colour accentColour_; ///< That of the sample's variation engine.
    juce::Colour waveformColour_ { 0xff00ffff };

private:
    static constexpr juce::uint32 trimGreen = 0xff00cc44;

    SampleBrowserPage* findPage() const;

    /** Works on copies of the callback and its arguments, since it may delete the tile that holds them. */
    template <class Callback, class... Arguments>
    static void callSafely (Callback callback, Arguments... arguments)
    {
        if (callback != nullptr)
            callback (arguments...);
    }

    /** The same for an operation of the page. Does nothing outside a page. */
    template <class Operation, class... Arguments>
    void askPage (Operation operation, Arguments... arguments)
    {
        if (auto* page = findPage())
            (page->*operation) (arguments...);
    }

    void addSelectToggle();
    void addVariationButtons();
    void addTrimButton();
    void chooseEngine (const juce::String& engineId);

    juce::Rectangle<float> getInnerArea() const { return getLocalBounds().toFloat().reduced (6.0f); }
    float getHandleX (float fraction) const;
    int findHandleAt (float x) const;
    void dragHandleTo (float x);
    void dragOut();

    // Painting
    void paintWaveform (juce::Graphics& g);
    void paintProgress (juce::Graphics& g) const;
    void paintTrim (juce::Graphics& g) const;
    bool isLoop() const;
    bool isLong() const; ///< But for a hit that only silence follows, once the analysis has heard it to its end.

    /** -1 when the sample isn't locked to a note. */
    int getLockedNote() const;
    static juce::String nameOfNote (int note) { return juce::MidiMessage::getMidiNoteName (note, true, true, 4); }

    /** The thumbnail is loaded. */
    void changeListenerCallback (juce::ChangeBroadcaster*) override { repaint(); }

    // Menu. With a numSamples above 1 it speaks of the selection.
    static void showMenuOf (juce::Component& component, juce::PopupMenu menu, std::function<void (int)> onChosen);
    void showTileMenu();
    juce::PopupMenu createMenu (int numSamples) const;
    void handleMenuChoice (int id, int numSamples);
    void publishSample (const std::string& topic, const juce::String& request) const;
    void classifyAs (DrumCategory category, juce::Colour colour, int numSamples);
    void classifyAsCustom (int position, int numSamples);
    void overrideClassification (DrumCategory category, juce::Colour colour);

    ThumbnailLoader thumbnailLoader_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SampleTile)
};

} // namespace kv5

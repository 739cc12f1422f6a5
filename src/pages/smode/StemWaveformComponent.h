#pragma once

#include "core/Worker.h"
#include "model/SModeSegmentModel.h"
#include "pages/smode/PeakTable.h"

#include <optional>

namespace kv5
{

/** The lane of one stem: its waveform under a tempo grid, and its segments, which the mouse makes, moves and plays.

    Edits go straight into the model; the lane keeps only its view. Whoever writes one of the public fields repaints it.
*/
class StemWaveformComponent : public juce::Component,
                              public juce::Timer
{
public:
    /** The sweep across a segment while it sounds. */
    struct SegmentAnimation
    {
        double startMs = 0.0;
        double durationSeconds = 0.0;
        float progress = 0.0f;
        bool looping = false;
    };

    enum class Edge
    {
        None,
        Start,
        End
    };

    StemWaveformComponent (SModeSegmentModel&, int stemIndex, juce::Colour stemColour);

    using SegmentCallback = std::function<void (int stemIndex, int segmentIndex)>;

    SegmentCallback onSegmentSelected, onSegmentClicked, onSegmentLoopToggled;
    SegmentCallback onSegmentDragOut, onMultiSegmentDragOut, onMidiLearnRequested;
    std::function<void()> onSegmentsChanged;
    SegmentCallback onSegmentDeleted; ///< After onSegmentsChanged, with the index that it had.
    std::function<void (double startSeconds, double endSeconds)> onViewRangeChanged;
    std::function<void (int stemIndex, double beatsPerSegment)> onGridQuickAssign;
    std::function<void (int stemIndex, double offsetSeconds)> onGridOffsetChanged;
    std::function<void (int stemIndex)> onFocusToggled, onRemoveRequested, onLinkToggled;
    std::function<void (int stemIndex, bool isExcluded)> onQuickAssignToggled;

    const int stemIndex;
    const juce::Colour stemColour;

    double viewStartSeconds = 0.0;
    double viewEndSeconds = 0.0;
    double tempoBpm = 0.0;          ///< 0: no grid
    double gridOffsetSeconds = 0.0; ///< the first line
    int gridDivision = 4;           ///< lines in four beats
    double playheadSeconds = -1.0;  ///< below 0: none
    bool snapEnabled = true;
    bool freeformEnabled = false; ///< wins over snapEnabled
    bool tooltipsEnabled = true;
    bool excludedFromQuickAssign = false;

    static juce::String midiNoteToName (int note);

    /** Unlike the user's zoom and pan it is not reported. */
    void setViewRange (double startSeconds, double endSeconds);

    /** Sets playheadSeconds and repaints no more than the line. */
    void movePlayhead (double seconds);
    void refreshLinkButton();
    void refreshSoloAndMute();

    void startSegmentAnimation (int segmentIndex, double durationSeconds, bool looping);
    void stopSegmentAnimation (int segmentIndex);
    void flashSegment (int segmentIndex);
    const std::map<int, SegmentAnimation>& getAnimations() const noexcept { return animations; }

    int sampleToPixel (juce::int64 sample) const;
    int timeToPixel (double seconds) const;
    double pixelToTime (int x) const;
    juce::int64 pixelToSample (int x) const;

    /** Also to where lines would be before the first one, so the result may be negative. */
    juce::int64 snapToGrid (juce::int64 sample) const;
    bool isNearGridLine (int x) const;

    void resized() override;
    void visibilityChanged() override;
    void timerCallback() override;

    //==============================================================================
    // StemWaveformSpectral.cpp

    /** Takes the colours that the model has kept, or computes them on a worker and keeps them there. */
    void computeSpectralColorsAsync();

    /** Blocks, and keeps nothing in the model. */
    void computeSpectralColors();

    /** Empty until they are ready. */
    const std::vector<juce::Colour>& getSpectralColours() const noexcept { return spectralColours; }

    //==============================================================================
    // StemWaveformPaint.cpp

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;

    //==============================================================================
    // StemWaveformMouse.cpp

    /** Of overlapping segments the later one; -1 for none. */
    int findSegmentAtX (int x) const;

    /** Leaves the index alone when there is no edge. */
    Edge findSegmentEdge (int x, int& segmentIndex) const;

    /** Their items act by themselves, as long as the lane lives. */
    juce::PopupMenu createButtonStripMenu();
    juce::PopupMenu createSegmentMenu (int segmentIndex);
    juce::PopupMenu createEmptyAreaMenu();

    void mouseMove (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;

private:
    enum class DragMode
    {
        None,
        Create,
        ResizeStart,
        ResizeEnd,
        GridDrag
    };

    /** From a press to its release. */
    struct Drag
    {
        DragMode mode = DragMode::None;
        int startX = 0, currentX = 0;
        int segment = -1; ///< whose edge moves or, without a mode, which may still be dragged out
        bool takesAllSelected = false;
        double gridOffsetAtStart = 0.0;
        juce::Range<juce::int64> framesAtStart; ///< of the segment whose edge was pressed
        bool hasMovedEdge = false;
    };

    struct Pan
    {
        int startX = 0;
        double viewStartSeconds = 0.0, viewEndSeconds = 0.0;
    };

    struct Hint
    {
        bool isAboutGrid = false;
        juce::Point<int> position;
    };

    /** Everything that the still picture shows and that can change unannounced. */
    struct PictureKey
    {
        std::tuple<juce::Rectangle<int>, float, double, double, double, double, int, double> viewAndGrid;
        std::tuple<const void*, juce::String, bool> stem;
        std::vector<std::tuple<juce::int64, juce::int64, int, bool, bool>> segments;

        bool operator== (const PictureKey& other) const { return viewAndGrid == other.viewAndGrid && stem == other.stem && segments == other.segments; }
    };

    void setUpButtons();
    void toggleSolo();
    void toggleMute();
    double getViewSeconds() const noexcept { return viewEndSeconds - viewStartSeconds; }
    bool hasView() const noexcept { return getViewSeconds() > 0.0 && waveformArea.getWidth() > 0; }
    bool hasGrid() const noexcept { return tempoBpm > 0.0 && gridDivision > 0; }
    double getStemSeconds (double withoutAudio) const;
    std::vector<double> getGridLineTimes() const;

    /** Without height when the segment is out of view; without width when it is narrower than a pixel. */
    juce::Rectangle<int> getVisibleBounds (const Segment&) const;
    void repaintSegment (int segmentIndex);
    void setSpectralColours (std::vector<juce::Colour>);
    void keepSpectralColoursInModel (const juce::AudioBuffer<float>& analysed, double sampleRate);
    juce::Colour getColourAt (double seconds) const;

    PictureKey getPictureKey (float scale) const;
    void updatePicture (float scale);
    void drawStill (juce::Graphics&);
    void drawTitle (juce::Graphics&, const StemData&) const;
    void drawGrid (juce::Graphics&) const;
    void drawWaveform (juce::Graphics&, const StemData&);
    void drawSegments (juce::Graphics&, const StemData&) const;
    void drawSegmentMarks (juce::Graphics&, const Segment&, juce::Rectangle<int> bounds) const;
    void drawAnimations (juce::Graphics&) const;
    void drawNewSegment (juce::Graphics&) const;
    void drawPlayhead (juce::Graphics&) const;
    void drawHint (juce::Graphics&) const;

    void startDrag (int x, juce::ModifierKeys);
    void pressSegment (int segmentIndex, juce::ModifierKeys);
    void selectOnly (int segmentIndex);
    void dragEdge (int x);
    void releaseEdge (const Drag& finished, juce::ModifierKeys);
    void createSegment (int fromX, int toX);
    void changeView (double startSeconds, double lengthSeconds);
    void setHint (std::optional<Hint>);
    void showMenuAt (juce::PopupMenu, juce::Point<int> position);
    void addMenuItem (juce::PopupMenu&, int itemId, const juce::String& text, std::function<void()> action);

    SModeSegmentModel& model;

    juce::Rectangle<int> buttonStripArea, waveformArea;
    juce::TextButton soloButton { "S" }, muteButton { "M" }, linkButton { "L" };
    juce::DrawableButton focusButton { "Focus", juce::DrawableButton::ImageFitted };

    Drag drag;
    std::optional<Pan> pan;
    std::optional<Hint> hint;
    std::map<int, SegmentAnimation> animations;

    std::vector<juce::Colour> spectralColours;
    std::optional<smode::PeakTable> peaks;

    /** All but what moves: thousands of columns, lines and segments are too many to draw for every step of the playhead. */
    juce::Image picture;
    PictureKey pictureKey;

    Worker colourWorker { "Stem colours" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (StemWaveformComponent)
};

} // namespace kv5

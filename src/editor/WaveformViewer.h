#pragma once

#include "editor/PeakEnvelope.h"

namespace kv4juce
{

/** The whole sample as an envelope, with handles for its fades and trims. The upper half belongs to the fades, the lower
    to the trims and to playing. Edits and the wish to play leave through callbacks. Message thread only.
*/
class WaveformViewer : public juce::Component, public juce::Timer
{
public:
    enum class Zone
    {
        None,
        FadeIn,
        FadeOut,
        TrimStart,
        TrimEnd,
        PlayArea
    };

    WaveformViewer();

    /** After every move of a handle by the mouse. */
    std::function<void (float newFadeIn)> onFadeInDragged;
    std::function<void (float newFadeOut)> onFadeOutDragged;
    std::function<void (float trimStart, float trimEnd)> onTrimDragged;

    std::function<void (float gainDb)> onGainChanged;
    std::function<void()> onPlayRequested;

    /** At most every 50 ms for each fade, and at the end of a drag whose last move was held back. */
    std::function<void()> onFadeChanged;
    std::function<void()> onTrimChanged;

    /** The sample after the effects, of any length. It is not kept, so it may refer to the owner's samples. */
    std::function<juce::AudioBuffer<float>()> processedAudioProvider;

    /** While this returns what it did when processed audio last arrived, the provider is not asked again. */
    std::function<juce::uint64()> processedAudioRevision;

    /** Shows a new sample without fades and trims. Calls nobody. Its envelope is made here unless it is given. */
    void setAudioData (const juce::AudioBuffer<float>& audio, double newSampleRate, SharedEnvelope envelope = nullptr);
    void clearAudio();

    /** Shows the sample after the effects, trimmed, faded and with the gain. */
    void updateProcessedAudio (const juce::AudioBuffer<float>& processed);

    /** Stands for what the provider has at the present revision, and spares mixing it. Drawn from the next update on. */
    void setProcessedEnvelope (SharedEnvelope envelope);

    void setFadeIn (float position);
    void setFadeOut (float position);

    /** Each stays 0.01 away from the other. */
    void setTrimStart (float position);
    void setTrimEnd (float position);

    /** Moves all four at once, wherever they stood. Calls nobody. */
    void setHandles (const EditHandles& newHandles);

    void setGain (float newGainDb);

    /** These only change the drawing. */
    void play();
    void stop();
    void setPlayPosition (double seconds);

    void generateDisplayWaveform();
    void updateDisplayWaveformWithProcessing();
    static std::vector<float> generateDisplayWaveformFromData (const std::vector<float>& data, int numPoints);

    static juce::Rectangle<int> getZoneRect (Zone zone, const juce::Rectangle<int>& bounds);
    Zone detectZone (const juce::Point<int>& point, const juce::Rectangle<int>& bounds) const;
    static int positionToPixel (float position, const juce::Rectangle<int>& area);
    static float pixelToPosition (int x, const juce::Rectangle<int>& area);
    static bool isPlayButtonClicked (const juce::Point<int>& point, const juce::Rectangle<int>& bounds);

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;
    bool keyPressed (const juce::KeyPress&) override;
    void resized() override;
    void timerCallback() override;

    // For the owner to read.
    std::vector<float> displayPoints;       ///< Peaks; 1 is full scale.
    float fadeIn = 0.0f, fadeOut = 1.0f;    ///< Where the fade-in ends and the fade-out starts, as fractions of what is kept.
    float trimStart = 0.0f, trimEnd = 1.0f; ///< Fractions of the whole.
    float gainDb = 0.0f, playPosition = 0.0f;
    bool isPlaying = false;

private:
    static constexpr int margin = 10;
    static constexpr Zone handles[] { Zone::FadeIn, Zone::FadeOut, Zone::TrimStart, Zone::TrimEnd };

    float getHandlePosition (Zone handle) const;
    bool isSet (Zone handle) const;
    float positionOfMouse (const juce::MouseEvent&) const;
    void dragHandleTo (float position);
    void showFadeChange (std::optional<double>& lastReportMs);
    void reportFadeChange();
    void showTrimChange();
    const PeakEnvelope& getEnvelopeAfterEffects();
    std::vector<float> getEditedPeaks (const PeakEnvelope& envelope) const;
    void updateCursor (Zone zone);
    void keepKeyboardFocus();

    void drawWaveform (juce::Graphics&, const juce::Rectangle<int>& bounds) const;
    void drawHandleMarkers (juce::Graphics&, const juce::Rectangle<int>& bounds) const;
    void drawHandleLines (juce::Graphics&, const juce::Rectangle<int>& bounds) const;
    void drawZoneOverlays (juce::Graphics&, const juce::Rectangle<int>& bounds) const;

    SharedEnvelope original = std::make_shared<PeakEnvelope> (std::vector<float>()), afterEffects = original;
    std::optional<juce::uint64> revisionAfterEffects;
    double sampleRate = 44100.0;
    Zone hoverZone = Zone::None, dragZone = Zone::None, pressZone = Zone::None;
    juce::Point<int> pressPosition;
    bool mouseInside = false, hasUnreportedFade = false;
    std::optional<double> lastFadeInReportMs, lastFadeOutReportMs;
};

} // namespace kv4juce

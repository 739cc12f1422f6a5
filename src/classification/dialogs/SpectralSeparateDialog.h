#pragma once

#include "audio/DeviceRateResampler.h"
#include "core/TaggedLog.h"
#include "core/Worker.h"
#include "audio/BufferAudioSource.h"
#include "separation/BandPattern.h"
#include "separation/ShapedBands.h"

namespace kv5
{

/** Splits a drum loop into five bands that the user shapes and hears, and turns each into a step pattern of a category.

    The bands are computed on a worker, one update at a time: what changes meanwhile goes into the next one.
*/
class SpectralSeparateDialog : public juce::Component,
                               public juce::AsyncUpdater
{
public:
    class WaveformsTab;
    class AnalysisTab;

    static constexpr int numBands = ShapedBands::numBands;

    /** A pattern and the name of its category, in UTF-8, for each band that counts. */
    using ApplyCallback = std::function<void (const std::vector<std::vector<bool>>&, const std::vector<std::string>&)>;

    enum class Tab
    {
        Waveforms,
        Analysis
    };

    /** The pattern is that of the last analysis, whatever has changed since. */
    struct BandInfo : ShapedBands::Band,
                      BandPattern
    {
        juce::String name;
        juce::Colour colour;
        BandProcessor::Settings settings;
        bool solo = false, mute = false; ///< Marks only: a band is always heard alone.
        bool included = true;
        juce::String category;
    };

    SpectralSeparateDialog (juce::AudioBuffer<float> loop, double loopSampleRate, int numBars, int beatsPerBar, ApplyCallback onApply);
    ~SpectralSeparateDialog() override;

    const BandInfo& getBand (int index) const { return bands.at ((size_t) index); }

    /** False once the results of the next three have arrived. */
    bool isWorking() const noexcept { return isUpdating || isUpdatePending(); }

    void runSeparation();
    void updateBandDisplayBuffers() { triggerAsyncUpdate(); }
    void analyzePatterns();

    /** Calls back, at most once, and closes the window. */
    void applyPatterns();
    void switchToTab (Tab tab);

    /** Plays the band once, as it is shaped now; stops it when it is playing. */
    void playBand (int index);
    void stopPlayback();

    void paint (juce::Graphics&) override;
    void resized() override;
    void handleAsyncUpdate() override;

private:
    struct Palette
    {
        static constexpr juce::uint32 panel = 0xff202035, dimText = 0xff808090;
    };

    struct Request
    {
        std::optional<ShapedBands::Crossovers> crossovers; ///< Empty while the bands stay split as they are.
        ShapedBands::PerBand<BandProcessor::Settings> settings;
        bool analyses = false;
    };

    struct Update
    {
        std::optional<juce::Result> separation;
        ShapedBands::PerBand<ShapedBands::Band> bands;
        std::optional<ShapedBands::PerBand<BandPattern>> patterns;
    };

    static constexpr TaggedLog logLine { "[SpectralSeparateDialog] " };

    void addCrossoverControls();
    void addButton (juce::TextButton&, std::function<void()> onClick);
    void updateTabButtonStyles();
    void setStatus (const juce::String& text) { statusLabel.setText (text, juce::dontSendNotification); }
    void enableApply (bool isEnabled);
    void closeWindow();

    /** On the worker. */
    Update compute (const Request& request, const Worker::Job& job);
    void show (const Update& update);
    void showPatterns (const ShapedBands::PerBand<BandPattern>& patterns);

    void setupAudio();
    void cleanupAudio();

    const int numSourceSamples;
    const double sampleRate;
    const int numSteps;
    ApplyCallback onApply;
    ShapedBands shapedBands; ///< The worker's own.
    ShapedBands::PerBand<BandInfo> bands;
    Request nextRequest;
    bool isUpdating = false, hasChangedMeanwhile = false;

    Tab currentTab = Tab::Waveforms;
    juce::TextButton waveformsTabButton { "Waveforms" }, analysisTabButton { "Analysis" };
    juce::Label crossoverTitleLabel { {}, "CROSSOVER FREQUENCIES" };
    std::array<juce::Slider, numBands - 1> crossoverSliders;
    std::array<juce::Label, numBands - 1> crossoverLabels;
    juce::TextButton analyzeButton { "Analyze" }, applyButton { "Apply" }, closeButton { "Close" };
    juce::Label statusLabel { {}, "Ready - Separation is instant (FFT-based)" };
    std::unique_ptr<WaveformsTab> waveformsTab;
    std::unique_ptr<AnalysisTab> analysisTab;

    std::shared_ptr<const juce::AudioBuffer<float>> playedBuffer; ///< What the source's buffer refers to.
    BufferAudioSource audioSource;
    DeviceRateResampler rateConverter { audioSource, sampleRate };
    juce::AudioSourcePlayer audioPlayer;
    int playingBand = -1;

    Worker worker { "SpectralSeparation" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (SpectralSeparateDialog)
};

/** Opens the dialog in a modal window over the parent and returns at once. Only "Apply" calls back. */
void showSpectralSeparateDialog (juce::Component* parent, const juce::AudioBuffer<float>& loop, double sampleRate, int numBars, int beatsPerBar,
                                 SpectralSeparateDialog::ApplyCallback onApply);

} // namespace kv5

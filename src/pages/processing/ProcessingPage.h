#pragma once

#include "analysis/BeatGrid.h"
#include "pages/processing/GifAnimatedBackground.h"
#include "pages/processing/LoadingAnimation.h"
#include "pages/processing/TiledFrame.h"
#include "ui/DriftingBackdrop.h"

namespace kv5
{

/** Shows how far the separation or slicing of a file has come.

    For every job its owner calls resetForNewJob(), writes the job's context into the public members and
    repaints the page. Message thread only.
*/
class ProcessingPage : public juce::Component,
                       public juce::Timer
{
public:
    ProcessingPage();
    ~ProcessingPage() override;

    /** The user pressed HOME. The job goes on. */
    std::function<void()> onBack;

    juce::File inputFile;
    int jobMode = 1; ///< A ProcessingMode.
    juce::String statusText;
    int currentFile = 1; ///< Counts from 1.
    int totalFiles = 1;

    /** Kept for the owner, not shown. */
    BeatGridInfo beatGrid;
    std::vector<double> slicePoints; ///< Seconds.

    /** Decodes the backdrop with its frame, the sprite sheet and a landscape ahead of their first display. */
    void preloadResources();

    bool isBackdropLoaded() const noexcept { return backdrop.isValid(); }

    /** Puts the page back to its beginning; the file and the mode stay. */
    void resetForNewJob();

    /** When the user is led back to the job that they have left by HOME. */
    void resumeJob() noexcept { isDismissed = false; }

    /** False from a press on HOME until the job is resumed or the next one begins. */
    bool acceptsJobData() const noexcept { return ! isDismissed; }

    /** Takes 0 to 100. Ignored unless the page accepts job data. */
    void setProgress (double percent);

    /** The lines as they are shown; empty when one is left out. */
    juce::String getPercentText() const;
    juce::String getFileCounterText() const;
    juce::String getHintText() const;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;
    void timerCallback() override;

private:
    void loadBackdropOnce();
    void loadLandscapeOnce (const char* logBefore, const char* logAfter);
    void startAnimations();
    void stopAnimations();
    void goHome();

    bool isSeparating() const noexcept;
    bool isBatch() const noexcept { return totalFiles > 1; }

    void drawTitle (juce::Graphics&) const;
    void drawFileBadge (juce::Graphics&, int y) const;
    void drawProgressBar (juce::Graphics&, int y) const;
    void drawCentredLine (juce::Graphics&, const juce::String& text, const juce::Font&, juce::Colour, int y, int height) const;

    double progress = 0.0; ///< 0 to 1.
    bool isDismissed = false, isBackdropRequested = false, isLandscapeLoaded = false;

    DriftingBackdrop backdrop;
    TiledFrame frame;
    juce::Rectangle<int> viewport;
    GifAnimatedBackground landscape;
    LoadingAnimation loadingAnimation;
    juce::TextButton homeButton { "HOME" };
    Worker decoder { "Processing backdrop" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ProcessingPage)
};

} // namespace kv5

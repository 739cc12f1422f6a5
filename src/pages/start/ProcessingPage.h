#pragma once

#include "analysis/BeatGrid.h"
#include "core/NamedPage.h"

namespace kv5
{

/** Shows how far the separation or slicing of a file has come.

    Its owner writes the job's context into the public members and repaints the page.
*/
class ProcessingPage : public NamedPage
{
public:
    ProcessingPage();

    std::function<void()> onHome;

    juce::File currentFile;
    int jobKind = 1; // a ProcessingMode
    juce::String statusText;
    int fileIndex = 1; // counts from 1
    int fileCount = 1;
    BeatGridInfo beatGrid;
    std::vector<double> slicePoints; // seconds

    /** Decodes the page's pictures ahead of its first display. */
    void preloadResources();

    /** Puts the page back to its beginning; called before every job. */
    void resetForNewJob();

    /** Takes 0 to 100. */
    void setProgress (double percent);

private:
    juce::String getDetail() const override;

    double progress = 0.0; // 0 to 1
};

} // namespace kv5

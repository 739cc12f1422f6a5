#include "pages/start/ProcessingPage.h"

namespace kv5
{

ProcessingPage::ProcessingPage() : NamedPage ("Processing") {}

void ProcessingPage::preloadResources() {}

void ProcessingPage::resetForNewJob()
{
    progress = 0.0;
    statusText = "Initializing...";
    fileIndex = 1;
    fileCount = 1;
    repaint();

    juce::Logger::writeToLog ("[ProcessingPage] Reset for new job");
}

void ProcessingPage::setProgress (double percent)
{
    progress = juce::jlimit (0.0, 1.0, percent / 100.0);
    repaint();
}

juce::String ProcessingPage::getDetail() const
{
    if (statusText.isEmpty())
        return {};

    return currentFile.getFileName() + "  " + juce::String (juce::roundToInt (progress * 100.0)) + "%  " + statusText;
}

} // namespace kv5

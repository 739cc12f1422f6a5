#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

SampleBrowserPage::SampleBrowserPage() : NamedPage ("Sample Browser") {}

void SampleBrowserPage::loadFolder (const juce::File& folder, bool)
{
    libraryMode_ = false;
    currentFolder_ = folder;
    repaint();

    if (onGridReady)
        onGridReady();
}

void SampleBrowserPage::loadBatchResults (const juce::File& folder, const std::map<juce::String, std::vector<juce::File>>&)
{
    loadFolder (folder, true);
}

void SampleBrowserPage::enterLibraryMode()
{
    libraryMode_ = true;
    repaint();
}

void SampleBrowserPage::loadLibraryFolder (const juce::File& folder)
{
    libraryMode_ = true;
    currentLibraryFolder_ = folder;
    repaint();
}

void SampleBrowserPage::setDetectedBPM (double) {}
void SampleBrowserPage::updateSampleAudio (int, const juce::AudioBuffer<float>&, const juce::String&) {}
void SampleBrowserPage::stopBackgroundWork() {}
void SampleBrowserPage::logMLStatus() {}

juce::String SampleBrowserPage::getDetail() const
{
    return (libraryMode_ ? currentLibraryFolder_ : currentFolder_).getFullPathName();
}

} // namespace kv5

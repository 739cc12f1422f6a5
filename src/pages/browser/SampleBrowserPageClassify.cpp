#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::applyClassificationOverride (int, DrumCategory, bool) {}
void SampleBrowserPage::classifySelectedSamples (DrumCategory, const juce::Colour&) {}
void SampleBrowserPage::classifySelectedAsCustom (const CustomCategory&) {}
void SampleBrowserPage::classifyFolderSamples (const juce::File&, DrumCategory, const juce::Colour&) {}
void SampleBrowserPage::classifyFolderAsCustom (const juce::File&, const CustomCategory&) {}
void SampleBrowserPage::loadClassifications() {}
void SampleBrowserPage::saveClassifications() {}
void SampleBrowserPage::forgetManualClassifications() {}

} // namespace kv5

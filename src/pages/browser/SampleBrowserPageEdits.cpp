#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::cleanupTrimBackups() {}
void SampleBrowserPage::updateSampleAudio (int, const juce::AudioBuffer<float>&, const juce::String&) {}

} // namespace kv5

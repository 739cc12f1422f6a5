#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::segmentFolderByCategory (const juce::File&) {}

} // namespace kv5

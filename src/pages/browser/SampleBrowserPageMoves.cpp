#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::moveSampleToFolder (int) {}
void SampleBrowserPage::moveSelectedSamplesToFolder() {}

} // namespace kv5

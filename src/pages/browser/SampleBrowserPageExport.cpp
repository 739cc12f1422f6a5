#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::showExportDialog() {}
void SampleBrowserPage::showExportToLibraryDialog() {}

} // namespace kv5

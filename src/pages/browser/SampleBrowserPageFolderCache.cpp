#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::loadFolderCacheFromDisk() {}
void SampleBrowserPage::saveFolderCacheToDisk() {}

} // namespace kv5

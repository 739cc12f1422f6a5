#pragma once

#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

/** One voice of the preview chain. */
class SampleBrowserPage::OneShot
{
};

} // namespace kv5

#pragma once

namespace kv5
{

/** Draws all windows as large as the desktop asks for, now and whenever that changes: the framework heeds only whole factors. */
void followDesktopScale();

} // namespace kv5

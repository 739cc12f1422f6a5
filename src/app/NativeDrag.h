#pragma once

namespace kv5
{

/** Registers the drag types on the window's native view, so that files dragged from other programs reach it.

    On Linux it mends the framework's own drag and drop; Windows needs nothing.
*/
void registerNativeDragTypes (void* nativeView);

} // namespace kv5

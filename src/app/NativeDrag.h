#pragma once

namespace kv5
{

/** Registers the drag types on the window's native view, so that files dragged from other programs reach it.

    Only macOS needs it: elsewhere the framework's own drag and drop is enough.
*/
void registerNativeDragTypes (void* nativeView);

} // namespace kv5

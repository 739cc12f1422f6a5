#pragma once

#include "core/DataPaths.h"
#include "core/SafeFiles.h"
#include "ui/SaveWarning.h"

namespace kv5
{

/** In place of the framework's performExternalDragDropOfFiles. On Linux that makes addresses of the paths without escaping what means
    something else there, so that other programs looked in vain for a "Kick F#.wav". None may be moved: on a Mac, it would offer them for that
    alone, and programs that copy files or refer to them take none then.
*/
inline void dragFilesOut (juce::StringArray paths, juce::Component* source = nullptr)
{
    // The button may have been released while the files were written: the next click anywhere would drop them.
    if (! juce::ModifierKeys::getCurrentModifiersRealtime().isAnyMouseButtonDown())
        return;

#if JUCE_LINUX
    for (auto& path : paths)
        path = juce::URL (juce::File (path)).toString (false);
#endif

    juce::DragAndDropContainer::performExternalDragDropOfFiles (paths, false, source);
}

/** For a temporary file: projects in other programs may refer to what is dragged there. So each drag hands out a copy of its own under that
    name, which is kept.
*/
inline void dragCopyOut (const juce::File& file, const juce::String& name, juce::Component* source = nullptr)
{
    const auto copy = nextFreeFile (DataPaths::getDraggedFilesDirectory(), name, file.getFileExtension());

    if (copyCompletely (file, copy))
        return dragFilesOut ({ copy.getFullPathName() }, source);

    copy.deleteFile();
    warnOfFailedSave (copy);
}

} // namespace kv5

#pragma once

#include "core/DataPaths.h"
#include "core/Juce.h"

namespace kv5
{

/** Decodes a picture of resources/, named as for embeddedResource(): "REF_png". Invalid when that fails. Any thread. */
juce::Image decodeEmbeddedImage (const char* name);

/** The same, but decoded once for all who hold it.

    Message thread only. Callers share its pixels: copy it before drawing on it.
*/
juce::Image loadEmbeddedImage (const char* name);

/** The first "Korvane5/backdrop.png" or "backdrop.png" that decodes, in the folder or its nine nearest parents,
    or else the embedded backdrop. Any thread.
*/
juce::Image findBackdropImage (juce::File folder = DataPaths::getExecutableFile().getParentDirectory());

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The WAV and AIFF files that lie directly in a folder, by name without regard to case. Not for the message thread.

    The platform's search index is asked first, unless the files are too fresh for it to know them.
    After shouldStop has said so, the list is incomplete.
*/
juce::Array<juce::File> listSamples (const juce::File& folder, bool fresh, const std::function<bool()>& shouldStop);

/** The visible audio files anywhere below a folder of the library, by path; none when the folder has gone meanwhile.
    Otherwise as above.
*/
juce::Array<juce::File> listLibrarySamples (const juce::File& folder, const std::function<bool()>& shouldStop);

/** Without regard to case. */
bool isBeforeByPath (const juce::File& a, const juce::File& b);
void sortByPath (juce::Array<juce::File>& files);

/** The song that a slice was cut from: its name up to the earliest marker, such as "_slice_". Empty for none. */
juce::String songBeforeEarliestMarker (const juce::File& sample);

/** True for a name that begins with "LOOP_" in any case. Where a song's name stands before one that slicing has
    given, the latter decides: "amen_LOOP_001_4bar.wav" is a loop, "loop_amen_sample_003.wav" is none. The numbers
    that copies get behind their names don't matter. So is one that segmenting by category has named after the loops' folder.
*/
bool isNamedAsLoop (const juce::File& sample);

} // namespace kv5

#pragma once

#include "core/Juce.h"

#include <set>

namespace kv5
{

/*  Moving and copying the user's samples. Nothing here ever replaces a file, leaves half a file under a sample's
    name or lets go of a source before its copy is complete. Not for the message thread.
*/

/** What came of moving or copying several files. */
struct TransferReport
{
    std::vector<std::pair<juce::File, juce::File>> arrived; ///< Each source, and where it or its copy lies now.
    int numSkipped = 0;                                     ///< Left where they were, on purpose.
    int numFailed = 0;
    bool cancelled = false;

    int getNumArrived() const noexcept { return (int) arrived.size(); }
};

/** False, with everything as it was, when the target's name is taken or the file could not be brought there whole. */
bool moveWithoutReplacing (const juce::File& source, const juce::File& target);
bool copyWithoutReplacing (const juce::File& source, const juce::File& target);

/** For a new sample, which would else take over what a deleted one of its path had in the wave editor. */
void forgetEditsOfDeleted (const juce::File& newSample);

/** The first of "Kick.wav.bak", "Kick.wav_2.bak" and so on beside the sample that isn't taken. */
juce::File nextFreeBackupOf (const juce::File& sample);

/** Moves samples together with what the disk holds for them under their paths: their backups and their edit session. */
class SampleMover
{
public:
    /** The links among these go on leading to their files, whichever of the two is moved, and in whatever order. */
    explicit SampleMover (const std::vector<juce::File>& samples);

    /** As moveWithoutReplacing(). */
    bool move (const juce::File& source, const juce::File& target);

private:
    std::map<juce::File, std::set<juce::File>> linksByFile;
};

bool isSameOrInside (const juce::File& file, const juce::File& folder);

/** The files keep their names; one that is taken gets "_1", "_2" and so on. A file that lies there already is skipped. */
TransferReport moveIntoFolder (const std::vector<juce::File>& sources, const juce::File& folder);

/** Names as above; a copy into the source's own folder is made too. */
TransferReport copyIntoFolder (const std::vector<juce::File>& sources, const juce::File& folder);

/** The same for samples, each with the file that holds its audio: the copy has that file's bytes and extension and the
    sample's name, and is reported as the sample's.
*/
TransferReport copyVersionsIntoFolder (const std::vector<std::pair<juce::File, juce::File>>& samplesAndVersions, const juce::File& folder);

/** Copies as "<prefix>01.wav", "<prefix>02.aif" and so on. A failure leaves no gap in the numbers. */
TransferReport copyAsNumberedSeries (const std::vector<juce::File>& sources, const juce::File& folder, const juce::String& prefix);

} // namespace kv5

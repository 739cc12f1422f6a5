#include "core/FileVersion.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace kv5
{

FileVersion FileVersion::of (const juce::File& file)
{
    struct stat status;

    if (stat (file.getFullPathName().toRawUTF8(), &status) != 0)
        return {};

#if JUCE_MAC
    const auto& changed = status.st_mtimespec;
#else
    const auto& changed = status.st_mtim;
#endif

    return { status.st_size, changed.tv_sec, changed.tv_nsec };
}

bool FileVersion::applyTimeTo (const juce::File& file) const
{
    const timespec accessAndChange[] = { { 0, UTIME_OMIT }, { (time_t) seconds, (long) nanoseconds } };
    return utimensat (AT_FDCWD, file.getFullPathName().toRawUTF8(), accessAndChange, 0) == 0;
}

} // namespace kv5

#include "processing/SelectionFile.h"
#include "core/SafeFiles.h"

namespace kv5
{

static constexpr auto fileName = "kv5_selection.wav";
static constexpr auto folderPrefix = "kv5_selection_";

static juce::File getTemporaryFolder()
{
    return juce::File::getSpecialLocation (juce::File::tempDirectory);
}

juce::File SelectionFile::prepareNew()
{
    const auto folder = nextFreeFile (getTemporaryFolder(), folderPrefix + juce::String (juce::Time::currentTimeMillis()), {});
    folder.createDirectory();
    return folder.getChildFile (fileName);
}

bool SelectionFile::isOne (const juce::File& file)
{
    const auto folder = file.getParentDirectory();
    return file.getFileName() == fileName && folder.getFileName().startsWith (folderPrefix) && folder.getParentDirectory() == getTemporaryFolder();
}

void SelectionFile::discard (const juce::File& file)
{
    if (isOne (file) && file.deleteFile())
        file.getParentDirectory().deleteFile();
}

} // namespace kv5

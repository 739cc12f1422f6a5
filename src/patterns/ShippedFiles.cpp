#include "patterns/ShippedFiles.h"

#include "core/DataPaths.h"

namespace kv5
{

namespace
{
constexpr int numLevelsAbove = 4;
} // namespace

juce::File findShippedFile (const juce::String& name)
{
    return findShippedFile (name, DataPaths::getExecutableFile().getParentDirectory());
}

juce::File findShippedFile (const juce::String& name, const juce::File& executableFolder)
{
    std::vector<juce::File> places { executableFolder, juce::File::getCurrentWorkingDirectory() };
    auto above = executableFolder;

    for (int level = 0; level < numLevelsAbove; ++level)
    {
        above = above.getParentDirectory();
        places.push_back (above);
    }

    places.push_back (DataPaths::getUserDataDirectory());
    places.push_back (executableFolder.getSiblingFile ("Resources"));

    for (const auto& place : places)
        if (const auto file = place.getChildFile ("data").getChildFile (name); file.existsAsFile())
            return file;

    return {};
}

} // namespace kv5

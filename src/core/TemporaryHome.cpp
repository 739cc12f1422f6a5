#include "core/TemporaryHome.h"

#include <iostream>

namespace kv5
{

TemporaryHome::TemporaryHome() : folder (juce::File::createTempFile ("home"))
{
    folder.createDirectory();

    for (auto& [name, previousValue] : variables)
    {
        previousValue = juce::SystemStats::getEnvironmentVariable (name, {});
        setenv (name, folder.getFullPathName().toRawUTF8(), true);
    }

    // Whatever ran next would take the user's files for its own.
    if (juce::File::getSpecialLocation (juce::File::userHomeDirectory).getFileName() != folder.getFileName())
    {
        std::cerr << "The home folder could not be moved to " << folder.getFullPathName() << std::endl;
        std::abort();
    }
}

TemporaryHome::~TemporaryHome()
{
    for (const auto& [name, previousValue] : variables)
    {
        if (previousValue.isNotEmpty())
            setenv (name, previousValue.toRawUTF8(), true);
        else
            unsetenv (name);
    }

    folder.deleteRecursively();
}

} // namespace kv5

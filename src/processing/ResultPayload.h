#pragma once

#include "core/Juce.h"

namespace kv5
{

inline juce::var pathsOf (const juce::Array<juce::File>& files)
{
    juce::Array<juce::var> paths;

    for (const auto& file : files)
        paths.add (file.getFullPathName());

    return paths;
}

/** What every "processing.result" begins with. */
inline juce::DynamicObject::Ptr makeResultPayload (const juce::Array<juce::File>& files, const juce::File& folder)
{
    const juce::DynamicObject::Ptr result (new juce::DynamicObject());
    result->setProperty ("outputs", pathsOf (files));
    result->setProperty ("outputDir", folder.getFullPathName());
    return result;
}

} // namespace kv5

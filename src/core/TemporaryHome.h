#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Gives the process an empty home and temporary folder for as long as it lives, so that tests and tools, which write
    and delete settings, stores and models, never meet the user's own.

    Make it before any other thread runs, and let it outlive the stores that save when the process ends.
*/
class TemporaryHome
{
public:
    TemporaryHome();
    ~TemporaryHome();

    juce::File getChildFile (const juce::String& path) const { return folder.getChildFile (path); }
    const juce::File& get() const noexcept { return folder; }

private:
    struct Variable
    {
        const char* name;
        juce::String previousValue;
    };

    const juce::File folder;
    std::array<Variable, 3> variables { { { "HOME" }, { "CFFIXED_USER_HOME" }, { "TMPDIR" } } }; // macOS asks the second first

    JUCE_DECLARE_NON_COPYABLE (TemporaryHome)
};

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Opens an http or https address in the default browser; false for anything else. */
bool openWebLink (const juce::String& address);

/** The address with every character percent-encoded that a shell or a browser could take for more than an
    address; empty unless it is an http or https address.
*/
juce::String safeWebAddress (const juce::String& address);

} // namespace kv5

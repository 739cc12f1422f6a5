#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Where the online services are. May be asked on any thread. */
class Endpoints
{
public:
    /** The web site that serves accounts, chat, updates and slides, without a closing slash: the address given to
        setServer(), else that in the environment variable KV5_SERVER_URL, else the built-in one.
    */
    static juce::String server();

    /** For the whole process; an empty text takes it back. */
    static void setServer (const juce::String& address);

    /** True for names that are reserved for examples: a request could only fail, so none is sent. */
    static bool isPlaceholder (const juce::String& address);
    static bool hasServer() { return ! isPlaceholder (server()); }

    static juce::String slides() { return server() + "/api/community/slides"; }
    static juce::String updateCheck() { return server() + "/api/update/check"; }

    static juce::String communityPage() { return server() + "/community"; }
    static juce::String forumPage() { return server() + "/community/forum"; }
    static juce::String tutorialsPage() { return server() + "/community/faq"; }
    static juce::String donationPage() { return server() + "/donate"; }

    /** Chat messages from this sender are marked as the staff's. Lower case. */
    static juce::String staffAddress();
};

} // namespace kv5

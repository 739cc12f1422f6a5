#include "app/BatchFailures.h"

namespace kv5
{

static constexpr int mostShown = 4; // reasons, and songs for each

juce::String BatchFailures::describe() const
{
    juce::StringArray paragraphs;
    int numUntold = 0;

    for (const auto& [reason, songs] : songsByReason)
    {
        if (paragraphs.size() == mostShown)
        {
            numUntold += songs.size();
            continue;
        }

        const auto others = songs.size() > mostShown ? " and " + juce::String (songs.size() - mostShown) + " more" : juce::String();
        paragraphs.add (songs.joinIntoString (", ", 0, mostShown) + others + ":\n" + reason);
    }

    if (numUntold > 0)
        paragraphs.add (juce::String (numUntold) + " more for other reasons.");

    return paragraphs.joinIntoString ("\n\n");
}

} // namespace kv5

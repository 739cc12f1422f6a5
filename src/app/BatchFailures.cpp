#include "app/BatchFailures.h"

namespace kv5
{

static constexpr int mostReasons = 4;
static constexpr int mostSongs = 8; // for each reason; a small screen cuts off the lines of longer messages

juce::String BatchFailures::describe() const
{
    juce::StringArray paragraphs;
    int numUntold = 0;

    for (const auto& [reason, songs] : songsByReason)
    {
        if (paragraphs.size() == mostReasons)
        {
            numUntold += songs.size();
            continue;
        }

        const auto others = songs.size() > mostSongs ? " and " + juce::String (songs.size() - mostSongs) + " more" : juce::String();
        paragraphs.add (songs.joinIntoString (", ", 0, mostSongs) + others + ":\n" + reason);
    }

    if (numUntold > 0)
        paragraphs.add (juce::String (numUntold) + " more for other reasons.");

    return paragraphs.joinIntoString ("\n\n");
}

} // namespace kv5

#pragma once

#include "core/Juce.h"

#include <chrono>
#include <deque>

/** What the chat refuses before anything is sent. Texts are UTF-8, and their lengths count in bytes. */
namespace kv5::chatRules
{

/** When false, the error says why; else it is left alone. */
bool validateContent (const std::string& content, std::string& error);
bool validateNickname (const std::string& nickname, std::string& error);

bool containsUrl (const std::string& text);

/** Judges the first "@" only. */
bool containsEmail (const std::string& text);

/** Remembers the user's last messages, to refuse repeats and floods. For any thread. */
class SendHistory
{
public:
    using Clock = std::chrono::steady_clock;

    void record (const std::string& content, Clock::time_point now);

    /** True when the same was sent lately, letter case and surrounding space aside. */
    bool isDuplicate (const std::string& content, Clock::time_point now) const;

    /** True while another message may be sent. */
    bool checkRateLimit (Clock::time_point now) const;

private:
    struct Sent
    {
        juce::String text;
        Clock::time_point time;
    };

    mutable std::mutex mutex_;
    std::deque<Sent> recentSent_; ///< Oldest first.
};

} // namespace kv5::chatRules

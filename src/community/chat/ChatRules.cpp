#include "community/chat/ChatRules.h"

namespace kv5::chatRules
{

namespace
{
constexpr size_t minBytes = 2, maxMessageBytes = 500, maxNicknameBytes = 30;

constexpr std::chrono::seconds duplicateWindow { 30 }, rateWindow { 10 };
constexpr size_t numSendsRemembered = 20;
constexpr int maxSendsInRateWindow = 10;

constexpr std::array<std::string_view, 4> linkMarkers { "http://", "https://", "ftp://", "www." };

constexpr std::array<std::string_view, 30> domainEndings {
    ".com", ".org", ".net", ".io", ".co", ".dev", ".app", ".xyz", ".info", ".biz", ".me", ".tv", ".cc", ".ru", ".cn",
    ".uk", ".de", ".fr", ".es", ".it", ".nl", ".be", ".ch", ".at", ".au", ".ca", ".br", ".jp", ".kr", ".in"
};

constexpr std::string_view wordBreaks = " \n\r";
constexpr auto notFound = std::string_view::npos;

bool isLetter (char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); }
bool isLetterOrDigit (char byte) { return isLetter (byte) || (byte >= '0' && byte <= '9'); }
bool isOneOf (std::string_view choices, char byte) { return choices.find (byte) != notFound; }

auto isLetterDigitOr (std::string_view others)
{
    return [others] (char byte) { return isLetterOrDigit (byte) || isOneOf (others, byte); };
}

template <class Test>
bool holdsAny (std::string_view text, Test test)
{
    return std::any_of (text.begin(), text.end(), test);
}

bool holdsDomain (std::string_view text, std::string_view ending)
{
    for (auto start = text.find (ending, 1); start != notFound; start = text.find (ending, start + 1))
    {
        const auto end = start + ending.size();

        if (isLetterOrDigit (text[start - 1]) && (end == text.size() || text[end] == '/' || isOneOf (wordBreaks, text[end])))
            return true;
    }

    return false;
}

/** Gives the reason, if there is one, and tells whether there is none. */
bool passesUnless (const char* reason, std::string& error)
{
    if (reason != nullptr)
        error = reason;

    return reason == nullptr;
}

const char* faultOfContent (const std::string& content)
{
    if (content.size() < minBytes)
        return "Message too short (min 2 characters)";

    if (content.size() > maxMessageBytes)
        return "Message too long (max 500 characters)";

    if (containsUrl (content))
        return "Links are not allowed in chat";

    return containsEmail (content) ? "Email addresses are not allowed in chat" : nullptr;
}

const char* faultOfNickname (const std::string& nickname)
{
    if (nickname.size() < minBytes)
        return "Nickname too short (min 2 characters)";

    if (nickname.size() > maxNicknameBytes)
        return "Nickname too long (max 30 characters)";

    const auto isPlain = std::all_of (nickname.begin(), nickname.end(), isLetterDigitOr (" _"));
    return isPlain ? nullptr : "Nickname can only contain letters, numbers, spaces, and underscores";
}

juce::String normalised (const std::string& content)
{
    return juce::String (content).toLowerCase().trim();
}
} // namespace

bool validateContent (const std::string& content, std::string& error)
{
    return passesUnless (faultOfContent (content), error);
}

bool validateNickname (const std::string& nickname, std::string& error)
{
    return passesUnless (faultOfNickname (nickname), error);
}

bool containsUrl (const std::string& text)
{
    const auto lowerCase = juce::String (text).toLowerCase().toStdString();

    return std::any_of (linkMarkers.begin(), linkMarkers.end(), [&] (auto marker) { return lowerCase.find (marker) != notFound; })
        || std::any_of (domainEndings.begin(), domainEndings.end(), [&] (auto ending) { return holdsDomain (lowerCase, ending); });
}

bool containsEmail (const std::string& text)
{
    const std::string_view whole (text);
    const auto at = whole.find ('@');
    const auto dot = whole.find ('.', at);

    if (dot == notFound)
        return false;

    const auto before = whole.substr (0, at), after = whole.substr (dot + 1);
    const auto lastBreak = before.find_last_of (wordBreaks);

    const auto localPart = lastBreak == notFound ? before : before.substr (lastBreak + 1);
    const auto domainLabel = whole.substr (at + 1, dot - at - 1);
    const auto ending = after.substr (0, after.find_first_of (wordBreaks));

    return holdsAny (localPart, isLetterDigitOr ("+-._")) && holdsAny (domainLabel, isLetterDigitOr ("-")) && holdsAny (ending, isLetter);
}

//==============================================================================
void SendHistory::record (const std::string& content, Clock::time_point now)
{
    const std::lock_guard lock (mutex_);
    recentSent_.push_back ({ normalised (content), now });

    if (recentSent_.size() > numSendsRemembered)
        recentSent_.pop_front();
}

bool SendHistory::isDuplicate (const std::string& content, Clock::time_point now) const
{
    const auto text = normalised (content);
    const std::lock_guard lock (mutex_);

    return std::any_of (recentSent_.begin(), recentSent_.end(), [&] (const Sent& sent) { return now - sent.time < duplicateWindow && sent.text == text; });
}

bool SendHistory::checkRateLimit (Clock::time_point now) const
{
    const std::lock_guard lock (mutex_);
    return std::count_if (recentSent_.begin(), recentSent_.end(), [&] (const Sent& sent) { return now - sent.time <= rateWindow; }) < maxSendsInRateWindow;
}

} // namespace kv5::chatRules

#include "community/Endpoints.h"

namespace kv5
{

namespace
{
constexpr auto builtInServer = "https://korvane.example";
constexpr auto staffSender = "staff@korvane.example";

std::mutex chosenServerLock;
juce::String chosenServer;
} // namespace

juce::String Endpoints::server()
{
    const std::lock_guard lock (chosenServerLock);
    const auto address = chosenServer.isNotEmpty() ? chosenServer : juce::SystemStats::getEnvironmentVariable ("KV5_SERVER_URL", {}).trim();
    return address.isNotEmpty() ? address.trimCharactersAtEnd ("/") : builtInServer;
}

void Endpoints::setServer (const juce::String& address)
{
    const std::lock_guard lock (chosenServerLock);
    chosenServer = address;
}

bool Endpoints::isPlaceholder (const juce::String& address)
{
    return juce::URL::createWithoutParsing (address).getDomain().endsWithIgnoreCase (".example");
}

juce::String Endpoints::staffAddress()
{
    return staffSender;
}

} // namespace kv5

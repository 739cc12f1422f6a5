#pragma once

#include "community/WallClock.h"

namespace kv5
{

/** Keeps signed-in sessions between runs: a file for each, which only the user may read, with token and e-mail enciphered
    by a key in the file beside it. Holds nothing in memory. Sessions may be stored, read and cleared on any thread.
*/
class SecureSessionManager
{
public:
    struct SessionData
    {
        std::string accessToken;
        std::string userEmail;
        int userId = 0;
        WallTime expiresAt; ///< Left at zero, the session is stored for a week.
        std::string sessionKey;
    };

    /** False when the session or the key could not be written; what was stored before stays then. */
    bool storeSession (const SessionData&);

    /** Also when it has expired. Token and e-mail are empty when the key doesn't fit them. */
    std::optional<SessionData> retrieveSession (const std::string& key) const;

    bool isSessionValid (const std::string& key) const;
    void clearSession (const std::string& key);
    void clearExpiredSessions();

    bool isEncryptionAvailable() const;

    /** Empty when there is no key. Stored files fix the format: Blowfish block by block, in Base64. */
    juce::String encryptData (const juce::String& value) const;

    /** What old versions stored as plain text comes back as it is. */
    juce::String decryptData (const juce::String& value) const;

    /** Made on first use; empty when it can't be saved. */
    juce::String ensureEncryptionKey() const;

    juce::File getSessionFile (const std::string& key) const;
    juce::File getEncryptionKeyFile() const;

private:
    mutable std::mutex mutex_;
};

} // namespace kv5

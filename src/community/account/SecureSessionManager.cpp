#include "community/account/SecureSessionManager.h"
#include "core/DataPaths.h"
#include "core/Json.h"
#include "core/SafeFiles.h"

#include <fcntl.h>
#include <unistd.h>

namespace kv5
{

namespace
{
constexpr auto kSessionKeySalt = "QX7-TOKEN-LABEL#";
constexpr size_t numKeyBytes = 16;
constexpr std::chrono::hours defaultLifetime { 7 * 24 };

juce::File getSessionFolder()
{
    const auto folder = DataPaths::getUserDataDirectory().getChildFile ("sessions");
    folder.createDirectory();
    return folder;
}

/** Like saveTextSafely(), but at no moment can another user open the file. */
bool savePrivately (const juce::File& file, const juce::String& text)
{
    const juce::TemporaryFile temporary (file);
    const auto descriptor = open (temporary.getFile().getFullPathName().toRawUTF8(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600);

    if (descriptor < 0)
        return false;

    close (descriptor);

    if (juce::FileOutputStream stream (temporary.getFile()); ! stream.openedOk() || ! stream.writeText (text, false, false, "\r\n") || ! isWrittenCompletely (stream))
        return false;

    return temporary.overwriteTargetFileWithTemporary();
}

juce::MemoryBlock deriveKeyMaterial (const juce::String& keyText)
{
    auto material = juce::SHA256 ((kSessionKeySalt + keyText).toUTF8()).getRawData();
    material.setSize (numKeyBytes);
    return material;
}

juce::BlowFish makeCipher (const juce::String& keyText)
{
    const auto material = deriveKeyMaterial (keyText);
    return { material.getData(), (int) material.getSize() };
}

/** Empty when the result shows that the key is another one. */
juce::String decipher (juce::MemoryBlock bytes, const juce::String& keyText)
{
    const auto numTextBytes = makeCipher (keyText).decrypt (bytes.getData(), bytes.getSize());

    if (numTextBytes < 0)
        return {};

    // The framework looks only at the last byte of the padding.
    const std::string_view all (bytes.begin(), bytes.getSize());
    const auto text = all.substr (0, (size_t) numTextBytes), padding = all.substr (text.size());

    if (padding.find_first_not_of (padding.back()) != padding.npos || text.find ('\0') != text.npos
        || ! juce::CharPointer_UTF8::isValidString (text.data(), numTextBytes))
        return {};

    return std::string (text);
}

WallTime readExpiry (const juce::var& session)
{
    return fromEpochMs ((juce::int64) session["expiresAtMs"]);
}
} // namespace

bool SecureSessionManager::storeSession (const SessionData& data)
{
    const std::lock_guard lock (mutex_);

    if (ensureEncryptionKey().isEmpty())
        return false;

    const auto expiresAt = data.expiresAt != WallTime() ? data.expiresAt : std::chrono::system_clock::now() + defaultLifetime;

    return savePrivately (getSessionFile (data.sessionKey), juce::JSON::toString (jsonObject ({ { "accessToken", encryptData (data.accessToken) },
                                                                                                { "userEmail", encryptData (data.userEmail) },
                                                                                                { "userId", data.userId },
                                                                                                { "expiresAtMs", (double) toEpochMs (expiresAt) } })));
}

std::optional<SecureSessionManager::SessionData> SecureSessionManager::retrieveSession (const std::string& key) const
{
    const std::lock_guard lock (mutex_);
    const auto session = parseJson (getSessionFile (key));

    if (! isJsonObject (session))
        return {};

    return SessionData { decryptData (session["accessToken"].toString()).toStdString(),
                         decryptData (session["userEmail"].toString()).toStdString(),
                         (int) session["userId"],
                         readExpiry (session),
                         key };
}

bool SecureSessionManager::isSessionValid (const std::string& key) const
{
    const auto session = retrieveSession (key);
    return session && std::chrono::system_clock::now() < session->expiresAt;
}

void SecureSessionManager::clearSession (const std::string& key)
{
    const std::lock_guard lock (mutex_);

    if (const auto file = getSessionFile (key); file.existsAsFile())
        file.deleteFile();
}

void SecureSessionManager::clearExpiredSessions()
{
    const std::lock_guard lock (mutex_);
    const auto now = std::chrono::system_clock::now();

    for (const auto& file : getSessionFolder().findChildFiles (juce::File::findFiles, false, "session_*.json"))
        if (const auto session = parseJson (file); isJsonObject (session) && now >= readExpiry (session))
            file.deleteFile();
}

bool SecureSessionManager::isEncryptionAvailable() const
{
    const std::lock_guard lock (mutex_);
    return ensureEncryptionKey().isNotEmpty();
}

juce::String SecureSessionManager::encryptData (const juce::String& value) const
{
    const auto keyText = value.isNotEmpty() ? ensureEncryptionKey() : juce::String();

    if (keyText.isEmpty())
        return {};

    juce::MemoryBlock bytes (value.toRawUTF8(), value.getNumBytesAsUTF8());
    makeCipher (keyText).encrypt (bytes);
    return juce::Base64::toBase64 (bytes.getData(), bytes.getSize());
}

juce::String SecureSessionManager::decryptData (const juce::String& value) const
{
    const auto keyFile = getEncryptionKeyFile();
    const auto keyText = keyFile.loadFileAsString().trim();
    const auto wasStoredWithoutKey = keyText.isEmpty() && keyFile.existsAsFile();
    juce::MemoryOutputStream bytes;

    if (wasStoredWithoutKey || ! juce::Base64::convertFromBase64 (bytes, value) || bytes.getDataSize() == 0)
        return value;

    return decipher (bytes.getMemoryBlock(), keyText);
}

juce::String SecureSessionManager::ensureEncryptionKey() const
{
    const auto file = getEncryptionKeyFile();

    if (const auto stored = file.loadFileAsString().trim(); stored.isNotEmpty())
        return stored;

    const auto keyText = juce::Uuid().toString();
    return savePrivately (file, keyText) ? keyText : juce::String();
}

juce::File SecureSessionManager::getSessionFile (const std::string& key) const
{
    const auto cleaned = juce::String (key).retainCharacters ("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-_");
    return getSessionFolder().getChildFile ("session_" + (cleaned.isNotEmpty() ? cleaned : "default") + ".json");
}

juce::File SecureSessionManager::getEncryptionKeyFile() const
{
    return getSessionFolder().getChildFile ("encryption.key");
}

} // namespace kv5

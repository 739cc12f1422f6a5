#include "community/account/SecureSessionManager.h"
#include "core/Json.h"
#include "support/FullDisk.h"

#include <sys/stat.h>

namespace kv5
{

struct SecureSessionManagerTests : juce::UnitTest
{
    SecureSessionManagerTests() : UnitTest ("SecureSessionManager", "community") {}

    static int permissionsOf (const juce::File& file)
    {
        struct stat status {};
        stat (file.getFullPathName().toRawUTF8(), &status);
        return (int) (status.st_mode & 0777);
    }

    void runTest() override
    {
        using namespace std::chrono_literals;
        SecureSessionManager store;
        const auto keyFile = store.getEncryptionKeyFile(), file = store.getSessionFile ("a");
        const auto now = std::chrono::system_clock::now();
        const auto tokenOf = [&store] (const char* key) { return juce::String (store.retrieveSession (key).value().accessToken); };

        beginTest ("a session comes back as it was stored, from files that show nothing and that only the user may read");
        keyFile.replaceWithText (" \n");
        expect (store.storeSession ({ "the token", "josé@x.y", 7, fromEpochMs (4102444800123), "a" }));

        const auto session = store.retrieveSession ("../a").value();
        expect (session.accessToken == "the token" && session.userEmail == "josé@x.y" && session.userId == 7);
        expectEquals (toEpochMs (session.expiresAt), (juce::int64) 4102444800123);
        expect (! file.loadFileAsString().contains ("the token") && ! file.loadFileAsString().contains ("@x.y"));
        expect (keyFile.loadFileAsString().length() == 32 && permissionsOf (keyFile) == 0600 && permissionsOf (file) == 0600);
        expectEquals (store.getSessionFile ("@./").getFileName(), juce::String ("session_default.json"));

        beginTest ("a full disk is reported and leaves the old session");
        {
            const FullDisk full (20);
            const auto wasStored = store.storeSession ({ "another", {}, 0, {}, "a" });
            expect (! wasStored);
        }
        expectEquals (tokenOf ("a"), juce::String ("the token"));

        beginTest ("another key gives no token, never garbage");
        file.replaceWithText (R"({"accessToken": "KIYCjvC9JXmzFeuZv/2uqg=="})"); // a fixed one: another may look like text to one of these keys
        for (int i = 0; i < 300; ++i) // some of which leave a last byte that looks like padding
        {
            keyFile.replaceWithText (juce::String (i));
            expectEquals (tokenOf ("a"), juce::String());
        }

        beginTest ("files of earlier versions stay readable");
        keyFile.replaceWithText ("0123456789abcdef0123456789abcdef\r\n");
        expectEquals (store.encryptData ("the token"), juce::String ("KIYCjvC9JXmzFeuZv/2uqg=="));
        file.replaceWithText (R"({"accessToken": "plain.token"})");
        expectEquals (tokenOf ("a"), juce::String ("plain.token"));

        beginTest ("sessions last a week unless told otherwise, and only expired ones are cleared");
        store.storeSession ({ "t", {}, 0, {}, "week" });
        store.storeSession ({ "t", {}, 0, now - 1s, "past" });
        store.storeSession ({ "t", {}, 0, parseWallTime ("9999-12-31T00:00:00Z").value(), "never" });
        store.getSessionFile ("broken").replaceWithText ("{ half");

        expect (std::chrono::abs (store.retrieveSession ("week")->expiresAt - (now + 168h)) < 10min);
        expect (store.isSessionValid ("never") && ! store.isSessionValid ("past") && ! store.isSessionValid ("broken"));
        store.clearExpiredSessions();
        expect (store.isSessionValid ("week") && ! store.getSessionFile ("past").exists() && store.getSessionFile ("broken").exists());
        store.clearSession ("week");
        expect (! store.retrieveSession ("week"));

        beginTest ("nothing is stored when the key can't be");
        keyFile.deleteFile();
        keyFile.getChildFile ("obstacle").create();
        expect (! store.isEncryptionAvailable() && ! store.storeSession ({ "t", {}, 0, {}, "new" }) && ! store.getSessionFile ("new").exists());

        keyFile.getParentDirectory().deleteRecursively();
    }
};

static SecureSessionManagerTests secureSessionManagerTests;

} // namespace kv5

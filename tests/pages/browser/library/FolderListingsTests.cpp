#include "pages/browser/library/FolderListings.h"
#include "support/MessageLoop.h"
#include "support/TemporaryFolder.h"

namespace kv5
{

struct FolderListingsTests : juce::UnitTest
{
    FolderListingsTests() : UnitTest ("FolderListings", "pages") {}

    void runTest() override
    {
        beginTest ("a store that isn't understood gives no listing");
        const TemporaryFolder t;
        const auto folder = t.get(), sample = t.getChildFile ("a.wav");
        sample.create();

        const auto store = [&] (const juce::String& version, const juce::String& entry)
        { return "{\"version\": " + version + ", \"folders\": {\"" + folder.getFullPathName() + "\": " + entry + "}}"; };

        const auto entry = "{\"files\": [\"" + sample.getFullPathName() + "\"], \"modTime\": 7, \"fileCount\": 1}";

        for (const auto& [text, numFiles] : { std::pair (store ("1", entry), 1), { store ("2", entry), 0 }, { store ("1", "[{}]"), 0 }, { store ("1", "3"), 0 },
                                              { juce::String ("[1]"), 0 }, { juce::String ("{"), 0 } })
        {
            Worker worker ("FolderListingsTests");
            FolderListings listings (worker);
            FolderListings::getStore().replaceWithText (text);
            listings.load();
            expect (pumpMessagesUntil ([&] { return ! worker.isBusy(); }) && deliverPostedMessages());
            expectEquals (listings.findCachedListing (folder, 7).size(), numFiles, text);
        }

        FolderListings::getStore().deleteFile();
    }
};

static FolderListingsTests folderListingsTests;

} // namespace kv5

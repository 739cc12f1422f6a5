#include "core/JsonStoreFile.h"

#include "core/Json.h"
#include "core/Text.h"
#include "support/FullDisk.h"
#include "support/TemporaryFolder.h"

using namespace kv5;

struct JsonStoreFileTests : juce::UnitTest
{
    using Outcome = JsonStoreFile::Outcome;

    JsonStoreFileTests() : UnitTest ("JsonStoreFile", "core") {}

    static bool isList (const juce::var& root) { return root.isArray(); }

    static juce::Array<juce::File> copiesIn (const TemporaryFolder& folder)
    {
        return folder.get().findChildFiles (juce::File::findFiles, false, "store.unreadable-*.json");
    }

    void runTest() override
    {
        const juce::var list = juce::Array<juce::var> { 1, 2 };

        beginTest ("only content that was not understood is copied aside, and only once");
        const struct { const char* text; Outcome outcome; int numCopies; } cases[] {
            { nullptr, Outcome::missing, 0 },  { "", Outcome::empty, 0 },      { "[3]", Outcome::loaded, 0 },
            { "[3, ", Outcome::notJson, 1 },   { "{}", Outcome::rejected, 1 },
        };

        for (const auto& c : cases)
        {
            const TemporaryFolder folder;
            JsonStoreFile store (folder.getChildFile ("store.json"));

            if (c.text != nullptr)
                store.getFile().appendText (c.text);

            expect (store.load (isList) == c.outcome);
            expect (store.save (list) && store.save (list));
            expect (juce::JSON::parse (store.getFile()) == list);
            expectEquals (copiesIn (folder).size(), c.numCopies);

            for (const auto& copy : copiesIn (folder))
                expectEquals (copy.loadFileAsString(), juce::String (c.text));
        }

        beginTest ("emoji come back whole, and what only looks like their escapes stays as it is");
        const TemporaryFolder folder;
        JsonStoreFile store (folder.getChildFile ("store.json"));
        const juce::var texts = juce::Array<juce::var> { utf8 ("🥁🔥 ä \\🎧"), "\\ud83e\\udd41\\" };
        expect (store.save (texts));
        expect (store.load ([&] (const juce::var& root) { return root == texts; }) == Outcome::loaded);

        beginTest ("an escaped zero is dropped, and the rest is read");
        expectEquals (parseJson (juce::String (R"(["\u0000a\u0000\u0000\\u0000\ud83e\udd41\u0000"])"))[0].toString(), utf8 ("a\\u0000🥁"));

        beginTest ("what somebody else has written is copied aside, and what the store wrote itself is not");
        store.getFile().replaceWithText ("[7]");
        expect (store.save (texts) && store.save (list));
        const auto replaced = folder.get().findChildFiles (juce::File::findFiles, false, "store.replaced-*.json");
        expect (replaced.size() == 1 && replaced[0].loadFileAsString() == "[7]");

        beginTest ("nothing is saved while the unreadable content can't be kept");
        store.getFile().replaceWithText (juce::String::repeatedString ("x", 5000));
        store.load (isList);

        {
            const FullDisk full (4096);
            expect (! store.save (list));
        }

        expectEquals ((int) store.getFile().getSize(), 5000);
        expect (copiesIn (folder).isEmpty());
        expect (store.save (list));
        expectEquals (copiesIn (folder).size(), 1);
    }
};

static JsonStoreFileTests jsonStoreFileTests;

#include "core/AppState.h"
#include "core/Json.h"
#include "core/ServiceLocator.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[AppState] " };

constexpr std::string_view magic = "KVAS";
constexpr short formatVersion = 1;
constexpr size_t headerSize = magic.size() + sizeof (formatVersion);
constexpr std::string_view jsonBeginnings = "\t\n\r {";

juce::String quoted (const juce::Identifier& id)
{
    return id.toString().quoted ('\'');
}

/** Logs the subject with the success text, or with the failure text and what was thrown. */
bool attempt (const std::function<void()>& work, const juce::String& subject, const char* success, const char* failure)
{
    try
    {
        work();
        logLine ("  " + subject + " " + success);
        return true;
    }
    catch (const std::exception& error)
    {
        logLine ("  " + subject + " " + failure + ": " + utf8 (error.what()));
        return false;
    }
}

/** Invalid unless the data hold all of a tree: of data cut short the framework returns what it got. */
juce::ValueTree readCompleteTree (const void* data, size_t size)
{
    const auto tree = juce::ValueTree::readFromData (data, size);
    juce::MemoryOutputStream written;
    tree.writeToStream (written);

    return written.getDataSize() <= size && std::memcmp (written.getData(), data, written.getDataSize()) == 0 ? tree : juce::ValueTree();
}

juce::ValueTree copyProperties (const juce::var& object, juce::ValueTree tree)
{
    for (const auto& [name, value] : object.getDynamicObject()->getProperties())
        tree.setProperty (name, value, nullptr);

    return tree;
}

void importLegacySMode (const juce::var& object, juce::ValueTree smode)
{
    copyProperties (object, smode);

    if (! object["stemFiles"].isArray())
        return;

    juce::ValueTree stems ("stems");

    for (const auto& file : jsonElements (object["stemFiles"]))
        stems.appendChild ({ "stem", { { "file", file.toString() } } }, nullptr);

    smode.removeProperty ("stemFiles", nullptr);
    smode.removeChild (smode.getChildWithName ("stems"), nullptr);
    smode.appendChild (stems, nullptr);
}
} // namespace

//==============================================================================
AppState::AppState (juce::AudioProcessor& hostedProcessor) : processor (hostedProcessor)
{
    stampRootVersion();
    root.addListener (&rootListener);
    logLine ("Constructed");
}

AppState::~AppState()
{
    root.removeListener (&rootListener);
    logLine ("Destroyed (remaining bindings: " + juce::String (bindings.size()) + ")");
}

juce::ValueTree AppState::getOrCreateChild (const juce::Identifier& id)
{
    return root.getOrCreateChildWithName (id, nullptr);
}

void AppState::markDirty()
{
    processor.updateHostDisplay();
}

void AppState::stampRootVersion()
{
    if (! root.hasProperty ("version"))
        root.setProperty ("version", 1, nullptr);
}

//==============================================================================
int AppState::registerBinding (StateBinding binding)
{
    const auto token = nextToken++;
    const auto& entry = bindings.emplace_back (Entry { std::move (binding), token });
    logLine ("registerBinding " + quoted (entry.id) + " token=" + juce::String (token) + (restored ? " (draining now)" : " (buffered)"));

    // Posted, because the page that registers is still being built.
    if (const auto child = root.getChildWithName (entry.id); restored && entry.restore != nullptr && child.isValid())
        callAsyncWhileAlive (alive, [this, token, child] { restoreLate (token, child); });

    return token;
}

void AppState::unregisterBinding (int token)
{
    if (const auto entry = findEntry (token); entry != bindings.end())
    {
        logLine ("unregisterBinding " + quoted (entry->id) + " token=" + juce::String (token));
        bindings.erase (entry);
    }
    else
    {
        logLine ("unregisterBinding token=" + juce::String (token) + " NOT FOUND");
    }
}

std::vector<AppState::Entry>::iterator AppState::findEntry (int token)
{
    return std::find_if (bindings.begin(), bindings.end(), [token] (const Entry& entry) { return entry.token == token; });
}

void AppState::forEachBinding (const std::function<void (const Entry&)>& visit)
{
    for (const auto& entry : std::vector (bindings))
        if (findEntry (entry.token) != bindings.end())
            visit (entry);
}

void AppState::restoreLate (int token, const juce::ValueTree& child)
{
    const auto found = findEntry (token);

    if (found == bindings.end())
    {
        logLine ("  late-drain skipped: binding token " + juce::String (token) + " unregistered before async fire");
        return;
    }

    // A child that has left the tree is stale: the host has restored a newer state, which the binding was given.
    if (child.getParent() == root)
        attempt ([restore = found->restore, &child] { restore (child); }, "binding " + quoted (found->id), "restored (late drain async)", "late-drain restore FAILED");
}

//==============================================================================
void AppState::snapshotAllBindings()
{
    logLine ("snapshotAllBindings (" + juce::String (bindings.size()) + " bindings)");

    forEachBinding ([this] (const Entry& entry)
                    {
                        if (entry.snapshot == nullptr)
                            return;

                        auto child = getOrCreateChild (entry.id);
                        child.setProperty ("version", entry.version, nullptr);
                        attempt ([&] { entry.snapshot (child); }, "snapshot " + quoted (entry.id), "ok", "FAILED");
                    });

    restored = true;
}

void AppState::restoreAllBindings()
{
    logLine ("restoreAllBindings (" + juce::String (bindings.size()) + " bindings)");

    forEachBinding ([this] (const Entry& entry)
                    {
                        if (entry.restore == nullptr)
                            return;

                        if (const auto child = root.getChildWithName (entry.id); child.isValid())
                            attempt ([&] { entry.restore (child); }, "restore " + quoted (entry.id), "ok", "FAILED");
                        else
                            logLine ("  restore " + quoted (entry.id) + " skipped (no child in tree)");
                    });
}

//==============================================================================
void AppState::serialize (juce::MemoryBlock& block)
{
    logLine ("=== serialize START (bindings=" + juce::String (bindings.size()) + ") ===");
    snapshotAllBindings();

    juce::MemoryOutputStream stream;
    stream.write (magic.data(), magic.size());
    stream.writeShort (formatVersion);
    root.writeToStream (stream);
    block = stream.getMemoryBlock();

    logLine ("=== serialize END (" + juce::String (block.getSize()) + " bytes) ===");
}

void AppState::deserialize (const void* data, int size)
{
    logLine ("=== deserialize START (" + juce::String (size) + " bytes) ===");
    restored = true;

    if (data == nullptr || size <= 0)
    {
        logLine (utf8 ("  empty payload — marking restore ready"));
        return;
    }

    const std::string_view bytes (static_cast<const char*> (data), (size_t) size);

    if (bytes.substr (0, magic.size()) == magic)
    {
        if (bytes.size() < headerSize)
        {
            logLine (utf8 ("  binary header truncated — aborting"));
            return;
        }

        logLine ("  format=KVAS version=" + juce::String (juce::ByteOrder::littleEndianShort (bytes.data() + magic.size())));
        loadTree (bytes.data() + headerSize, bytes.size() - headerSize);
    }
    else if (jsonBeginnings.find (bytes.front()) != std::string_view::npos)
    {
        logLine (utf8 ("  legacy JSON detected — importing"));
        importLegacyJson (juce::String::createStringFromData (data, size));
    }
    else
    {
        logLine (utf8 ("  unknown state format — ignoring"));
    }

    stampRootVersion();
    restoreLoadedBindings();
}

void AppState::loadTree (const void* data, size_t size)
{
    const auto loaded = readCompleteTree (data, size);

    if (! loaded.hasType (kRootId))
    {
        logLine ("  binary parse FAILED or wrong root type");
        return;
    }

    // The host needn't hear of the state that it has just handed over.
    root.removeListener (&rootListener);
    root.copyPropertiesAndChildrenFrom (loaded, nullptr);
    root.addListener (&rootListener);
    logLine ("  tree loaded: " + juce::String (root.getNumChildren()) + " children");
}

void AppState::restoreLoadedBindings()
{
    int numRestored = 0, numMissed = 0;

    forEachBinding ([&] (const Entry& entry)
                    {
                        if (entry.restore == nullptr)
                            return;

                        if (const auto child = root.getChildWithName (entry.id); ! child.isValid())
                        {
                            logLine ("  binding " + quoted (entry.id) + utf8 (" — no child in tree, skipping"));
                            ++numMissed;
                        }
                        else if (attempt ([&] { entry.restore (child); }, "binding " + quoted (entry.id), "restore ok", "restore FAILED"))
                        {
                            ++numRestored;
                        }
                    });

    logLine ("=== deserialize END (restored=" + juce::String (numRestored) + " missed=" + juce::String (numMissed) + ") ===");
}

void AppState::importLegacyJson (const juce::String& text)
{
    const auto json = parseJson (text);

    if (! isJsonObject (json))
    {
        logLine ("  legacy JSON parse failed");
        return;
    }

    if (isJsonObject (json["ui"]))
    {
        copyProperties (json["ui"], getOrCreateChild ("ui"));
        logLine ("  legacy import: ui");
    }

    if (isJsonObject (json["smode"]))
    {
        importLegacySMode (json["smode"], getOrCreateChild ("smode"));
        logLine ("  legacy import: smode");
    }

    if (json["midi"].isArray())
    {
        auto midi = getOrCreateChild ("midi");
        midi.removeAllChildren (nullptr);

        for (const auto& slot : jsonElements (json["midi"]))
            if (isJsonObject (slot))
                midi.appendChild (copyProperties (slot, juce::ValueTree ("slot")), nullptr);

        logLine ("  legacy import: midi (" + juce::String (midi.getNumChildren()) + " slots)");
    }
}

//==============================================================================
std::unique_ptr<ScopedStateBinding> bindToAppState (StateBinding binding)
{
    auto* state = ServiceLocator::appState_;
    return state != nullptr ? std::make_unique<ScopedStateBinding> (*state, std::move (binding)) : nullptr;
}

} // namespace kv5

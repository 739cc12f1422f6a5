#include "core/JsonStoreFile.h"

#include "core/Json.h"
#include "core/SafeFiles.h"

namespace kv5
{

JsonStoreFile::Outcome JsonStoreFile::load (const std::function<bool (const juce::var&)>& accept)
{
    const auto text = file.loadFileAsString();
    hashOfKnownText = text.hashCode64();
    holdsUnreadableContent = false;

    if (! file.existsAsFile())
        return Outcome::missing;

    if (file.getSize() == 0)
        return Outcome::empty;

    holdsUnreadableContent = true;
    const auto root = parseJson (text);

    if (root.isVoid())
        return Outcome::notJson;

    if (! accept (root))
        return Outcome::rejected;

    holdsUnreadableContent = false;
    return Outcome::loaded;
}

bool JsonStoreFile::save (const juce::var& root)
{
    return saveText (juce::JSON::toString (root));
}

bool JsonStoreFile::saveText (const juce::String& json)
{
    if (! keepForeignContent())
        return false;

    holdsUnreadableContent = false;

    if (! saveTextSafely (file, json))
        return false;

    hashOfKnownText = json.hashCode64();
    return true;
}

bool JsonStoreFile::keepForeignContent()
{
    const auto hashOnDisk = file.loadFileAsString().hashCode64();
    const auto isKept = holdsUnreadableContent ? keepUnreadableCopy (file) : hashOnDisk == hashOfKnownText || keepCopyBeside (file, "replaced");

    if (isKept)
        hashOfKnownText = hashOnDisk;

    return isKept;
}

bool JsonStoreFile::remove()
{
    if (! file.deleteFile())
        return false;

    hashOfKnownText = 0;
    holdsUnreadableContent = false;
    return true;
}

} // namespace kv5

#include "core/JsonStoreFile.h"

#include "core/Json.h"
#include "core/SafeFiles.h"

namespace kv5
{

JsonStoreFile::Outcome JsonStoreFile::load (const std::function<bool (const juce::var&)>& accept)
{
    holdsUnreadableContent = false;

    if (! file.existsAsFile())
        return Outcome::missing;

    if (file.getSize() == 0)
        return Outcome::empty;

    holdsUnreadableContent = true;
    const auto root = parseJson (file);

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
    if (holdsUnreadableContent && ! keepUnreadableCopy (file))
        return false;

    holdsUnreadableContent = false;
    return saveTextSafely (file, json);
}

bool JsonStoreFile::remove()
{
    if (! file.deleteFile())
        return false;

    holdsUnreadableContent = false;
    return true;
}

} // namespace kv5

#include "core/SafeFiles.h"

namespace kv5
{

bool saveTextSafely (const juce::File& file, const juce::String& text)
{
    const auto target = file.getLinkedTarget(); // replacing a link would cut it off from its file

    if (! target.getParentDirectory().createDirectory())
        return false;

    const juce::TemporaryFile temporary (target);

    {
        juce::FileOutputStream stream (temporary.getFile());

        if (! stream.openedOk() || ! stream.writeText (text, false, false, nullptr) || ! isWrittenCompletely (stream))
            return false;
    }

    return temporary.overwriteTargetFileWithTemporary();
}

bool isWrittenCompletely (juce::FileOutputStream& stream)
{
    stream.flush();
    return stream.getStatus().wasOk() && stream.getFile().getSize() >= stream.getPosition();
}

bool copyCompletely (const juce::File& source, const juce::File& target)
{
    return source.copyFileTo (target) && target.getSize() == source.getSize();
}

bool keepCopyBeside (const juce::File& file, const juce::String& reason)
{
    if (! file.existsAsFile() || file.getSize() == 0)
        return true;

    const auto stem = file.getFileNameWithoutExtension() + "." + reason + "-" + juce::String (juce::Time::currentTimeMillis());
    const auto copy = nextFreeFile (file.getParentDirectory(), stem, "json");

    {
        juce::FileInputStream content (file);
        juce::FileOutputStream stream (copy);

        // It has to be on the disk before the file is replaced: after a power cut it could else be empty.
        if (content.openedOk() && stream.writeFromInputStream (content, -1) == content.getTotalLength() && isWrittenCompletely (stream))
            return true;
    }

    copy.deleteFile();
    return false;
}

bool keepUnreadableCopy (const juce::File& file)
{
    return keepCopyBeside (file, "unreadable");
}

juce::File childNamed (const juce::File& folder, const juce::String& name)
{
    auto plainName = name.replaceCharacter (juce::File::getSeparatorChar(), '_');

    if (plainName == "." || plainName == "..")
        plainName = plainName.replaceCharacter ('.', '_');

    return folder.getChildFile ("./" + plainName);
}

juce::String cleanFileName (const juce::String& typedName)
{
    juce::String cleaned;

    for (const auto character : typedName)
        cleaned << juce::String::charToString (character < 32 || juce::String ("\\/:*?\"<>|").containsChar (character) ? (juce::juce_wchar) '_'
                                                                                                                      : character);

    return cleaned;
}

juce::File nextFreeFile (const juce::File& folder, const juce::String& stem, const juce::String& extension, int firstNumber)
{
    const auto ending = extension.isEmpty() ? juce::String() : "." + extension.trimCharactersAtStart (".");

    for (int number = firstNumber - 1;; ++number)
    {
        const auto file = childNamed (folder, stem + (number >= firstNumber ? "_" + juce::String (number) : juce::String()) + ending);

        if (! file.exists() && ! file.isSymbolicLink()) // a link to nowhere holds its name too
            return file;
    }
}

juce::File resolveLinks (const juce::File& file)
{
    const std::unique_ptr<char, decltype (&std::free)> resolved (realpath (file.getFullPathName().toRawUTF8(), nullptr), &std::free);
    return resolved != nullptr ? juce::File (juce::String::fromUTF8 (resolved.get())) : file;
}

juce::File asListed (const juce::File& file)
{
#if JUCE_MAC
    if (const juce::File composed (file.getFullPathName().convertToPrecomposedUnicode()); composed.exists()) // some servers tell the two apart
        return composed;
#endif

    return file;
}

bool isPackage ([[maybe_unused]] const juce::File& folder)
{
#if JUCE_MAC
    return folder.isBundle();
#else
    return false;
#endif
}

juce::Array<juce::File> listFiles (const juce::File& folder, const juce::StringArray& extensions, bool recursive,
                                   const std::function<bool()>& shouldStop, bool includesHidden)
{
    juce::Array<juce::File> files, foldersOnTheWay;
    const auto types = juce::File::findFilesAndDirectories | (includesHidden ? 0 : juce::File::ignoreHiddenFiles);

    // The framework's own check for cycles misses those that lead through a folder above the first.
    const std::function<void (const juce::File&)> scan = [&] (const juce::File& current)
    {
        if (! foldersOnTheWay.addIfNotAlreadyThere (resolveLinks (current)))
            return;

        for (const auto& entry : juce::RangedDirectoryIterator (current, false, "*", types))
        {
            if (shouldStop && shouldStop())
                break;

            const auto file = entry.getFile();

            if (entry.isDirectory() && recursive && ! isPackage (file))
                scan (file);
            else if (! entry.isDirectory() && (extensions.isEmpty() || extensions.contains (file.getFileExtension().substring (1), true)))
                files.add (file);
        }

        foldersOnTheWay.removeLast();
    };

    scan (folder);
    std::sort (files.begin(), files.end());
    return files;
}

} // namespace kv5

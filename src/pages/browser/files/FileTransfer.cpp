#include "pages/browser/files/FileTransfer.h"
#include "core/FileVersion.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "editor/MainComponent.h"

#include <fcntl.h>
#include <unistd.h>

// The framework's move deletes its target first, and its copy reports a file as made that a full disk has cut off.

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[SampleBrowserPage] " };

enum class Renaming
{
    done,
    otherVolume,
    failed
};

const char* pathOf (const juce::File& file)
{
    return file.getFullPathName().toRawUTF8();
}

/** Takes the name with an empty file first, which fails if anybody else has it, and then replaces only that. */
Renaming renameWithoutReplacing (const juce::File& source, const juce::File& target)
{
    const auto placeholder = open (pathOf (target), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);

    if (placeholder < 0)
        return Renaming::failed;

    close (placeholder);

    if (rename (pathOf (source), pathOf (target)) == 0)
        return Renaming::done;

    const auto outcome = errno == EXDEV ? Renaming::otherVolume : Renaming::failed;
    unlink (pathOf (target));
    return outcome;
}

bool flushToDisk (const juce::File& file)
{
    const auto descriptor = open (pathOf (file), O_RDONLY | O_CLOEXEC);

    if (descriptor < 0)
        return false;

    const auto isFlushed = fsync (descriptor) == 0 || errno == EINVAL || errno == ENOTSUP; // not every share can
    close (descriptor);
    return isFlushed;
}

/** The last step of a move that has made the target anew. */
bool keepOnlyOne (const juce::File& source, const juce::File& target, bool isTargetSound)
{
    if (isTargetSound && unlink (pathOf (source)) == 0)
        return true;

    if (source.exists())
        unlink (pathOf (target));

    return false;
}

bool moveToOtherVolume (const juce::File& source, const juce::File& target)
{
    if (! copyWithoutReplacing (source, target))
        return false;

    FileVersion::of (source).applyTimeTo (target);
    return keepOnlyOne (source, target, flushToDisk (target));
}

/** A relative link would lead nowhere from its new folder. */
bool moveLink (const juce::File& link, const juce::File& target)
{
    return symlink (pathOf (resolveLinks (link)), pathOf (target)) == 0 && keepOnlyOne (link, target, true);
}

void mendIfDead (const juce::File& link, const juce::File& file)
{
    if (! link.isSymbolicLink() || link.exists())
        return;

    const auto mended = link.getSiblingFile (".link-" + juce::Uuid().toString());

    if (symlink (pathOf (file), pathOf (mended)) != 0 || rename (pathOf (mended), pathOf (link)) != 0)
    {
        unlink (pathOf (mended));
        logLine ("ERROR: Failed to point " + link.getFullPathName() + " at " + file.getFullPathName());
    }
}

void moveBackups (const juce::File& source, const juce::File& target)
{
    for (int number = 1;; ++number)
    {
        const juce::File backup (source.getFullPathName() + (number > 1 ? "_" + juce::String (number) : juce::String()) + ".bak");

        if (backup.existsAsFile())
        {
            if (! moveWithoutReplacing (backup, nextFreeBackupOf (target)))
                logLine ("ERROR: Failed to move: " + backup.getFileName());
        }
        else if (number > 1) // the first may have been taken back into use
        {
            return;
        }
    }
}

void moveEditSession (const juce::File& source, const juce::File& target)
{
    const auto session = kv4juce::MainComponent::getEditSessionFile (source.getFullPathName());
    const auto place = kv4juce::MainComponent::getEditSessionFile (target.getFullPathName());

    // A session in that place was left by a file that is gone.
    if (! (session.existsAsFile() ? session.moveFileTo (place) : place.deleteFile()))
        logLine ("ERROR: Failed to move the edit session of " + source.getFileName());
}

juce::File freeNameFor (const juce::File& source, const juce::File& folder)
{
    return nextFreeFile (folder, source.getFileNameWithoutExtension(), source.getFileExtension(), 1);
}

void record (TransferReport& report, const juce::File& source, const juce::File& target, bool hasArrived)
{
    if (hasArrived)
        report.arrived.emplace_back (source, target);
    else
        ++report.numFailed;
}
} // namespace

//==============================================================================
bool copyWithoutReplacing (const juce::File& source, const juce::File& target)
{
    if (! source.existsAsFile())
        return false;

    const juce::TemporaryFile temporary (target, target.getSiblingFile (".copy-" + juce::Uuid().toString()));
    const auto& copy = temporary.getFile();

    if (! copyCompletely (resolveLinks (source), copy) || renameWithoutReplacing (copy, target) != Renaming::done)
        return false;

    forgetEditsOfDeleted (target);
    return true;
}

bool moveWithoutReplacing (const juce::File& source, const juce::File& target)
{
    if (! source.existsAsFile())
        return false;

    if (source.isSymbolicLink())
        return moveLink (source, target);

    const auto renaming = renameWithoutReplacing (source, target);
    return renaming == Renaming::done || (renaming == Renaming::otherVolume && moveToOtherVolume (source, target));
}

void forgetEditsOfDeleted (const juce::File& newSample)
{
    kv4juce::MainComponent::getEditSessionFile (newSample.getFullPathName()).deleteFile();
}

juce::File nextFreeBackupOf (const juce::File& sample)
{
    return nextFreeFile (sample.getParentDirectory(), sample.getFileName(), "bak");
}

bool isSameOrInside (const juce::File& file, const juce::File& folder)
{
    return file == folder || file.isAChildOf (folder);
}

//==============================================================================
SampleMover::SampleMover (const std::vector<juce::File>& samples)
{
    for (const auto& sample : samples)
        if (sample.isSymbolicLink())
            linksByFile[resolveLinks (sample)].insert (sample);
}

bool SampleMover::move (const juce::File& source, const juce::File& target)
{
    const auto fileBefore = resolveLinks (source);

    if (! moveWithoutReplacing (source, target))
        return false;

    moveBackups (source, target);
    moveEditSession (source, target);

    if (auto entry = linksByFile.extract (fileBefore))
    {
        auto& links = entry.mapped();
        entry.key() = resolveLinks (target);

        if (links.erase (source) > 0)
            links.insert (target);

        for (const auto& link : links)
            mendIfDead (link, entry.key());

        linksByFile.insert (std::move (entry));
    }

    return true;
}

//==============================================================================
TransferReport moveIntoFolder (const std::vector<juce::File>& sources, const juce::File& folder)
{
    const auto realFolder = resolveLinks (folder);
    SampleMover mover (sources);
    TransferReport report;

    for (const auto& source : sources)
    {
        if (source.existsAsFile() && resolveLinks (source.getParentDirectory()) == realFolder)
        {
            ++report.numSkipped;
            continue;
        }

        const auto target = freeNameFor (source, folder);
        const auto isMoved = mover.move (source, target);
        logLine (isMoved ? "Moved: " + source.getFileName() + " -> " + target.getFullPathName() : "ERROR: Failed to move: " + source.getFileName());
        record (report, source, target, isMoved);
    }

    return report;
}

TransferReport copyIntoFolder (const std::vector<juce::File>& sources, const juce::File& folder)
{
    std::vector<std::pair<juce::File, juce::File>> asTheyAre;

    for (const auto& source : sources)
        asTheyAre.emplace_back (source, source);

    return copyVersionsIntoFolder (asTheyAre, folder);
}

TransferReport copyVersionsIntoFolder (const std::vector<std::pair<juce::File, juce::File>>& samplesAndVersions, const juce::File& folder)
{
    TransferReport report;

    for (const auto& [sample, version] : samplesAndVersions)
    {
        const auto target = nextFreeFile (folder, sample.getFileNameWithoutExtension(), version.getFileExtension(), 1);
        const auto isCopied = copyWithoutReplacing (version, target);
        logLine ((isCopied ? "Copied: " : "FAILED to copy: ") + sample.getFileName());
        record (report, sample, target, isCopied);
    }

    return report;
}

TransferReport copyAsNumberedSeries (const std::vector<juce::File>& sources, const juce::File& folder, const juce::String& prefix)
{
    TransferReport report;

    for (const auto& source : sources)
    {
        const auto stem = prefix + juce::String (report.getNumArrived() + 1).paddedLeft ('0', 2);
        const auto extension = source.getFileExtension();
        const auto target = nextFreeFile (folder, stem, extension.isEmpty() ? "wav" : extension, 1);
        const auto isCopied = copyWithoutReplacing (source, target);

        juce::Logger::writeToLog (isCopied ? "[OK] [SampleBrowser] Exported: " + target.getFileName()
                                           : "[FAILED] [SampleBrowser] Failed to export: " + source.getFileName());
        record (report, source, target, isCopied);
    }

    return report;
}

} // namespace kv5

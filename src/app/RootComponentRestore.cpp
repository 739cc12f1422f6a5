#include "app/RootComponent.h"
#include "core/ServiceLocator.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[RootComponent] " };
constexpr TaggedLog logState { "🔧 [RootComponent] " };

constexpr int folderRestoreDelayMs = 200;

std::optional<juce::File> existingFolder (const juce::String& path)
{
    return juce::File::isAbsolutePath (path) && juce::File (path).isDirectory() ? std::optional (juce::File (path)) : std::nullopt;
}

juce::String describeLastFolder (const ServiceLocator::UIState& state)
{
    return juce::String ("libraryMode=") + (state.libraryMode ? "true" : "false") + " folder=" + state.lastFolder;
}
} // namespace

void RootComponent::saveUIState()
{
    auto& state = ServiceLocator::uiState_;
    state.libraryMode = browser_.isInLibraryMode();
    state.lastFolder = (state.libraryMode ? browser_.getLibraryFolder() : browser_.getCurrentFolder()).getFullPathName();
    state.lastPage = currentPage_;
    logState ("Saved UIState: " + describeLastFolder (state));
}

void RootComponent::restoreLastFolder()
{
    const auto& state = ServiceLocator::uiState_;

    if (state.lastFolder.isEmpty())
        return;

    logState ("Restoring UIState: " + describeLastFolder (state));
    const auto folder = existingFolder (state.lastFolder);

    if (! folder)
        return;

    if (state.libraryMode)
        browser_.enterLibraryMode();

    callAfterDelay (folderRestoreDelayMs, [this, folder, wasInLibrary = state.libraryMode]
                    {
                        browser_.loadFolder (*folder, false);

                        if (wasInLibrary)
                            switchTo (browserPage);
                    });
}

void RootComponent::restoreHostState()
{
    auto& state = ServiceLocator::uiState_;

    if (! state.restorePending)
        return;

    logLine ("state.restored: restoring page=" + juce::String (state.restorePage) + " folder=" + state.restoreFolder);

    if (state.restoreLibraryMode)
    {
        browser_.enterLibraryMode();

        if (const auto folder = existingFolder (state.restoreLibraryFolder))
            browser_.loadLibraryFolder (*folder);
    }
    else if (const auto folder = existingFolder (state.restoreFolder))
    {
        browser_.loadFolder (*folder, true);
    }

    if (! std::exchange (state.restoreSMode, false))
        switchTo (state.restorePage);
    else if (! restoreSMode (state.smodeSourceFile, state.smodeStemFiles))
        return;

    state.restorePending = false;
}

} // namespace kv5

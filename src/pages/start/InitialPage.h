#pragma once

#include "core/NamedPage.h"

namespace kv5
{

/** The first page: the user picks a process mode here and hands over audio files. */
class InitialPage : public NamedPage,
                    public juce::FileDragAndDropTarget
{
public:
    enum ProcessMode
    {
        DrumStem = 1,
        FullSong = 2,
        SMode = 3
    };

    InitialPage();

    std::function<void (const juce::File&)> onFileSelected;
    std::function<void (const std::vector<juce::File>&)> onFilesSelected;
    std::function<void()> onBrowseLibrary;
    std::function<void()> onOpenCommunity;
    std::function<void()> onOpenFolder;
    std::function<void()> onShowProcessing;
    std::function<void()> onGoToBrowser;

    int getProcessMode() const noexcept { return processMode; }

    /** Shows that files are being dragged over the window. */
    void setDragHighlight (bool shouldBeOn);

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray&, int, int) override { setDragHighlight (true); }
    void fileDragExit (const juce::StringArray&) override { setDragHighlight (false); }
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

    void paint (juce::Graphics&) override;

private:
    int processMode = FullSong;
    bool dragHighlight = false;
};

} // namespace kv5

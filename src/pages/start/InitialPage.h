#pragma once

#include "core/Worker.h"
#include "pages/start/AnimatedBackdropButton.h"
#include "pages/start/PulsingBackground.h"
#include "pages/start/StartPageSettings.h"

namespace kv5
{

/** The first page: the user picks a process mode here and hands over audio files.

    The page does nothing with the files but remember the latest. Its owner asks for the mode whenever some arrive.
*/
class InitialPage : public juce::Component,
                    public juce::FileDragAndDropTarget,
                    public juce::Timer
{
public:
    enum ProcessMode
    {
        DrumStem = 1,
        FullSong = 2,
        SMode = 3
    };

    class CommunityBanner;

    InitialPage();
    ~InitialPage() override;

    std::function<void (const juce::File&)> onFileSelected;
    std::function<void (const std::vector<juce::File>&)> onMultipleFilesSelected; ///< Two or more, in their order.
    std::function<void()> onBrowseDrumLibrary;
    std::function<void()> onOpenCommunity;
    std::function<void()> onCommunityUnavailable; ///< A slide was clicked while no server is set up.

    /** The owner opens a chooser, which answers through takeChosenFiles(). */
    std::function<void()> onChooseFiles;
    void takeChosenFiles (const juce::Array<juce::File>& files); ///< None when it was cancelled.

    /** Ways out that the owner offers and no control of the page takes. */
    std::function<void()> onOpenFolder, onShowProcessing, onGoToBrowser;

    int getProcessMode() const noexcept { return processMode; }
    void selectProcessMode (ProcessMode mode);

    /** The window doesn't wait for them: the page begins in plain colours. */
    bool arePicturesLoaded() const noexcept { return background.hasPicture(); }

    //==============================================================================
    void addRecentFile (const juce::File& file) { settings.addRecentFiles ({ file }); }
    void addRecentFolder (const juce::File& folder) { settings.addRecentFolder (folder); }
    void clearRecents();

    /** Forgets the files and folders that are gone. */
    void refreshRecentsList();

    void showRecentsContextMenu (const juce::Point<int>& screenPosition);
    juce::PopupMenu createRecentsMenu() const;
    void handleRecentsMenuResult (int itemId);

    //==============================================================================
    /** Shows that files are being dragged over the window. */
    void setDragHighlight (bool shouldBeOn);

    bool isInterestedInFileDrag (const juce::StringArray& paths) override;
    void fileDragEnter (const juce::StringArray&, int, int) override { setDragHighlight (true); }
    void fileDragExit (const juce::StringArray&) override { setDragHighlight (false); }
    void filesDropped (const juce::StringArray& paths, int x, int y) override;

    void paint (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;
    void timerCallback() override;

    /** These also hear the add-track target, which covers the drop zone. */
    void mouseDown (const juce::MouseEvent&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;

private:
    struct ModeButtonLnF : juce::LookAndFeel_V4
    {
        void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool highlighted, bool down) override;
    };

    void addModeButtons();
    void addTargets();
    void addBanner();
    void loadPictures();
    void showProcessMode();

    void acceptFiles (std::vector<juce::File> files);

    juce::Rectangle<int> getDropZone() const { return addTrackTarget.getBounds(); }
    bool isInDropZone (const juce::MouseEvent&);

    StartPageSettings settings;
    ProcessMode processMode = FullSong;

    PulsingBackground background;
    ModeButtonLnF modeButtonLook; // before the buttons, which use it to their end
    std::array<juce::TextButton, 3> modeButtons;
    AnimatedBackdropButton addTrackTarget { "CLICK HERE TO ADD TRACK" };
    AnimatedBackdropButton libraryTarget { "BROWSE DRUM LIBRARY" };
    std::unique_ptr<CommunityBanner> banner;

    bool dragHighlight = false;
    bool dropZoneHovered = false;
    bool pressOpenedMenu = false; ///< Its release must not open the chooser as well.

    Worker pictureLoader { "Start page pictures" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (InitialPage)
};

} // namespace kv5

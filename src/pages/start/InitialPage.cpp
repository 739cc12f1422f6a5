#include "pages/start/InitialPage.h"
#include "community/Endpoints.h"
#include "core/SafeFiles.h"
#include "core/TaggedLog.h"
#include "pages/start/CommunityBanner.h"
#include "pages/start/DropFilter.h"
#include "pages/start/StartPageLook.h"
#include "ui/Artwork.h"
#include "ui/MinimisedWindow.h"

namespace kv5
{

namespace
{
constexpr TaggedLog logLine { "[InitialPage] " };

struct ModeTexts
{
    InitialPage::ProcessMode mode;
    const char *name, *button, *prompt, *tooltip;
};

constexpr ModeTexts modes[] = {
    { InitialPage::DrumStem, "DrumStem", "DRUM STEM", "DROP DRUM STEM OR CLICK TO BROWSE",
      "Drum Stem - Load a drums-only file (loop or stem) and go straight to slicing." },
    { InitialPage::FullSong, "FullSong", "FULL SONG", "DROP FULL SONG OR CLICK TO BROWSE",
      "Full Song - Load a full track; KV extracts the drum stem, then opens the slicer." },
    { InitialPage::SMode, "SMode", "S-MODE", "DROP SONG FOR S-MODE OR CLICK TO BROWSE",
      "S-Mode - Separate audio into Vocals, Drums, Bass and Melody, and play them on a built-in sampler + step sequencer." }
};

const ModeTexts& textsOf (InitialPage::ProcessMode mode)
{
    return modes[mode - InitialPage::DrumStem];
}

enum RecentsItem
{
    noFilesItem = -1,
    refreshItem = 1,
    clearItem = 2,
    firstFileItem = 100
};

/** The backdrops move by less than a pixel a step and the picture by about one, so every second step is drawn. */
constexpr int framesPerSecond = 30, stepsPerFrame = 2;
} // namespace

//==============================================================================
InitialPage::InitialPage() : banner (std::make_unique<CommunityBanner>())
{
    setOpaque (true);
    loadPictures();

    if (const auto stored = settings.getProcessMode(); stored >= DrumStem && stored <= SMode)
        processMode = (ProcessMode) stored;

    addModeButtons();
    addTargets();
    addBanner();
    showProcessMode();

    logLine ("Ready in mode " + juce::String (textsOf (processMode).name));
}

InitialPage::~InitialPage()
{
    stopTimer();
}

void InitialPage::loadPictures()
{
    pictureLoader.add ([this] (const Worker::Job& job)
                       {
                           const DriftingBackdrop drifting (findBackdropImage());

                           if (job.shouldStop())
                               return;

                           job.post ([this, drifting, pulsing = PulsingBackground (PulsingBackground::findPicture())]
                                     {
                                         background = pulsing;
                                         addTrackTarget.setBackdrop (drifting);
                                         libraryTarget.setBackdrop (drifting);
                                         repaint();
                                     });
                       });
}

void InitialPage::addModeButtons()
{
    for (size_t i = 0; i < modeButtons.size(); ++i)
    {
        auto& button = modeButtons[i];
        button.setButtonText (modes[i].button);
        button.setTooltip (modes[i].tooltip);
        button.setLookAndFeel (&modeButtonLook);
        button.setColour (juce::TextButton::buttonColourId, juce::Colour (0xff2a2a2a));
        button.setColour (juce::TextButton::buttonOnColourId, juce::Colour (0xff2a2a2a));
        button.setColour (juce::TextButton::textColourOffId, juce::Colour (0xffb0b0b0));
        button.setColour (juce::TextButton::textColourOnId, StartPageLook::cyan);
        button.onClick = [this, mode = modes[i].mode] { selectProcessMode (mode); };
        addAndMakeVisible (button);
    }
}

void InitialPage::addTargets()
{
    addTrackTarget.onClick = [this]
    {
        if (! pressOpenedMenu)
            juce::NullCheckedInvocation::invoke (onChooseFiles);
    };
    addTrackTarget.onFileDropped = [this] (const juce::File& file) { acceptFiles ({ file }); };
    addTrackTarget.onFilesDropped = [this] (const std::vector<juce::File>& files) { acceptFiles (files); };
    addTrackTarget.addMouseListener (this, false);
    addAndMakeVisible (addTrackTarget);

    libraryTarget.onClick = [this] { juce::NullCheckedInvocation::invoke (onBrowseDrumLibrary); };
    addAndMakeVisible (libraryTarget);
}

void InitialPage::addBanner()
{
    banner->onBannerClicked = [this] { juce::NullCheckedInvocation::invoke (onOpenCommunity); };
    banner->onPlaceholderClicked = [this] { juce::NullCheckedInvocation::invoke (onCommunityUnavailable); };
    banner->setBufferedToImage (true); // it stands still under most frames
    addAndMakeVisible (*banner);

    if (Endpoints::hasServer())
        banner->loadSlidesFromUrl (Endpoints::slides());
}

//==============================================================================
void InitialPage::selectProcessMode (ProcessMode mode)
{
    logLine ("=== selectProcessMode START ===");
    processMode = mode;
    showProcessMode();
    settings.setProcessMode (mode);
    logLine ("Process mode: " + juce::String (textsOf (mode).name));
    logLine ("=== selectProcessMode END ===");
}

void InitialPage::showProcessMode()
{
    addTrackTarget.setCaption (textsOf (processMode).prompt);

    for (size_t i = 0; i < modeButtons.size(); ++i)
        modeButtons[i].setToggleState (modes[i].mode == processMode, juce::dontSendNotification);
}

void InitialPage::ModeButtonLnF::drawButtonBackground (juce::Graphics& g, juce::Button& button, const juce::Colour& colour, bool highlighted, bool down)
{
    constexpr float corner = 4.0f;
    const auto bounds = button.getLocalBounds().toFloat().reduced (0.5f);

    if (down)
        g.setColour (colour.darker (0.2f));
    else
        g.setColour (highlighted ? colour.brighter (0.1f) : colour);

    g.fillRoundedRectangle (bounds, corner);

    if (button.getToggleState())
    {
        g.setColour (StartPageLook::cyan);
        g.drawRoundedRectangle (bounds.reduced (1.0f), corner, 2.0f);
    }
}

//==============================================================================
void InitialPage::takeChosenFiles (const juce::Array<juce::File>& files)
{
    if (files.isEmpty())
        logLine ("File chooser cancelled");
    else
        acceptFiles ({ files.begin(), files.end() });
}

void InitialPage::acceptFiles (std::vector<juce::File> files)
{
    for (auto& file : files)
    {
        file = asListed (file);
        logLine ("Accepted: " + file.getFullPathName());
    }

    settings.addRecentFiles (files);

    if (files.size() == 1)
        juce::NullCheckedInvocation::invoke (onFileSelected, files.front());
    else if (files.size() > 1)
        juce::NullCheckedInvocation::invoke (onMultipleFilesSelected, files);
}

void InitialPage::setDragHighlight (bool shouldBeOn)
{
    dragHighlight = shouldBeOn;
    repaint();
}

bool InitialPage::isInterestedInFileDrag (const juce::StringArray& paths)
{
    return commonAudioFiles.acceptsAny (paths);
}

void InitialPage::filesDropped (const juce::StringArray& paths, int, int)
{
    setDragHighlight (false);
    const auto files = commonAudioFiles.pick (paths);

    if (files.size() > 1 && onMultipleFilesSelected)
        logLine ("Multiple files dropped (" + juce::String (files.size()) + ") - triggering batch mode");

    acceptFiles (files);
}

//==============================================================================
void InitialPage::clearRecents()
{
    settings.clearRecents();
    logLine ("Recents cleared");
    repaint();
}

void InitialPage::refreshRecentsList()
{
    logLine ("Refresh complete - removed " + juce::String (settings.removeMissingRecents()) + " invalid entries");
}

void InitialPage::showRecentsContextMenu (const juce::Point<int>& screenPosition)
{
    createRecentsMenu().showMenuAsync (juce::PopupMenu::Options().withTargetScreenArea ({ screenPosition.x, screenPosition.y, 1, 1 }),
                                       [page = SafePointer<InitialPage> (this)] (int itemId)
                                       {
                                           if (page != nullptr)
                                               page->handleRecentsMenuResult (itemId);
                                       });
}

juce::PopupMenu InitialPage::createRecentsMenu() const
{
    const auto& paths = settings.getRecentFiles();
    juce::PopupMenu menu;

    if (paths.isEmpty())
        menu.addItem (noFilesItem, "(No recent files)", false);
    else
        menu.addSectionHeader ("Recent Files");

    for (int i = 0; i < paths.size(); ++i)
        menu.addItem (firstFileItem + i, juce::File (paths[i]).getFileName());

    menu.addSeparator();
    menu.addItem (refreshItem, "Refresh List");
    menu.addItem (clearItem, "Clear All", ! paths.isEmpty());
    return menu;
}

void InitialPage::handleRecentsMenuResult (int itemId)
{
    if (itemId == refreshItem)
    {
        refreshRecentsList();
    }
    else if (itemId == clearItem)
    {
        clearRecents();
    }
    else if (const juce::File file (settings.getRecentFiles()[itemId - firstFileItem]); file.existsAsFile() && onFileSelected)
    {
        onFileSelected (file);
        addRecentFile (file);
    }
}

//==============================================================================
void InitialPage::resized()
{
    constexpr int buttonWidth = 180, buttonPitch = 192, rowWidth = 2 * buttonPitch + buttonWidth;
    const auto centred = [this] (int y, int width, int height) { return juce::Rectangle<int> ((getWidth() - width) / 2, y, width, height); };

    banner->setBounds (centred (50, std::clamp (getWidth() - 32, 0, 720), 100));

    auto modeRow = centred (166, rowWidth, 36);

    for (auto& button : modeButtons)
        button.setBounds (modeRow.removeFromLeft (buttonPitch).withWidth (buttonWidth));

    addTrackTarget.setBounds (centred (218, std::max ((int) (getWidth() * 0.55), 320), std::max (getHeight() - 296, 160)));
    libraryTarget.setBounds (centred (getHeight() - 62, rowWidth, 42));
    libraryTarget.toFront (false);

    logLine ("Layout: page " + getLocalBounds().toString() + ", add track " + getDropZone().toString() + ", library " + libraryTarget.getBounds().toString());
}

void InitialPage::paint (juce::Graphics& g)
{
    juce::RectangleList<int> uncovered (getLocalBounds());
    uncovered.subtract (addTrackTarget.getOpaqueArea());
    uncovered.subtract (libraryTarget.getOpaqueArea());
    background.paint (g, getLocalBounds(), uncovered, getDropZone());

    if (dragHighlight)
        StartPageLook::highlightDropZone (g, getDropZone().expanded (6).toFloat(), 2.0f);
}

void InitialPage::paintOverChildren (juce::Graphics& g)
{
    if (! dropZoneHovered || dragHighlight || settings.getRecentFiles().isEmpty())
        return;

    g.setColour (StartPageLook::cyan.withAlpha (0.65f));
    g.setFont (juce::Font (13.0f));
    g.drawText ("right-click for recent files", getDropZone().removeFromBottom (32).withHeight (20), juce::Justification::centred, true);
}

void InitialPage::visibilityChanged()
{
    startTimerHz (isVisible() ? framesPerSecond : 0);

    if (! isVisible())
        juce::PopupMenu::dismissAllActiveMenus(); // a file chosen there would take the place of the result that now shows
}

void InitialPage::timerCallback()
{
    if (isInMinimisedWindow (*this))
        return;

    for (int step = 0; step < stepsPerFrame; ++step)
    {
        background.advance();
        addTrackTarget.updateAnimation();
        libraryTarget.updateAnimation();
    }

    repaint();
}

//==============================================================================
bool InitialPage::isInDropZone (const juce::MouseEvent& event)
{
    return getDropZone().contains (event.getEventRelativeTo (this).getPosition());
}

void InitialPage::mouseDown (const juce::MouseEvent& event)
{
    pressOpenedMenu = event.mods.isPopupMenu() && isInDropZone (event);

    if (pressOpenedMenu)
        showRecentsContextMenu (event.getScreenPosition());
}

void InitialPage::mouseMove (const juce::MouseEvent& event)
{
    dropZoneHovered = isInDropZone (event); // the next frame shows it
}

void InitialPage::mouseExit (const juce::MouseEvent&)
{
    dropZoneHovered = false;
}

} // namespace kv5

#include "core/TaggedLog.h"
#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[BATCH] " };

static constexpr int showAllSongsId = 999;

/** The songs count from 1 and step over the id that is taken. */
static int menuIdOfSong (int position)
{
    return position + 1 < showAllSongsId ? position + 1 : position + 2;
}

static int songOfMenuId (int id)
{
    return id < showAllSongsId ? id - 1 : id - 2;
}

const std::array<juce::Colour, 8> SampleBrowserPage::songColorPalette_ {
    juce::Colour (0xffff6b6b), juce::Colour (0xff4ecdc4), juce::Colour (0xffffe66d), juce::Colour (0xff95e1d3),
    juce::Colour (0xfff38181), juce::Colour (0xff6c5ce7), juce::Colour (0xfffd79a8), juce::Colour (0xff00cec9)
};

//==============================================================================
int SampleBrowserPage::getSongIndex (const juce::String& songName)
{
    const auto index = songs_.getSongIndex (songName);

    if (songs_.getUniqueSongNames().size() > 1 && ! selectBySongButton_.isVisible())
    {
        selectBySongButton_.setVisible (true);
        resized();
    }

    return index;
}

juce::Colour SampleBrowserPage::getSongColor (const juce::String& songName)
{
    return songColorPalette_[(size_t) juce::negativeAwareModulo (getSongIndex (songName), (int) songColorPalette_.size())];
}

void SampleBrowserPage::forgetSongs()
{
    songs_.forget();
    selectBySongButton_.setVisible (false);
}

//==============================================================================
void SampleBrowserPage::showSelectBySongMenu()
{
    const auto names = getUniqueSongNames();

    if (names.empty())
    {
        showMessage (juce::MessageBoxIconType::InfoIcon, "No Songs", "No song information available. This feature works with batch-processed samples.");
        return;
    }

    auto numSamples = songs_.countSamples (files_);
    const auto& shownSong = songs_.shownSong_;
    juce::PopupMenu menu;
    menu.addSectionHeader (shownSong.isNotEmpty() ? "Currently showing: " + shownSong : "Isolate samples by song:");
    menu.addSeparator();

    if (shownSong.isNotEmpty())
    {
        menu.addItem (showAllSongsId, "Show All Songs");
        menu.addSeparator();
    }

    for (int song = 0; song < (int) names.size(); ++song)
    {
        const auto& name = names[(size_t) song];
        const auto text = juce::String (song + 1) + ". " + name + " (" + juce::String (numSamples[name]) + " samples)";
        menu.addColouredItem (menuIdOfSong (song), text, getSongColor (name), true, name == shownSong);
    }

    showMenu (std::move (menu), juce::PopupMenu::Options().withTargetScreenArea (selectBySongButton_.getScreenBounds()), [this, names] (int id)
              {
                  if (id == showAllSongsId)
                      clearSongFilter();
                  else
                      filterBySongName (names[(size_t) songOfMenuId (id)]);
              });
}

void SampleBrowserPage::setSongFilter (const juce::String& songName)
{
    songs_.shownSong_ = songName;
    selectBySongButton_.setButtonText (songName.isEmpty() ? "Select by Song" : "Showing: " + songName);
}

void SampleBrowserPage::filterBySongName (const juce::String& songName)
{
    logLine ("=== ISOLATING SONG: " + songName + " ===");
    logLine ("Hiding all other songs, showing only: " + songName);
    setSongFilter (songName);
    pages_.currentPage_ = 0;
    refreshGrid();
    logLine ("Isolated " + juce::String (pages_.getVisibleIndices().size()) + " samples from song: " + songName);
}

void SampleBrowserPage::clearSongFilter()
{
    logLine ("=== CLEARING SONG FILTER ===");
    logLine ("Showing all songs");
    setSongFilter ({});
    pages_.currentPage_ = 0;
    refreshGrid();
    logLine ("Now showing all " + juce::String (pages_.getVisibleIndices().size()) + " samples");
}

} // namespace kv5

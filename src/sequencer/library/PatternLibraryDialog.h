#pragma once

#include "sequencer/library/PatternLibraryContents.h"
#include "ui/TextQuestion.h"

namespace kv5
{

class PatternPreviewEngine;
class PatternSetItem;

/** The window in which a beat is chosen for the step sequencer: genres on the left, their sets on the right.

    A click plays a set, the slider varies all of them, and the user's own can be renamed and deleted.
*/
class PatternLibraryDialog : public juce::Component,
                             public juce::ListBoxModel
{
public:
    using GenreInfo = PatternLibraryContents::GenreInfo;

    /** The user's sample for a drum. Where it gives no existing file, a built-in sound plays. */
    using SampleSource = std::function<juce::File (DrumCategory)>;

    /** Runs a modal loop until the window closes; null unless a set was chosen. The shipped patterns should have been
        loaded on a worker before, or they are loaded here.
    */
    static std::unique_ptr<PatternSet> showDialog (juce::Component* parent, const juce::String& genre, SampleSource sampleSource,
                                                   float initialVariation);

    PatternLibraryDialog();
    PatternLibraryDialog (UserPatternDatabase& learned, RhythmicPatternDatabase& shipped);
    ~PatternLibraryDialog() override;

    /** Letter case is ignored. When the genre isn't listed the first stays, unvaried. */
    void startWith (const juce::String& genre, SampleSource sampleSource, float variation);

    /** Null until "Use Selected" or a double-click has chosen a set. */
    std::unique_ptr<PatternSet> takeChosenSet() noexcept { return std::move (chosenSet_); }

    const std::vector<GenreInfo>& getGenres() const noexcept { return genres_; }
    const std::vector<PatternSet>& getPatternSets() const noexcept { return currentPatternSets_; }
    int getSelectedPatternIndex() const noexcept { return selectedPatternIndex_; }
    PatternPreviewEngine& getPreviewEngine() noexcept { return *previewEngine_; }

    /** These ignore an index outside their list. */
    void selectGenre (int index);
    void selectPattern (int index);
    void renameUserPattern (int index);
    void deleteUserPattern (int index);

    /** Among the sets that the search leaves. */
    void selectRandom();

    /** Hides the sets that have the text neither in their name nor in their label. */
    void filterPatterns (const juce::String& text);

    void paint (juce::Graphics&) override;
    void resized() override;

    int getNumRows() override { return (int) genres_.size(); }
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override { selectGenre (row); }

protected:
    // What the dialog asks the user, so that tests can answer. An answer may come when the dialog is gone.

    virtual void showMenu (juce::PopupMenu menu, juce::Point<int> screenPosition, std::function<void (int)> onChosen);
    virtual void confirmDelete (const juce::String& message, std::function<void (bool confirmed)> onAnswer);
    virtual void askForName (const TextQuestion& question, std::function<void (const juce::String&)> onEntered);
    virtual void showWarning (const juce::String& title, const juce::String& text);

private:
    static constexpr auto logLine = PatternLibraryContents::logLine;

    void createLists();
    void createBottomBar();
    void layOutBottomBar (juce::Rectangle<int> bar);
    void layOutItems();
    void playPreview();
    void useSelected();
    void closeWindow (int exitCode);

    // PatternLibraryDialogSets.cpp
    void loadGenres();
    void reloadGenre();
    void applyVariationToPatterns();
    void updatePatternList();

    /** "Use Selected" shouldn't give a set that the search hides. */
    void keepSelectionInSight();
    const PatternSet* findSet (int index) const noexcept;
    void itemPressed (int index, const juce::MouseEvent&);

    // PatternLibraryDialogUserSets.cpp
    void showPatternContextMenu (int index, juce::Point<int> screenPosition);

    /** Empty for anything but a set of the user's. The words are for the log. */
    std::vector<UserPattern> findStoredRows (int index, const juce::String& verb, const juce::String& progressive) const;
    void deleteRows (const std::vector<UserPattern>& rows);
    void renameRows (const std::vector<UserPattern>& rows, const juce::String& wantedName);
    void warnOfUnsavedChange (const juce::String& title);

    UserPatternDatabase& learned_;
    RhythmicPatternDatabase& shipped_;

    std::vector<GenreInfo> genres_;
    int selectedGenreIndex_ = -1;
    std::vector<PatternSet> basePatternSets_;    ///< As they are stored.
    std::vector<PatternSet> currentPatternSets_; ///< As they are shown. The engine and the items point into it.
    int selectedPatternIndex_ = -1;
    float variationAmount_ = 0.0f;
    juce::String searchText_;
    std::unique_ptr<PatternSet> chosenSet_;

    juce::Label titleLabel_ { {}, "PATTERN LIBRARY" };
    juce::TextEditor searchBox_;
    juce::ListBox genreList_ { "GenreList" };
    juce::Component patternContainer_;
    juce::Viewport patternViewport_;
    juce::TextButton randomBtn_ { "Random" }, useBtn_ { "Use Selected" }, cancelBtn_ { "Cancel" }, playBtn_ { "Play" }, stopBtn_ { "Stop" };
    juce::Label bpmLabel_ { {}, "BPM:" }, variationLabel_ { {}, "Variation:" };
    juce::Slider bpmSlider_, variationSlider_;

    std::unique_ptr<PatternPreviewEngine> previewEngine_;
    std::vector<std::unique_ptr<PatternSetItem>> patternItems_;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (PatternLibraryDialog)
};

} // namespace kv5

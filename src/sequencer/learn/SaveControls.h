#pragma once

#include "sequencer/learn/LoopTranscription.h"

namespace kv5
{

/** The learn dialog's controls that ask under which name and genre a beat is saved, and with which of its rows. */
class SaveControls
{
public:
    using RowInfo = LoopTranscription::RowInfo;

    SaveControls (juce::Component& dialog, const juce::String& nameOfSource) : dialog_ (dialog), sourceName_ (nameOfSource) {}

    void addToDialog();
    void layOut (juce::Rectangle<int> area);

    std::function<void()> onSave, onCancel;
    std::function<void (DrumCategory, bool shouldSave)> onRowSwitched;

    void setGenres (const juce::StringArray& genres);

    /** That of the source while no other is typed. */
    juce::String getTypedName() const;

    /** In lower case; may be empty. */
    juce::String getGenre() const;

    /** The last row of a category has its toggle. */
    void addSaveToggle (const RowInfo& row, bool isOn);
    void removeToggles() { saveToggles_.clear(); }

private:
    void layOutSaveToggles (juce::Rectangle<int> firstLine, juce::Rectangle<int> secondLine);

    juce::Component& dialog_;
    const juce::String sourceName_;
    juce::Label nameLabel_ { {}, "Pattern Name:" }, genreLabel_ { {}, "Genre:" }, customGenreLabel_ { {}, "Custom:" };
    juce::TextEditor nameEditor_, customGenreEditor_;
    juce::ComboBox genreCombo_;
    juce::TextButton saveButton_ { "Save Patterns" }, cancelButton_ { "Cancel" };
    std::map<DrumCategory, std::unique_ptr<juce::ToggleButton>> saveToggles_;
};

} // namespace kv5

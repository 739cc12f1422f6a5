#pragma once

#include "pages/browser/standalone/FileBrowserComponent.h"

namespace kv5
{

/** A list that tells, once for each gesture, when one of its rows is dragged. */
class DraggableListBox : public juce::ListBox
{
public:
    DraggableListBox();

    std::function<void (int row)> onRowDragged;

    void mouseDown (const juce::MouseEvent& event) override;
    void mouseDrag (const juce::MouseEvent& event) override;

private:
    /** The rows take the mouse themselves. Were the list their listener, it would get each turn of the wheel twice. */
    struct RowListener : juce::MouseListener
    {
        explicit RowListener (DraggableListBox& owner) : list (owner) {}
        void mouseDown (const juce::MouseEvent& event) override { list.mouseDown (event.getEventRelativeTo (&list)); }
        void mouseDrag (const juce::MouseEvent& event) override { list.mouseDrag (event.getEventRelativeTo (&list)); }

        DraggableListBox& list;
    };

    RowListener rowListener_ { *this };
    int pressedRow_ = -1;
};

//==============================================================================
/** The rows of the file browser: check box, name, size, date and play button. */
class FileBrowserComponent::FileListBox : public juce::Component,
                                          public juce::ListBoxModel
{
public:
    static constexpr juce::uint32 playColour = 0xff00ff88;

    explicit FileListBox (FileBrowserComponent& owner);

    void setFiles (const juce::Array<juce::File>& files);
    void addFiles (const juce::Array<juce::File>& files);
    const juce::Array<juce::File>& getFiles() const noexcept { return files_; }

    /** The checked files if there are any, else the row's. */
    juce::StringArray getPathsToDrag (int row) const;
    void startDraggingFiles (int row);

    static juce::String formatFileSize (juce::int64 numBytes);
    static juce::String formatDate (const juce::Time& modified);
    static void paintColumnHeader (juce::Graphics& g, juce::Rectangle<int> strip);

    void resized() override { list_.setBounds (getLocalBounds()); }

    int getNumRows() override { return files_.size(); }
    void paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isRowSelected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent& event) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent& event) override;

private:
    FileBrowserComponent& owner_;
    juce::Array<juce::File> files_;
    DraggableListBox list_;
};

} // namespace kv5

#pragma once

#include "community/mentor/MentorService.h"

namespace kv5
{

/** The tutorials' table of contents: a header for each section, a row for each lesson, a dot on those completed. */
class MentorSectionList : public juce::Component
{
public:
    struct Row
    {
        juce::String sectionId, lessonId, title;
        bool isSection = false, completed = false;

        int getHeight() const noexcept { return isSection ? 28 : 26; }
    };

    explicit MentorSectionList (MentorService&);

    std::function<void()> onRowsChanged;
    std::function<void (const juce::String& sectionId, const juce::String& lessonId)> onLessonClicked;

    /** Reads titles and completions from the service again. */
    void refresh();

    /** Shows that section alone; all of them for an empty id. */
    void setFilterSectionId (const juce::String& id);

    const juce::Array<Row>& getRows() const noexcept { return rows; }
    int getContentHeight() const { return yForRow (rows.size()); }
    int yForRow (int index) const;

    /** -1 where there is none. */
    int rowAt (int y) const;

    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    void rebuildRows();
    void setHoverRow (int index);
    void paintLesson (juce::Graphics&, const Row&, juce::Rectangle<int> area, bool isHovered) const;

    MentorService& service;
    juce::Array<Row> rows;
    int hoverRow = -1;
    juce::String filterSectionId;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (MentorSectionList)
};

} // namespace kv5

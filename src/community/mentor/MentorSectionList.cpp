#include "community/mentor/MentorSectionList.h"
#include "community/mentor/MentorColours.h"

namespace kv5
{

namespace
{
using namespace mentorColours;

const juce::Colour kRowHover { 0xff262626 };
const juce::Colour kRowActive { 0xff2f3a4a };
const juce::Colour kLessonText { 0xffcfd2d6 };
const juce::Colour kSectionText { 0xffffffff };
const juce::Colour kNotDone { 0xff4a4a4a };
const juce::Colour kRule { 0xff2a2a2a };
constexpr int margin = 12;

void paintHeader (juce::Graphics& g, const juce::String& title, juce::Rectangle<int> area)
{
    g.setColour (kSectionText);
    g.setFont (juce::Font (12.0f, juce::Font::bold));
    g.drawFittedText (title.toUpperCase(), area.withTrimmedLeft (margin).withTrimmedTop (6), juce::Justification::bottomLeft, 1);

    g.setColour (kRule);
    g.fillRect (area.reduced (margin, 0).removeFromBottom (1));
}
} // namespace

MentorSectionList::MentorSectionList (MentorService& mentor) : service (mentor)
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    rebuildRows();
}

void MentorSectionList::refresh()
{
    rebuildRows();
    repaint();
}

void MentorSectionList::setFilterSectionId (const juce::String& id)
{
    if (std::exchange (filterSectionId, id) != id)
        refresh();
}

void MentorSectionList::rebuildRows()
{
    rows.clear();

    for (const auto& section : service.getSections())
    {
        if (filterSectionId.isNotEmpty() && section.id != filterSectionId)
            continue;

        rows.add ({ section.id, {}, service.sectionTitle (section), true, false });

        for (const auto& lesson : section.lessons)
            rows.add ({ section.id, lesson.id, service.lessonTitle (lesson), false, service.isLessonCompleted (lesson.id) });
    }

    if (onRowsChanged != nullptr)
        onRowsChanged();
}

int MentorSectionList::yForRow (int index) const
{
    auto y = 0;

    for (int above = 0; above < std::min (index, rows.size()); ++above)
        y += rows.getReference (above).getHeight();

    return y;
}

int MentorSectionList::rowAt (int y) const
{
    for (int index = 0; index < rows.size() && y >= 0; ++index)
    {
        y -= rows.getReference (index).getHeight();

        if (y < 0)
            return index;
    }

    return -1;
}

//==============================================================================
void MentorSectionList::mouseMove (const juce::MouseEvent& event)
{
    setHoverRow (rowAt (event.y));
}

void MentorSectionList::mouseExit (const juce::MouseEvent&)
{
    setHoverRow (-1);
}

void MentorSectionList::setHoverRow (int index)
{
    if (std::exchange (hoverRow, index) != index)
        repaint();
}

void MentorSectionList::mouseUp (const juce::MouseEvent& event)
{
    const auto index = rowAt (event.y);

    if (index < 0 || onLessonClicked == nullptr)
        return;

    const auto row = rows[index]; // a copy: opening the lesson rebuilds the rows

    if (! row.isSection)
        onLessonClicked (row.sectionId, row.lessonId);
}

//==============================================================================
void MentorSectionList::paint (juce::Graphics& g)
{
    g.fillAll (kBg);
    auto below = getLocalBounds().withHeight (getContentHeight());

    for (int index = 0; index < rows.size(); ++index)
    {
        const auto& row = rows.getReference (index);
        const auto area = below.removeFromTop (row.getHeight());

        if (row.isSection)
            paintHeader (g, row.title, area);
        else
            paintLesson (g, row, area, index == hoverRow);
    }
}

void MentorSectionList::paintLesson (juce::Graphics& g, const Row& row, juce::Rectangle<int> area, bool isHovered) const
{
    if (row.sectionId == service.getCurrentSectionId() && row.lessonId == service.getCurrentLessonId())
    {
        g.setColour (kRowActive);
        g.fillRect (area);
        g.setColour (kAccent);
        g.fillRect (area.withWidth (3));
    }
    else if (isHovered)
    {
        g.setColour (kRowHover);
        g.fillRect (area);
    }

    const auto dot = juce::Rectangle<int> (14, area.getY() + 10, 6, 6).toFloat();
    g.setColour (row.completed ? kDone : kNotDone);

    if (row.completed)
        g.fillEllipse (dot);
    else
        g.drawEllipse (dot, 1.0f);

    g.setColour (kLessonText);
    g.setFont (juce::Font (13.0f));
    g.drawFittedText (row.title, area.withTrimmedLeft (28).withTrimmedRight (margin), juce::Justification::centredLeft, 1);
}

} // namespace kv5

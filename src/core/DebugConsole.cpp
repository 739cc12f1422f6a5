#include "core/DebugConsole.h"
#include "core/SafeFiles.h"

namespace kv5
{

namespace
{

constexpr int linesShownAtOnce = 4; // more than these are shown without waiting
constexpr double flushIntervalMs = 50.0;
constexpr int maxLines = 1000;
constexpr int linesKept = 800;

} // namespace

DebugConsole::DebugConsole()
    : textView (std::make_unique<juce::CodeEditorComponent> (document, nullptr))
{
    setOpaque (true);

    textView->setReadOnly (true);
    textView->setScrollbarThickness (12);
    addAndMakeVisible (*textView);

    clearButton.onClick = [this] { clear(); };
    addAndMakeVisible (clearButton);
}

DebugConsole::~DebugConsole()
{
    cancelPendingUpdate();
}

void DebugConsole::appendLine (juce::String line)
{
    const std::lock_guard lock (mutex);
    pendingLines.add (std::move (line));

    const auto now = juce::Time::getMillisecondCounterHiRes();

    if (pendingLines.size() > linesShownAtOnce || now - lastFlushMs > flushIntervalMs)
    {
        triggerAsyncUpdate();
        lastFlushMs = now;
    }
}

void DebugConsole::handleAsyncUpdate()
{
    juce::StringArray lines;

    {
        const std::lock_guard lock (mutex);
        lines.swapWith (pendingLines);
    }

    if (lines.isEmpty())
        return;

    trimOldLines();
    document.insertText (document.getNumCharacters(), lines.joinIntoString ("\n") + "\n");
    document.clearUndoHistory(); // or it would keep every line ever shown

    if (autoScroll)
        textView->scrollToLine (document.getNumLines() - 1);
}

void DebugConsole::trimOldLines()
{
    const auto numLines = document.getNumLines();

    if (numLines > maxLines)
        document.deleteSection (0, juce::CodeDocument::Position (document, numLines - linesKept, 0).getPosition());
}

void DebugConsole::clear()
{
    document.replaceAllContent ({});
    document.clearUndoHistory();
}

void DebugConsole::paint (juce::Graphics& g)
{
    g.fillAll (juce::Colour (0xff353535));
}

void DebugConsole::resized()
{
    auto area = getLocalBounds().reduced (4);

    clearButton.setBounds (area.removeFromTop (24).removeFromRight (60));
    area.removeFromTop (2);
    textView->setBounds (area);
}

void DebugConsole::mouseUp (const juce::MouseEvent& event)
{
    if (event.mods.isPopupMenu())
        createMenu().showMenuAsync (juce::PopupMenu::Options().withTargetComponent (this).withMousePosition(),
                                    [console = juce::Component::SafePointer<DebugConsole> (this)] (int item)
                                    {
                                        if (console != nullptr)
                                            console->performMenuItem (item);
                                    });
}

juce::PopupMenu DebugConsole::createMenu() const
{
    juce::PopupMenu menu;
    menu.addItem (selectAll, "Select All");
    menu.addItem (copy, "Copy");
    menu.addSeparator();
    menu.addItem (toggleWrap, wordWrap ? "Disable Wrap" : "Enable Wrap");
    menu.addItem (toggleAutoScroll, autoScroll ? "Disable Auto-Scroll" : "Enable Auto-Scroll");
    menu.addSeparator();
    menu.addItem (saveLogFile, "Save Log File...");
    menu.addItem (clearText, "Clear");
    return menu;
}

void DebugConsole::performMenuItem (int item)
{
    switch (item)
    {
        case selectAll:         textView->selectAll(); break;
        case copy:              copyToClipboard(); break;
        case toggleWrap:        wordWrap = ! wordWrap; break;
        case toggleAutoScroll:  autoScroll = ! autoScroll; break;
        case saveLogFile:       chooseFileToSave(); break;
        case clearText:         clear(); break;
        default:                break; // dismissed
    }
}

void DebugConsole::copyToClipboard()
{
    const auto selected = textView->getTextInRange (textView->getHighlightedRegion());
    juce::SystemClipboard::copyTextToClipboard (selected.isNotEmpty() ? selected : document.getAllContent());
}

void DebugConsole::chooseFileToSave()
{
    const auto suggestion = juce::File::getSpecialLocation (juce::File::userDesktopDirectory).getChildFile ("kv5_log.txt");
    fileChooser = std::make_unique<juce::FileChooser> ("Save log", suggestion);

    fileChooser->launchAsync (juce::FileBrowserComponent::saveMode | juce::FileBrowserComponent::canSelectFiles,
                              [this] (const juce::FileChooser& chooser)
                              {
                                  const auto file = chooser.getResult();

                                  if (file.getFileName().isNotEmpty()
                                      && ! saveTextSafely (file, juce::StringArray::fromLines (document.getAllContent()).joinIntoString ("\r\n")))
                                      juce::AlertWindow::showMessageBoxAsync (juce::MessageBoxIconType::WarningIcon, "Save log",
                                                                              "The log could not be saved as " + file.getFullPathName());
                              });
}

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

/** The window's text console, which shows what the program logs. */
class DebugConsole final : public juce::Component,
                           private juce::AsyncUpdater
{
public:
    DebugConsole();
    ~DebugConsole() override;

    /** Any thread. The line is shown with the next ones when only a few come in. */
    void appendLine (juce::String line);

    void clear();

    void setWordWrap (bool shouldWrap) { wordWrap = shouldWrap; }
    bool getWordWrap() const { return wordWrap; }

    void setAutoScroll (bool shouldScroll) { autoScroll = shouldScroll; }
    bool getAutoScroll() const { return autoScroll; }

    enum MenuItem { selectAll = 1, copy, toggleWrap, toggleAutoScroll, saveLogFile, clearText };

    juce::PopupMenu createMenu() const;
    void performMenuItem (int item);

    const juce::CodeDocument& getDocument() const { return document; }

    void paint (juce::Graphics&) override;
    void resized() override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    void handleAsyncUpdate() override;
    void trimOldLines();
    void copyToClipboard();
    void chooseFileToSave();

    juce::CodeDocument document;
    std::unique_ptr<juce::CodeEditorComponent> textView;
    juce::TextButton clearButton { "Clear" };
    std::unique_ptr<juce::FileChooser> fileChooser;

    std::mutex mutex; // guards the next two
    juce::StringArray pendingLines;
    double lastFlushMs = 0.0;

    bool autoScroll = false;
    bool wordWrap = true;
};

} // namespace kv5

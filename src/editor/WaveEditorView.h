#pragma once

#include "core/Worker.h"
#include "ui/DriftingBackdrop.h"

namespace kv4juce
{
struct EditorSample;
}

namespace kv5
{

/** The page on which one sample is trimmed, faded and run through effects. It never writes the sample's file.

    The editor on it is built when the page is first needed, so that the window opens without it.
*/
class WaveEditorView : public juce::Component,
                       private juce::Timer
{
public:
    WaveEditorView();
    ~WaveEditorView() override;

    /** Called by HOME while a file is loading, or when nobody takes the edit. */
    std::function<void()> onBack;

    /** Receives the rendered edit, the sample's path and its index in the browser, -1 when it has none. */
    std::function<void (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)> onEditorClosed;

    /** Reads the file in the background and plays it. One that can't be read leaves the editor as it was. */
    void openFile (const juce::File& file);

    /** The same for a sample that keeps an edit session and is handed back under its path and index. */
    void openFileWithSampleInfo (const juce::File& file, int sampleIndex);

    void paint (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;

private:
    struct Editor;

    void ensureEditor();
    void open (const juce::File& file, std::optional<int> sampleIndex, const juce::String& reason = {}); ///< Plays unless it gives a reason.
    void showSample (const juce::File& file, kv4juce::EditorSample sample, std::optional<int> sampleIndex);
    void refuse (const juce::File& file);
    void setLoading (bool isLoading);
    void quieten();
    void showNotice (const juce::String& text);
    void goHome();
    void ensureBackdropLoaded();
    void timerCallback() override;

    juce::TextButton homeButton_ { "HOME" };
    juce::Label notice_;
    std::unique_ptr<Editor> editor_;
    bool isLoading_ = false;
    bool shouldPlayWhenLoaded_ = false;
    DriftingBackdrop backdrop_;
    Worker fileReader_ { "Wave editor" };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (WaveEditorView)
};

} // namespace kv5

#pragma once

#include "core/NamedPage.h"

namespace kv5
{

/** Edits one sample with trims, fades and effects. */
class WaveEditorView : public NamedPage
{
public:
    WaveEditorView();

    std::function<void()> onBack;

    /** Receives the rendered edit, the sample's path and its index in the browser, -1 when it has none. */
    std::function<void (const juce::AudioBuffer<float>& edited, const juce::String& samplePath, int sampleIndex)> onEditorClosed;

    void openFile (const juce::File& file);
    void openFileWithSampleInfo (const juce::File& file, int sampleIndex);

private:
    juce::String getDetail() const override;

    juce::File currentFile;
};

} // namespace kv5

#include "editor/WaveEditorView.h"

namespace kv5
{

WaveEditorView::WaveEditorView() : NamedPage ("Wave Editor") {}

void WaveEditorView::openFile (const juce::File& file)
{
    currentFile = file;
    repaint();
}

void WaveEditorView::openFileWithSampleInfo (const juce::File& file, int)
{
    openFile (file);
}

juce::String WaveEditorView::getDetail() const
{
    return currentFile.getFileName();
}

} // namespace kv5

#include "pages/wavepreview/WavePreviewPage.h"

namespace kv5
{

WavePreviewPage::WavePreviewPage() : NamedPage ("Wave Preview") {}

void WavePreviewPage::loadFile (const juce::File& file)
{
    loadMultipleFiles ({ file });
}

void WavePreviewPage::loadMultipleFiles (const std::vector<juce::File>& newFiles)
{
    files = newFiles;
    repaint();
}

juce::String WavePreviewPage::getDetail() const
{
    juce::StringArray names;

    for (const auto& file : files)
        names.add (file.getFileName());

    return names.joinIntoString (", ");
}

} // namespace kv5

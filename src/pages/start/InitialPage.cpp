#include "pages/start/InitialPage.h"

namespace kv5
{

static bool isAudioFile (const juce::String& path)
{
    return juce::File (path).hasFileExtension ("wav;aif;aiff;mp3;flac;ogg");
}

InitialPage::InitialPage() : NamedPage ("Start") {}

void InitialPage::setDragHighlight (bool shouldBeOn)
{
    dragHighlight = shouldBeOn;
    repaint();
}

bool InitialPage::isInterestedInFileDrag (const juce::StringArray& paths)
{
    return std::any_of (paths.begin(), paths.end(), isAudioFile);
}

void InitialPage::filesDropped (const juce::StringArray& paths, int, int)
{
    setDragHighlight (false);

    std::vector<juce::File> files;

    for (const auto& path : paths)
        if (isAudioFile (path) && juce::File (path).existsAsFile())
            files.emplace_back (path);

    if (files.size() > 1)
    {
        juce::Logger::writeToLog ("[InitialPage] Multiple files dropped (" + juce::String (files.size()) + ") - triggering batch mode");

        if (onFilesSelected)
            onFilesSelected (files);
    }
    else if (files.size() == 1 && onFileSelected)
    {
        onFileSelected (files.front());
    }
}

void InitialPage::paint (juce::Graphics& g)
{
    NamedPage::paint (g);

    if (dragHighlight)
    {
        g.setColour (juce::Colours::cyan.withAlpha (0.6f));
        g.drawRect (getLocalBounds(), 2);
    }
}

} // namespace kv5

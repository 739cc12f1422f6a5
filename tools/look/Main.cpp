#include "app/MainWindow.h"
#include "core/AppAccess.h"
#include "community/MentorService.h"

#include <iostream>

// Draws the whole content of the window, once for every page, into PNG files.

namespace
{
bool writePicture (juce::Component& component, const juce::File& file)
{
    // Twice the size, so that faults of a single pixel can be seen.
    constexpr float scale = 2.0f;
    const auto content = component.createComponentSnapshot (component.getLocalBounds(), true, scale);

    // The content is drawn over the background of the window.
    juce::Image picture (juce::Image::RGB, content.getWidth(), content.getHeight(), false);
    juce::Graphics g (picture);
    g.fillAll (component.findColour (juce::ResizableWindow::backgroundColourId));
    g.drawImageAt (content, 0, 0);

    file.deleteFile();
    juce::FileOutputStream stream (file);
    const auto written = stream.openedOk() && juce::PNGImageFormat().writeImageToStream (picture, stream);
    std::cout << (written ? "Drew " : "Could not write ") << file.getFullPathName() << "\n";
    return written;
}
} // namespace

int main (int numArguments, char** arguments)
{
    if (numArguments != 2)
    {
        std::cerr << "Usage: korvane_look FOLDER\nDraws every page into PNG files in that folder.\n";
        return 2;
    }

    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 (arguments[1]));

    if (! folder.createDirectory())
    {
        std::cerr << "Could not create " << folder.getFullPathName() << "\n";
        return 1;
    }

    const juce::ScopedJuceInitialiser_GUI framework;
    kv5::EventBus bus;
    kv5::ServiceRegistry registry;
    kv5::ServiceLocator::bus_ = &bus;
    kv5::ServiceLocator::registry_ = &registry;
    kv5::registerMentorModule (registry, bus);

    const auto root = kv5::createRootComponent();
    auto allWritten = true;

    for (int page = 0; page < kv5::RootComponent::numPages; ++page)
    {
        root->switchTo (page);
        allWritten = writePicture (*root, folder.getChildFile ("page-" + juce::String (page).paddedLeft ('0', 2) + ".png")) && allWritten;
    }

    return allWritten ? 0 : 1;
}

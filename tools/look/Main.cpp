#include "Scene.h"
#include "analysis/BeatAnalysisService.h"
#include "app/MainWindow.h"
#include "audio/MidiMappingService.h"
#include "community/mentor/MentorService.h"
#include "core/AppAccess.h"
#include "core/TemporaryHome.h"
#include "separation/SModeService.h"

#include <iostream>

// Plays the scenes of this folder and writes what they show into PNG files.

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

/** Has the services that need neither a sound card nor the network. */
class WindowlessStage : public Stage
{
public:
    explicit WindowlessStage (const juce::File& pictureFolder) : folder (pictureFolder)
    {
        kv5::ServiceLocator::bus_ = &bus;
        kv5::ServiceLocator::registry_ = &registry;

        auto midiMapping = std::make_unique<kv5::MidiMappingService>();
        midiMapping->busPtr_ = &bus;
        registry.registerService ("midi_mapping", std::move (midiMapping));
        registry.registerService ("smode", std::make_unique<kv5::SModeService> (bus));
        registry.registerService ("beatAnalysis", std::make_unique<kv5::BeatAnalysisService> (bus));
        kv5::registerMentorModule (registry, bus);
        registry.initialiseAll();

        root = kv5::createRootComponent();
    }

    ~WindowlessStage() override
    {
        root.reset();
        registry.shutdownAll();
        kv5::ServiceLocator::bus_ = nullptr;
        kv5::ServiceLocator::registry_ = nullptr;
    }

    kv5::RootComponent& getRoot() override { return *root; }

    void shoot (juce::Component& component, const juce::String& name) override
    {
        allWritten = writePicture (component, folder.getChildFile (name + ".png")) && allWritten;
    }

    bool wroteAll() const noexcept { return allWritten; }

private:
    const juce::File folder;
    kv5::EventBus bus;
    kv5::ServiceRegistry registry;
    std::unique_ptr<kv5::RootComponent> root;
    bool allWritten = true;
};
} // namespace

int main (int numArguments, char** arguments)
{
    if (numArguments < 2)
    {
        std::cerr << "Usage: korvane_look FOLDER [NAME...]\nDraws the scenes, all or those whose names begin so, into PNG files in that folder.\n";
        return 2;
    }

    const auto folder = juce::File::getCurrentWorkingDirectory().getChildFile (juce::CharPointer_UTF8 (arguments[1]));

    if (! folder.createDirectory())
    {
        std::cerr << "Could not create " << folder.getFullPathName() << "\n";
        return 1;
    }

    static const kv5::TemporaryHome home;
    const juce::ScopedJuceInitialiser_GUI framework;
    const juce::StringArray wanted (arguments + 2, numArguments - 2);
    auto allWritten = true;

    for (const auto* scene : Scene::getAll())
    {
        if (wanted.isEmpty() || std::any_of (wanted.begin(), wanted.end(), [scene] (auto& start) { return scene->name.startsWith (start); }))
        {
            WindowlessStage stage (folder);
            scene->play (stage);
            allWritten = stage.wroteAll() && allWritten;
        }
    }

    return allWritten ? 0 : 1;
}

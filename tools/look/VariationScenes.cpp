#include "Scene.h"
#include "core/AppAccess.h"
#include "audio/AudioFileIO.h"
#include "pages/browser/variations/VariationOptionsDialog.h"
#include "support/TemporaryFolder.h"
#include "support/VariationFigures.h"
#include "support/VariationServices.h"

namespace
{
using namespace kv5;

juce::File writeHit (const juce::File& file, const variations::Hit& hit)
{
    const auto audio = hit.render (0.4, 44100.0, 2);
    writeWav (file, audio, 0, audio.getNumSamples(), 44100.0, 16, 2);
    return file;
}

void shootBrowser (Stage& stage)
{
    const VariationServices services (*AppAccess::bus());
    const TemporaryFolder folder;

    for (int i = 0; i < 20; ++i)
        writeHit (folder.getChildFile ("hit_" + juce::String (i) + ".wav"), i % 2 == 0 ? variations::kick : variations::snare);

    auto& root = stage.getRoot();
    root.switchTo (RootComponent::browserPage);

    auto& browser = *findWidgets<SampleBrowserPage> (root).front();
    browser.loadFolder (folder.get(), true);
    pumpMessagesUntil ([&browser] { return browser.findTileForIndex (19) != nullptr; });

    browser.expandAndGenerateFor (browser.indexOfFile (browser.getVisibleSampleFiles()[1]));
    stage.shoot (root, "variations-browser-loading");
    waitForVariationTiles (browser);
    stage.shoot (root, "variations-browser");
}

void shootOptions (Stage& stage)
{
    VariationOptionsDialog dialog;
    stage.shoot (dialog, "variations-options");
}

void shootLab (Stage& stage)
{
    const VariationServices services (*AppAccess::bus());
    const TemporaryFolder folder;
    auto& root = stage.getRoot();
    root.switchTo (RootComponent::engineLabPage);

    auto& lab = *findWidgets<EngineLabPage> (root).front();
    lab.setCurrentFile (writeHit (folder.getChildFile ("snare.wav"), variations::snare));

    for (const auto& engine : EngineColorManager::getKeysForMenus())
    {
        findWidgets<juce::ComboBox> (lab).front()->setText (engine, juce::sendNotificationSync);
        findButton (lab, "Generate").onClick();
        waitForVariationTiles (lab);
        stage.shoot (root, "variations-lab-" + engine);
    }
}

const Scene browserScene ("variations-browser", shootBrowser);
const Scene optionsScene ("variations-options", shootOptions);
const Scene labScene ("variations-lab", shootLab);
} // namespace

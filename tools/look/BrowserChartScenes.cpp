#include "Scene.h"
#include "audio/AudioFileIO.h"
#include "pages/browser/markings/EqDividerComponent.h"
#include "pages/browser/SampleBrowserPage.h"
#include "support/MessageLoop.h"
#include "support/Signals.h"
#include "support/TemporaryFolder.h"
#include "support/Widgets.h"

namespace
{
using kv5::DrumCategory;

/** Kicks and hats played at ever higher rates, so that their lines spread over the chart. */
void writeTunedDrums (const juce::File& folder)
{
    const juce::AudioBuffer<float> sounds[] = { signals::kick(), signals::hat() };

    for (int i = 0; i < 60; ++i)
    {
        const auto& sound = sounds[i % 2];
        const auto rate = std::round (12000.0 * std::pow (1.045, i));
        kv5::writeWav (folder.getChildFile ((i % 7 == 6 ? "LOOP_" : "drum_") + juce::String (i) + ".wav"), sound, 0, sound.getNumSamples(), rate, 16, 1);
    }
}

void shootChart (Stage& stage)
{
    const TemporaryFolder folder;
    writeTunedDrums (folder.get());

    auto& root = stage.getRoot();
    root.switchTo (kv5::RootComponent::browserPage);

    auto& browser = *findWidgets<kv5::SampleBrowserPage> (root).front();
    auto& chart = *findWidgets<kv5::EqDividerComponent> (browser).front();
    browser.loadFolder (folder.get(), true);
    pumpMessagesUntil ([&chart] { return chart.getNumChildComponents() > 0; });

    for (int index = 0; index < 18; ++index)
        browser.applyClassificationOverride (index, (DrumCategory) (index % 6), false);

    stage.shoot (root, "browser-chart");

    findButton (chart, "S").onClick();
    chart.selectRange ({ 80.0f, 6500.0f });
    stage.shoot (chart, "browser-chart-filtered");

    kv5::SampleBrowserPage::forgetManualClassifications();
    browser.saveClassifications();
    chart.addSampleFrequency (0, 440.0f, {}, {}, kv5::DrumAnalyzer::DrumSubType::Unknown);
    stage.shoot (chart, "browser-chart-analysing");
}

const Scene browserChart ("browser-chart", shootChart);
} // namespace

#include "pages/browser/markings/EqDividerComponent.h"
#include "support/BrowserFixture.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int numSamples = 10000;

/** Links to one sample of half a second, with long names, and with colours and frequencies as after an analysis. */
void showLargeFolder (kv5::BrowserFixture& browser)
{
    const auto sample = browser.addSample ("source.wav", signals::kick());
    std::vector<juce::File> files;

    for (int i = 0; i < numSamples; ++i)
    {
        files.push_back (browser.folder.getChildFile ("A Song With A Long Title " + juce::String (i / 50) + "_slice_" + juce::String (i) + ".wav"));
        sample.createSymbolicLink (files.back(), true);
        browser.page->markings_.rememberAnalysis (files.back().getFullPathName(), { 20.0f + (float) i, juce::Colour::fromHSV ((float) (i % 24) / 24.0f, 1.0f, 1.0f, 1.0f) });
    }

    browser.show (files);
}

/** To a page whose samples aren't decoded yet. */
void browserPageTurn (benchmark::State& state)
{
    kv5::BrowserFixture browser;
    showLargeFolder (browser);

    for (auto _ : state)
        browser.click (browser.page->nextPageButton_);
}

/** Between two ranges of the chart that pass nine samples in ten, and other ones on the first page. */
void browserFilterMove (benchmark::State& state)
{
    kv5::BrowserFixture browser;
    showLargeFolder (browser);
    const juce::Range<float> rangesHz[] = { { 20.0f, 9020.0f }, { 1020.0f, 20000.0f } };
    browser.page->refillChartFromCache();
    auto move = 0;

    for (auto _ : state)
    {
        browser.page->previewCache_->clearAll();
        browser.page->eqDivider_->selectRange (rangesHz[move++ % 2]);
    }
}

/** One more sample, with all the others classified by hand already. */
void browserClassifyOne (benchmark::State& state)
{
    kv5::BrowserFixture browser;
    showLargeFolder (browser);

    for (const auto& file : browser.page->files_)
        browser.page->markings_.setManualCategory (file.getFullPathName(), kv5::DrumCategory::Kick, kv5::DrumColors::Kick);

    auto index = 0;

    for (auto _ : state)
        browser.page->applyClassificationOverride (index++, kv5::DrumCategory::Snare, false);
}

/** The analysis of a folder that is in the cache; with the argument 1, under a trained model that has seen it before. */
void browserKnownFolderAnalysis (benchmark::State& state)
{
    kv5::BrowserFixture browser;
    showLargeFolder (browser);

    for (const auto& file : browser.page->files_)
        browser.page->markings_.rememberAnalysis (file.getFullPathName(), { 60.0f, kv5::DrumColors::Kick, {}, false, file.getLastModificationTime().toMilliseconds(),
                                                                            file.getSize(), false, kv5::ml::DrumFeatures() });

    for (int i = 0; i < 50 * state.range (0); ++i)
        kv5::ml::DrumMLClassifier::getInstance().recordCorrection (kv5::ml::DrumFeatures { 40.0f * (float) i }, (kv5::DrumCategory) (i % 6), {});

    for (auto _ : state)
    {
        browser.page->startProgressiveEqDividerLoading();
        pumpMessagesUntil ([&browser] { return ! browser.page->analyser_.isAnalysisRunning(); });
    }
}

void browserSongFilter (benchmark::State& state)
{
    kv5::BrowserFixture browser;
    showLargeFolder (browser);
    auto song = 0;

    for (auto _ : state)
        browser.page->filterBySongName ("A Song With A Long Title " + juce::String (song++));
}
} // namespace

BENCHMARK (browserPageTurn)->Iterations (100)->Unit (benchmark::kMillisecond);
BENCHMARK (browserFilterMove)->Iterations (100)->Unit (benchmark::kMillisecond);
BENCHMARK (browserClassifyOne)->Iterations (10)->Unit (benchmark::kMillisecond);
BENCHMARK (browserKnownFolderAnalysis)->Arg (0)->Arg (1)->Iterations (5)->Unit (benchmark::kMillisecond);
BENCHMARK (browserSongFilter)->Iterations (100)->Unit (benchmark::kMillisecond);

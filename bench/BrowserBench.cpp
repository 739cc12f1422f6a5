#include "support/BrowserFixture.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int numSamples = 10000;

/** Links to one sample of half a second, with long names and colours as after an analysis. */
void showLargeFolder (kv5::BrowserFixture& browser)
{
    const auto sample = browser.addSample ("source.wav", signals::kick());
    std::vector<juce::File> files;

    for (int i = 0; i < numSamples; ++i)
    {
        files.push_back (browser.folder.getChildFile ("A Song With A Long Title " + juce::String (i / 50) + "_slice_" + juce::String (i) + ".wav"));
        sample.createSymbolicLink (files.back(), true);
        browser.page->eqWaveColorsByPath_[files.back().getFullPathName()] = juce::Colour::fromHSV ((float) (i % 24) / 24.0f, 1.0f, 1.0f, 1.0f);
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

/** Between two filters that pass nine samples in ten, and other ones on the first page. */
void browserFilterMove (benchmark::State& state)
{
    kv5::BrowserFixture browser;
    showLargeFolder (browser);
    std::set<int> passing[2];

    for (int i = 0; i < numSamples * 9 / 10; ++i)
    {
        passing[0].insert (i);
        passing[1].insert (numSamples - 1 - i);
    }

    auto move = 0;

    for (auto _ : state)
    {
        browser.page->previewCache_->clearAll();
        browser.page->hasFrequencyFilter_ = true;
        browser.page->frequencyFilterIndices_ = passing[move++ % 2];
        browser.page->refreshGrid();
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
BENCHMARK (browserSongFilter)->Iterations (100)->Unit (benchmark::kMillisecond);

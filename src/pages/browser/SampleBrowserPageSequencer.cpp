#include "pages/browser/SampleBrowserPage.h"

namespace kv5
{

void SampleBrowserPage::setSequencerHeight (int height)
{
    sequencerHeight_ = juce::jlimit (80, 500, height);
    resized();
}

void SampleBrowserPage::setSequencerMaximised (bool maximised)
{
    sequencerMaximised_ = maximised;

    if (maximised)
        closeVariationExpansion();

    resized();
}

void SampleBrowserPage::learnPatternFromAudio (const juce::File&) {}
void SampleBrowserPage::learnAndApplyToSequencer (const juce::File&) {}

} // namespace kv5

#include "pages/browser/SampleBrowserPage.h"
#include "audio/SequencerAudioSource.h"

namespace kv5
{

void SampleBrowserPage::buildAudioChain()
{
    sequencerEngine_ = std::make_unique<SequencerAudioSource>();
    juce::Logger::writeToLog ("[SampleBrowserPage] Created SequencerAudioSource");

    masterMixer_.addInputSource (&resampler_, false);
    masterMixer_.addInputSource (sequencerEngine_.get(), false);
    ensureAudioReady();
    juce::Logger::writeToLog ("[SampleBrowserPage] Audio chain: previewMixer_->resampler_ + sequencerEngine_ -> masterMixer_");
    startTimerHz (30);
}

void SampleBrowserPage::stopBackgroundWork()
{
    stopAnalysis();
}

bool SampleBrowserPage::ensureAudioReady() { return false; }
void SampleBrowserPage::playFileFromCache (const juce::File&) {}
void SampleBrowserPage::stopPreview() {}
void SampleBrowserPage::stopAndReleaseAudioSafely() {}
void SampleBrowserPage::hideMidiLearnOverlay() {}
void SampleBrowserPage::timerCallback() {}
void SampleBrowserPage::sampleLoaded (const juce::File&) {}
bool SampleBrowserPage::playKey (const juce::KeyPress&) { return false; }
bool SampleBrowserPage::keyStateChanged (bool) { return false; }
void SampleBrowserPage::focusLost (FocusChangeType) {}
void SampleBrowserPage::releaseHeldKeys() {}
void SampleBrowserPage::togglePolyphony() {}
void SampleBrowserPage::toggleSampleTrigger() {}
void SampleBrowserPage::toggleLoopTrigger() {}
void SampleBrowserPage::previewLoopChanged() {}
void SampleBrowserPage::dawSyncChanged() {}
void SampleBrowserPage::handlePadTriggered (const juce::var&) {}
void SampleBrowserPage::handlePadStopped (const juce::var&) {}

} // namespace kv5

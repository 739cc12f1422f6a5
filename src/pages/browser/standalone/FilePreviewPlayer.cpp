#include "pages/browser/standalone/FilePreviewPlayer.h"
#include "core/AppAccess.h"
#include "audio/AudioDeviceService.h"

namespace kv5
{

static AudioDeviceService* findOutput()
{
    return AppAccess::service<AudioDeviceService> ("audio");
}

FilePreviewPlayer::~FilePreviewPlayer()
{
    onChange = nullptr;
    stop();
    readingThread.stopThread (-1); // with a time limit the framework would kill it
}

juce::Result FilePreviewPlayer::play (const juce::File& fileToPlay)
{
    stop();
    auto* output = findOutput();

    if (! fileToPlay.existsAsFile())
        return juce::Result::fail ("File does not exist: " + fileToPlay.getFullPathName());

    if (output == nullptr)
        return juce::Result::fail ("Could not get AudioDeviceService");

    file = fileToPlay;
    readingThread.startThread();
    voice = std::make_unique<OneShot> (std::make_unique<SampleStream> (file, readingThread));
    player.setSource (voice.get());
    output->addAudioCallback (&player);
    startTimerHz (10);
    juce::NullCheckedInvocation::invoke (onChange);
    return juce::Result::ok();
}

void FilePreviewPlayer::stop()
{
    if (voice == nullptr)
        return;

    if (auto* output = findOutput())
        output->removeAudioCallback (&player);

    stopTimer();
    player.setSource (nullptr);
    voice.reset();
    file = juce::File();
    juce::NullCheckedInvocation::invoke (onChange);
}

void FilePreviewPlayer::timerCallback()
{
    if (! isPlaying())
        stop();
}

} // namespace kv5

#include "ui/ProgressWindow.h"
#include "ui/DialogWindows.h"

namespace kv5
{

static constexpr int refreshIntervalMs = 50;

void JobProgress::report (double fractionDone, const juce::String& newStatus)
{
    const std::lock_guard lock (mutex);
    fraction = fractionDone;
    status = newStatus;
}

juce::String JobProgress::getStatus() const
{
    const std::lock_guard lock (mutex);
    return status;
}

//==============================================================================
ProgressWindow::ProgressWindow (const juce::String& title, std::shared_ptr<JobProgress> progressOfJob, juce::Component* centredOn)
    : AlertWindow (title, {}, juce::MessageBoxIconType::NoIcon, centredOn), progress (std::move (progressOfJob))
{
    addProgressBarComponent (shownFraction);
    addButton ("Cancel", 0, juce::KeyPress (juce::KeyPress::escapeKey));
    putOnDesktop (*this);
    enterModalState (true, juce::ModalCallbackFunction::create ([window = SafePointer<ProgressWindow> (this)] (int)
                                                                {
                                                                    if (window != nullptr)
                                                                        window->cancel();
                                                                }));
    startTimer (refreshIntervalMs);
}

void ProgressWindow::timerCallback()
{
    shownFraction = progress->fraction;
    setMessage (progress->getStatus());
}

void ProgressWindow::cancel()
{
    progress->cancelled = true;
    stopTimer();
    setVisible (false);
}

} // namespace kv5

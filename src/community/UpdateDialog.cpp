#include "community/UpdateDialog.h"
#include "core/TaggedLog.h"
#include "core/Text.h"

namespace kv5
{

static constexpr TaggedLog logLine { "[UpdateDialog] " };

static void setColours (juce::TextButton& button, juce::Colour background, juce::Colour text)
{
    button.setColour (juce::TextButton::buttonColourId, background);
    button.setColour (juce::TextButton::textColourOffId, text);
    button.setColour (juce::TextButton::textColourOnId, text);
}

/** The callback may delete the dialog, and with it the original. */
static void callCopyOf (std::function<void()> callback)
{
    juce::NullCheckedInvocation::invoke (callback);
}

UpdateDialog::UpdateDialog (const UpdateCheckService::UpdateInfo& newInfo) : info (newInfo)
{
    logLine ("=== Constructor START ===");

    setColours (updateNowButton, juce::Colour (0xff00cf8a), juce::Colours::white);
    updateNowButton.onClick = [this]
    {
        logLine ("  'Update Now' clicked");
        callCopyOf (onUpdateNow);
    };
    addAndMakeVisible (updateNowButton);

    setColours (laterButton, juce::Colour (0xff333333), juce::Colour (0xffaaaaaa));
    laterButton.onClick = [this]
    {
        logLine ("  'Later' clicked");
        callCopyOf (onLater);
    };
    addAndMakeVisible (laterButton);

    logLine (juce::String ("  updateAvailable: ") + (info.updateAvailable ? "true" : "false"));
    logLine ("  latestVersion: " + juce::String (info.latestVersion));
    setSize (380, 320);
    logLine ("=== Constructor END ===");
}

void UpdateDialog::paint (juce::Graphics& g)
{
    const auto bounds = getLocalBounds();

    g.setColour (juce::Colour (0xff1a1a2e));
    g.fillRoundedRectangle (bounds.toFloat(), 12.0f);
    g.setColour (juce::Colour (0xff333355));
    g.drawRoundedRectangle (bounds.toFloat().reduced (0.5f), 12.0f, 1.0f);

    if (! info.updateAvailable)
        return;

    const auto content = bounds.reduced (24);
    g.setColour (juce::Colours::white);
    g.setFont (juce::Font (18.0f, juce::Font::bold));
    g.drawText ("What's New in v" + juce::String (info.latestVersion), content.withHeight (28), juce::Justification::centredLeft, true);

    auto line = content.withTrimmedLeft (8).withY (bounds.getY() + 60).withHeight (22);
    g.setColour (juce::Colour (0xffcccccc));
    g.setFont (juce::Font (13.0f));

    for (const auto& change : info.changes)
    {
        g.drawText (utf8 ("• ") + utf8 (change.c_str()), line, juce::Justification::centredLeft, true);
        line.translate (0, line.getHeight());
    }
}

void UpdateDialog::resized()
{
    auto row = getLocalBounds().reduced (24).removeFromBottom (30);
    laterButton.setBounds (row.removeFromRight (100));
    row.removeFromRight (10);
    updateNowButton.setBounds (row.removeFromRight (120));
}

} // namespace kv5

#pragma once

#include "core/Juce.h"

namespace kv5
{

/** Configures the learning model, the audio device and MIDI. */
class SettingsDialog : public juce::TabbedComponent
{
public:
    SettingsDialog();

    /** Opens a new dialog over the given component and returns at once. */
    static void showDialog (juce::Component* parent);
};

} // namespace kv5

#include "app/App.h"

START_JUCE_APPLICATION (kv5::App)

#pragma once

#include "core/Juce.h"

/** A file of tests/data, such as the small stand-in models "models/htdemucs.onnx" and "models/beat_this.onnx". */
juce::File testData (const juce::String& relativePath);

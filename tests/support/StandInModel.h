#pragma once

#include "core/DataPaths.h"
#include "support/TestData.h"

/** Puts the small stand-in for the separation model where the program looks for it.
    It answers with the song itself, at 0.5 for Drums, 0.25 for Bass, 0.125 for Other and 0.0625 for Vocals.
*/
inline void installStandInModel()
{
    const auto folder = kv5::DataPaths::getUserDataDirectory().getChildFile ("models");
    folder.createDirectory();
    testData ("models/htdemucs.onnx").copyFileTo (folder.getChildFile ("htdemucs.onnx"));
}

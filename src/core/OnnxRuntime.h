#pragma once

// The one way to include ONNX Runtime's C++ interface.
#include <onnxruntime_cxx_api.h>

namespace kv5
{

/** The one way to start the runtime: it then reports nothing to anybody and leaves no files. */
Ort::Env createOnnxEnvironment (const char* logName);

/** For models that run beside everything else: they take less memory, and leave the cores to others while they wait. */
Ort::SessionOptions createModelOptions();

/** Makes this thread, and those that a session made on it starts, give way to others: else what is played stutters. */
void giveWayToOthers();

} // namespace kv5

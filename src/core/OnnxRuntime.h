#pragma once

// The one way to include ONNX Runtime's C++ interface.
#include <onnxruntime_cxx_api.h>

namespace kv5
{

/** The one way to start the runtime: it then reports nothing to anybody and leaves no files. */
Ort::Env createOnnxEnvironment (const char* logName);

} // namespace kv5

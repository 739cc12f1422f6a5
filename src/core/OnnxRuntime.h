#pragma once

// The one way to include ONNX Runtime's C++ interface.
#include <onnxruntime_cxx_api.h>

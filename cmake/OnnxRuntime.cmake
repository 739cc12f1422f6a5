# An ONNX Runtime installed on the machine comes first; scripts/setup puts one into the cache folder where there is none.
set(KORVANE_ONNXRUNTIME_DIR "$ENV{KORVANE_ONNXRUNTIME_DIR}" CACHE PATH "Folder with include/ and lib/ of ONNX Runtime")

# Asked anew whenever CMake runs: the folder may be another one than in the last build.
unset(onnxruntime_include_dir CACHE)
unset(onnxruntime_library CACHE)
find_path(onnxruntime_include_dir onnxruntime_cxx_api.h
    PATH_SUFFIXES onnxruntime onnxruntime/core/session
    HINTS "${KORVANE_ONNXRUNTIME_DIR}/include")
find_library(onnxruntime_library onnxruntime
    HINTS "${KORVANE_ONNXRUNTIME_DIR}/lib")

if(NOT onnxruntime_include_dir OR NOT onnxruntime_library)
    message(FATAL_ERROR "ONNX Runtime is missing: install it, or name its folder in KORVANE_ONNXRUNTIME_DIR.")
endif()

add_library(korvane_onnxruntime INTERFACE)
target_include_directories(korvane_onnxruntime SYSTEM INTERFACE "${onnxruntime_include_dir}")
target_link_libraries(korvane_onnxruntime INTERFACE "${onnxruntime_library}")

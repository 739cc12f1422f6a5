add_library(korvane_warnings INTERFACE)
target_compile_options(korvane_warnings INTERFACE
    -Wall -Wextra -Wpedantic -Wunreachable-code -Wnon-virtual-dtor -Woverloaded-virtual -Wno-missing-field-initializers
    $<$<BOOL:${KORVANE_WARNINGS_AS_ERRORS}>:-Werror>)

# GCC takes the sanitizers' own code for reads of uninitialised variables.
if(KORVANE_SANITIZE AND CMAKE_CXX_COMPILER_ID STREQUAL "GNU")
    target_compile_options(korvane_warnings INTERFACE -Wno-maybe-uninitialized)
endif()

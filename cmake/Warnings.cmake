add_library(korvane_warnings INTERFACE)
target_compile_options(korvane_warnings INTERFACE
    -Wall -Wextra -Wpedantic -Wunreachable-code -Wnon-virtual-dtor -Woverloaded-virtual -Wno-missing-field-initializers
    $<$<BOOL:${KORVANE_WARNINGS_AS_ERRORS}>:-Werror>)

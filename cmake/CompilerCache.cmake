# With ccache every further work tree builds in seconds. The base folder is the parent that the trees share.
find_program(ccache_program ccache)

if(ccache_program)
    get_filename_component(trees_parent "${CMAKE_CURRENT_LIST_DIR}/../.." ABSOLUTE)
    set(ccache_launcher
        "${CMAKE_COMMAND}" -E env
        "CCACHE_BASEDIR=${trees_parent}"
        CCACHE_DEPEND=1
        CCACHE_NOHASHDIR=1
        CCACHE_MAXSIZE=20G
        CCACHE_PCH_EXTSUM=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        "${ccache_program}")

    foreach(language C CXX OBJCXX)
        set(CMAKE_${language}_COMPILER_LAUNCHER ${ccache_launcher})
    endforeach()

    # Lets the cache see through precompiled headers.
    add_compile_options($<$<CXX_COMPILER_ID:GNU>:-fpch-preprocess> "$<$<CXX_COMPILER_ID:Clang,AppleClang>:SHELL:-Xclang -fno-pch-timestamp>")
endif()

# Precompiles the header for a target. No two runs of the compiler write the same precompiled file, so the cache is
# given the sum of what went into it instead; otherwise it would neither know it again in another tree nor be quick.
function(precompile_header target header)
    # What the header includes, not the header, whose path differs from tree to tree.
    file(STRINGS "${header}" includes REGEX "^#include <")
    list(TRANSFORM includes REPLACE "^#include " "")
    target_precompile_headers(${target} PRIVATE ${includes})
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS "${header}")

    set(precompiled "${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx")
    foreach(extension gch pch)
        file(WRITE "${precompiled}.${extension}.sum" "${includes} ${CMAKE_CXX_COMPILER_VERSION} ${JUCE_VERSION}")
    endforeach()

    if(CMAKE_CXX_COMPILER_ID MATCHES Clang)
        # CMake would name the header beside the precompiled file too, by a path that the cache takes literally.
        set(CMAKE_CXX_COMPILE_OPTIONS_USE_PCH -Xclang -include-pch -Xclang <PCH_FILE> PARENT_SCOPE)

        # Clang's precompiled file names the tree it was made in, so the cache must not hand it to another.
        string(MD5 tree "${CMAKE_BINARY_DIR}")
        set_source_files_properties("${precompiled}.cxx" PROPERTIES COMPILE_DEFINITIONS KORVANE_TREE_${tree})
    endif()
endfunction()

# With ccache every further work tree builds in seconds. The base folder is the parent that the trees share.
find_program(ccache_program ccache)

if(ccache_program)
    get_filename_component(trees_parent "${CMAKE_CURRENT_LIST_DIR}/../.." ABSOLUTE)
    set(ccache_launcher
        "${CMAKE_COMMAND}" -E env
        "CCACHE_BASEDIR=${trees_parent}"
        CCACHE_NOHASHDIR=1
        CCACHE_MAXSIZE=20G
        CCACHE_PCH_EXTSUM=1
        CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
        "${ccache_program}")

    foreach(language C CXX OBJCXX)
        set(CMAKE_${language}_COMPILER_LAUNCHER ${ccache_launcher})
    endforeach()

    # Lets the cache see through precompiled headers.
    add_compile_options($<$<CXX_COMPILER_ID:GNU>:-fpch-preprocess>)
endif()

# Precompiles the header for a target. No two runs of the compiler write the same precompiled file, so the cache is
# given the sum of what went into it instead; otherwise it would neither know it again in another tree nor be quick.
function(precompile_header target header)
    target_precompile_headers(${target} PRIVATE "${header}")
    file(SHA256 "${header}" header_sum)
    file(WRITE "${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum"
        "${header_sum} ${CMAKE_CXX_COMPILER_VERSION} ${JUCE_VERSION}")
endfunction()

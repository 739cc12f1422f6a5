# Asked anew whenever CMake runs: on Debian 13 it would make other flags from what it keeps, and all would be built again.
unset(__pkg_config_checked_JUCE_BROWSER_LINUX_DEPS CACHE)
unset(__pkg_config_checked_linux_libraries CACHE)

# The framework's modules, compiled once into a library that hands on its include folders and definitions.
find_package(JUCE CONFIG REQUIRED HINTS "$ENV{HOME}/.cache/korvane") # where scripts/setup puts it on a Mac

# Not asked of find_package: the framework's package answers only to its exact version.
if(NOT JUCE_VERSION_MAJOR MATCHES "^[789]$")
    set(found "JUCE ${JUCE_VERSION} in ${JUCE_DIR}")
    unset(JUCE_DIR CACHE)
    message(FATAL_ERROR "JUCE 7, 8 or 9 is needed, not ${found}. Name the folder of its JUCEConfig.cmake in JUCE_DIR.")
endif()

set(framework_modules
    juce::juce_audio_basics
    juce::juce_audio_devices
    juce::juce_audio_formats
    juce::juce_audio_utils
    juce::juce_core
    juce::juce_cryptography
    juce::juce_data_structures
    juce::juce_dsp
    juce::juce_events
    juce::juce_graphics
    juce::juce_gui_basics
    juce::juce_gui_extra)

add_library(korvane_framework STATIC)
target_link_libraries(korvane_framework PRIVATE ${framework_modules} juce::juce_recommended_config_flags)
target_compile_definitions(korvane_framework
    PUBLIC
        JUCE_MODAL_LOOPS_PERMITTED=1
        JUCE_USE_MP3AUDIOFORMAT=1
        JUCE_WEB_BROWSER=1
        JUCE_USE_CURL=1
        JUCE_STANDALONE_APPLICATION=1
        JUCE_REPORT_APP_USAGE=0
        JUCE_STRICT_REFCOUNTEDPOINTER=1
        JUCE_DONT_DECLARE_PROJECTINFO=1
        $<$<EQUAL:${JUCE_VERSION_MAJOR},9>:JUCE_USE_XINPUT=0> # src/app/NativeDrag.cpp needs the plain events of the mouse
    INTERFACE
        $<TARGET_PROPERTY:korvane_framework,COMPILE_DEFINITIONS>)
if(JUCE_VERSION_MAJOR EQUAL 7)
    target_compile_definitions(korvane_framework PUBLIC JUCE_DISPLAY_SPLASH_SCREEN=0)
else()
    target_compile_options(korvane_framework INTERFACE -Wno-deprecated-declarations) # JUCE 7 lacks what JUCE 8 has in their place
endif()
if(KORVANE_SANITIZE)
    target_compile_definitions(korvane_framework PUBLIC JUCE_FORCE_DEBUG=1)

    # The GIF reader, which also loads a mouse cursor, looks at two bytes before its buffer and then skips them.
    get_target_property(graphics_sources juce::juce_graphics INTERFACE_SOURCES)
    set_source_files_properties(${graphics_sources} PROPERTIES COMPILE_OPTIONS -fno-sanitize=bounds)
endif()
# As system headers: the project's warnings are for the project's code.
target_include_directories(korvane_framework SYSTEM
    INTERFACE $<TARGET_PROPERTY:korvane_framework,INCLUDE_DIRECTORIES>)

add_library(korvane_dsp_libraries INTERFACE)
find_package(nlohmann_json REQUIRED)
target_link_libraries(korvane_dsp_libraries INTERFACE nlohmann_json::nlohmann_json)

find_package(PkgConfig REQUIRED)
pkg_check_modules(soundtouch REQUIRED IMPORTED_TARGET soundtouch)
target_link_libraries(korvane_dsp_libraries INTERFACE PkgConfig::soundtouch)

# Debian 12 has no package of pocketfft, but gemmi-dev carries its one header.
find_path(pocketfft_header_dir pocketfft_hdronly.h PATH_SUFFIXES gemmi/third_party REQUIRED)
target_include_directories(korvane_dsp_libraries SYSTEM INTERFACE "${pocketfft_header_dir}")
target_compile_definitions(korvane_dsp_libraries INTERFACE POCKETFFT_CACHE_SIZE=16) # newer copies keep no plans by themselves
if(KORVANE_SANITIZE)
    # Its aligned allocation asks for sizes that the sanitizers refuse; this makes it use plain memory.
    target_compile_definitions(korvane_dsp_libraries INTERFACE _LIBCPP_HAS_NO_ALIGNED_ALLOCATION)
endif()

# macOS decodes MP3 itself.
add_library(korvane_mp3 INTERFACE)
if(NOT APPLE)
    find_library(mpg123_library mpg123 REQUIRED)
    target_link_libraries(korvane_mp3 INTERFACE "${mpg123_library}")
endif()

if(CMAKE_SYSTEM_NAME STREQUAL "Linux")
    # Distributions build the framework without its own copies of these.
    pkg_check_modules(linux_libraries REQUIRED IMPORTED_TARGET
        flac vorbisfile vorbisenc vorbis ogg libpng libjpeg freetype2 alsa libcurl gdk-pixbuf-2.0 xkbcommon)
    find_package(Threads REQUIRED)
    target_link_libraries(korvane_framework PUBLIC PkgConfig::linux_libraries juce::pkgconfig_JUCE_BROWSER_LINUX_DEPS Threads::Threads ${CMAKE_DL_LIBS})
endif()

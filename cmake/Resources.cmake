# The files that lie directly in resources/, compiled into a library. core/EmbeddedResources.h finds them by name.
file(GLOB resource_files LIST_DIRECTORIES false CONFIGURE_DEPENDS "${PROJECT_SOURCE_DIR}/resources/[A-Za-z]*")

# Reads resources/mentor/<name>.json. In there, an array element "@other" stands for what other.json holds: its
# object, or the elements of its array.
function(read_lessons name result)
    set(path "${PROJECT_SOURCE_DIR}/resources/mentor/${name}.json")
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS "${path}")
    file(READ "${path}" text)
    string(JSON type ERROR_VARIABLE error TYPE "${text}")

    if(error)
        message(FATAL_ERROR "${path}: ${error}")
    elseif(type STREQUAL "ARRAY")
        string(REGEX REPLACE "^[ \r\n]*\\[(.*)\\][ \r\n]*$" "\\1" text "${text}")
    endif()

    while(text MATCHES "\"@([a-z_/]+)\"")
        set(other "${CMAKE_MATCH_1}")
        read_lessons("${other}" part)
        string(REPLACE "\"@${other}\"" "${part}" text "${text}")
    endwhile()

    set(${result} "${text}" PARENT_SCOPE)
endfunction()

read_lessons(catalogue lessons)
file(WRITE "${PROJECT_BINARY_DIR}/mentor_lessons.json" "${lessons}")

# The framework encodes the files anew after each configuration, but doesn't notice by itself that one has changed.
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${resource_files})
juce_add_binary_data(korvane_resources SOURCES ${resource_files} "${PROJECT_BINARY_DIR}/mentor_lessons.json")

# Puts the files of data/ where the program looks for them: into the bundle's resources, or beside the executable.
function(ship_data_with target)
    file(GLOB data_files CONFIGURE_DEPENDS "${PROJECT_SOURCE_DIR}/data/*.json")

    if(APPLE)
        target_sources(${target} PRIVATE ${data_files})
        set_source_files_properties(${data_files} PROPERTIES MACOSX_PACKAGE_LOCATION Resources/data)
    else()
        add_custom_command(TARGET ${target} POST_BUILD
            COMMAND "${CMAKE_COMMAND}" -E make_directory "$<TARGET_FILE_DIR:${target}>/data"
            COMMAND "${CMAKE_COMMAND}" -E copy_if_different ${data_files} "$<TARGET_FILE_DIR:${target}>/data"
            VERBATIM)
        set_property(TARGET ${target} APPEND PROPERTY LINK_DEPENDS ${data_files}) # so that a changed file is copied
    endif()
endfunction()

# The files that lie directly in resources/, compiled into a library. core/EmbeddedResources.h finds them by name.
file(GLOB resource_files LIST_DIRECTORIES false CONFIGURE_DEPENDS "${PROJECT_SOURCE_DIR}/resources/[A-Za-z]*")
juce_add_binary_data(korvane_resources SOURCES ${resource_files})

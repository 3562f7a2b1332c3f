# Each program has a Debian package of its own, which holds what is installed as the component of its name.

set(PACKAGE_MAINTAINER "Torvale <packages@torvale.invalid>" CACHE STRING "Named in the Debian packages")
add_custom_target(debs_all)

# add_package(<program> NAME <Debian's name> VERSION <version> SECTION <section> SUMMARY <line> DESCRIPTION <text>
#             [DEPENDS <package>...] [SCRIPTS <file>...])
#
# The target deb_<program> makes debs/<program>_linux_v<version>.deb. DEPENDS names what is loaded or started at
# run time; linked libraries are found by themselves. SCRIPTS are dpkg's control files, in the current build folder.
function(add_package name)
    cmake_parse_arguments(PARSE_ARGV 1 package "" "NAME;VERSION;SECTION;SUMMARY;DESCRIPTION" "DEPENDS;SCRIPTS")
    list(JOIN package_DEPENDS ", " package_DEPENDS)
    list(TRANSFORM package_SCRIPTS PREPEND ${CMAKE_CURRENT_BINARY_DIR}/)
    configure_file(${CMAKE_CURRENT_FUNCTION_LIST_DIR}/CPack.cmake.in CPack.cmake @ONLY)
    add_custom_target(deb_${name} COMMAND ${CMAKE_CPACK_COMMAND} --config CPack.cmake DEPENDS ${name})
    add_dependencies(debs_all deb_${name})
endfunction()

# The key that updates are checked with becomes <folder>/publisher.pem, if `make debs` was given one.
function(install_publisher_key component folder)
    configure_file(${CMAKE_CURRENT_FUNCTION_LIST_DIR}/PublisherKey.cmake.in PublisherKey.cmake @ONLY)
    install(SCRIPT ${CMAKE_CURRENT_BINARY_DIR}/PublisherKey.cmake COMPONENT ${component} EXCLUDE_FROM_ALL)
endfunction()

# What Qt loads when a program opens a window and draws our pictures.
set(WINDOW_PACKAGES qt6-qpa-plugins libqt6svg6 fonts-dejavu-core)

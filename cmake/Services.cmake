# A service of the back office is a program, a systemd unit and a Debian package, all made from one description.

# add_service(<name> VERSION <21.009.01> REVISION <number> DESCRIPTION <text before the version>
#             [REMARK <text after the revision>] [AT_BOOT] [DEPENDS <package>...])
#
# Builds bin/<name> from main.cpp and the current room; main.cpp gets PROGRAM_VERSION, _REVISION and _DESCRIPTION.
# AT_BOOT is for the watchdog, which starts all others. For the package and DEPENDS see add_package.
function(add_service name)
    cmake_parse_arguments(PARSE_ARGV 1 service "AT_BOOT" "VERSION;REVISION;DESCRIPTION;REMARK" "DEPENDS")
    set(description "${service_DESCRIPTION}${service_VERSION} - revisão:${service_REVISION}${service_REMARK}")
    folder_target_name(room)

    add_executable(${name} main.cpp)
    target_link_libraries(${name} PRIVATE ${room})
    target_compile_definitions(${name} PRIVATE PROGRAM_VERSION="${service_VERSION}" PROGRAM_REVISION="${service_REVISION}"
                                               PROGRAM_DESCRIPTION="${description}")
    # In one folder, so that they can start each other as plain processes.
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
    add_dependencies(programs_all ${name})
    set_property(GLOBAL APPEND PROPERTY SERVICES ${name})

    set(unit torvale${name}.service)
    set(at_boot_lines "")
    if(service_AT_BOOT)
        set(at_boot_lines "Restart=on-failure\nRestartSec=10\n\n[Install]\nWantedBy=multi-user.target")
    endif()
    set(templates ${PROJECT_SOURCE_DIR}/erp/foundation/frame/package)
    configure_file(${templates}/unit.in ${unit} @ONLY)
    foreach(file postinst prerm postrm)
        configure_file(${templates}/${file}.in ${file} @ONLY)
    endforeach()

    install(TARGETS ${name} DESTINATION usr/lib/torvale COMPONENT ${name} EXCLUDE_FROM_ALL)
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/${unit} DESTINATION lib/systemd/system COMPONENT ${name} EXCLUDE_FROM_ALL)
    add_package(${name} NAME torvale-${name} VERSION ${service_VERSION} SECTION admin
                SUMMARY "${name}, a service of the Torvale back office" DESCRIPTION "${description}"
                DEPENDS adduser libqt6sql6-sqlite ${service_DEPENDS} SCRIPTS postinst prerm postrm)
endfunction()

# A program of the back office and its Debian package are made from one description. A service's package has a
# systemd unit, a tool's a starter and a desktop entry.

# Whichever package is installed first creates the account and the home folder.
set(create_home_script ${PROJECT_SOURCE_DIR}/erp/foundation/frame/package/create-home.sh)
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${create_home_script})
file(READ ${create_home_script} CREATE_HOME)

# What services and tools share. The caller has set program_VERSION, program_REVISION and program_DEPENDS; the
# further arguments are the package's scripts.
function(add_back_office_program name kind description)
    folder_target_name(room)
    add_executable(${name} main.cpp)
    target_link_libraries(${name} PRIVATE ${room})
    target_compile_definitions(${name} PRIVATE PROGRAM_VERSION="${program_VERSION}" PROGRAM_REVISION="${program_REVISION}"
                                               PROGRAM_DESCRIPTION="${description}")
    # In one folder, so that they can start each other as plain processes.
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
    add_dependencies(programs_all ${name})

    install(TARGETS ${name} DESTINATION usr/lib/torvale COMPONENT ${name} EXCLUDE_FROM_ALL)
    add_package(${name} NAME torvale-${name} VERSION ${program_VERSION} SECTION admin
                SUMMARY "${name}, a ${kind} of the Torvale back office" DESCRIPTION "${description}"
                DEPENDS adduser libqt6sql6-sqlite ${program_DEPENDS} SCRIPTS ${ARGN})
endfunction()

# /usr/bin/<name>, which gives a program that a person starts the surroundings that the units give the services.
function(install_starter name)
    configure_file(${PROJECT_SOURCE_DIR}/erp/foundation/frame/package/starter.in starter @ONLY)
    install(PROGRAMS ${CMAKE_CURRENT_BINARY_DIR}/starter DESTINATION usr/bin RENAME ${name}
            COMPONENT ${name} EXCLUDE_FROM_ALL)
endfunction()

# add_service(<name> VERSION <21.009.01> REVISION <number> DESCRIPTION <text before the version>
#             [REMARK <text after the revision>] [AT_BOOT] [DESKTOP] [DEPENDS <package>...])
#
# Builds bin/<name> from main.cpp and the current room; main.cpp gets PROGRAM_VERSION, _REVISION and _DESCRIPTION.
# AT_BOOT is for the watchdog, which starts all others, and DESKTOP for a service that "-D" starts with a window.
# For the package and DEPENDS see add_package.
function(add_service name)
    cmake_parse_arguments(PARSE_ARGV 1 program "AT_BOOT;DESKTOP" "VERSION;REVISION;DESCRIPTION;REMARK" "DEPENDS")
    set(description "${program_DESCRIPTION}${program_VERSION} - revisão:${program_REVISION}${program_REMARK}")
    set_property(GLOBAL APPEND PROPERTY SERVICES ${name})

    set(unit torvale${name}.service)
    set(at_boot_lines "")
    if(program_AT_BOOT)
        set(at_boot_lines "Restart=on-failure\nRestartSec=10\n\n[Install]\nWantedBy=multi-user.target")
    endif()
    set(templates ${PROJECT_SOURCE_DIR}/erp/foundation/frame/package)
    configure_file(${templates}/unit.in ${unit} @ONLY)
    foreach(file postinst prerm postrm)
        configure_file(${templates}/${file}.in ${file} @ONLY)
    endforeach()

    if(program_DESKTOP)
        list(APPEND program_DEPENDS ${WINDOW_PACKAGES})
    endif()
    add_back_office_program(${name} service "${description}" postinst prerm postrm)
    if(program_DESKTOP)
        target_link_libraries(${name} PRIVATE erp_desktop)
        install_starter(${name})
    endif()
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/${unit} DESTINATION usr/lib/systemd/system
            COMPONENT ${name} EXCLUDE_FROM_ALL)
endfunction()

# add_tool(<name> VERSION <21.009.01> REVISION <number> TITLE <in the desktop's menu> DESCRIPTION <one line>
#          ICON <category/size/name in the Breeze theme> [DEPENDS <package>...])
#
# The same for a program with a window.
function(add_tool name)
    cmake_parse_arguments(PARSE_ARGV 1 program "" "VERSION;REVISION;TITLE;DESCRIPTION;ICON" "DEPENDS")
    list(APPEND program_DEPENDS ${WINDOW_PACKAGES})
    foreach(file postinst entry.desktop)
        configure_file(${PROJECT_SOURCE_DIR}/erp/tools/common/package/${file}.in ${file} @ONLY)
    endforeach()

    add_back_office_program(${name} tool "${program_DESCRIPTION}" postinst)
    set(in_package COMPONENT ${name} EXCLUDE_FROM_ALL)
    install_starter(${name})
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/entry.desktop DESTINATION usr/share/applications
            RENAME torvale-${name}.desktop ${in_package})
    file(REAL_PATH ${ICON_THEME}/${program_ICON}.svg icon)
    install(FILES ${icon} DESTINATION usr/share/icons/hicolor/scalable/apps RENAME torvale-${name}.svg ${in_package})
endfunction()

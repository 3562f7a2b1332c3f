# A room is one folder and one static library named after its path: lumbra/sql is lumbra_sql.

# Not every room has tests or benchmarks of its own.
function(add_existing_subdirectories)
    foreach(folder IN LISTS ARGN)
        if(EXISTS ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/CMakeLists.txt)
            add_subdirectory(${folder})
        endif()
    endforeach()
endfunction()

function(folder_target_name result)
    file(RELATIVE_PATH path ${PROJECT_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
    string(REPLACE "/" "_" name ${path})
    set(${result} ${name} PARENT_SCOPE)
endfunction()

# All headers and sources of the current folder and its subfolders. A main.cpp makes a program of
# its own and is never part of a library or of the tests.
function(folder_sources result)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.h *.cpp)
    list(FILTER sources EXCLUDE REGEX "/main\\.cpp$")
    set(${result} ${sources} PARENT_SCOPE)
endfunction()

# add_room(): the library of the current folder. Say what it may use with target_link_libraries.
function(add_room)
    folder_target_name(name)
    folder_sources(sources)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
endfunction()

# add_tests(<library>...): one test program from the current folder, tests/lumbra/sql giving
# tests_lumbra_sql. Name tests_support_main among the libraries, or tests_support_widgets_main.
function(add_tests)
    folder_target_name(name)
    folder_sources(sources)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE ${ARGN})
    set_property(GLOBAL APPEND PROPERTY TEST_PROGRAMS ${name})
    gtest_discover_tests(${name} TEST_PREFIX ${name}. DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 120
                         NO_PRETTY_VALUES PROPERTIES TIMEOUT 600)
endfunction()

# add_benchmarks(<library>...): one benchmark program from the current folder; `make bench` runs it.
function(add_benchmarks)
    folder_target_name(name)
    folder_sources(sources)
    add_executable(${name} ${sources})
    target_link_libraries(${name} PRIVATE ${ARGN} bench_support)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/benchmarks)
    add_dependencies(benchmarks_all ${name})
endfunction()

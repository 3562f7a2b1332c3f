# Fails when a room includes one that stands on it, or when lumbra and the back office meet. The linker
# notices most such includes, but not those of headers that need no library.
#   cmake -D ROOT=<project folder> -D ROOMS=<rooms from the ground up> -P Includes.cmake

set(rooms_below "")
foreach(room IN LISTS ROOMS)
    list(APPEND rooms_below ${room})
    string(REGEX MATCH "^[a-z]+" wing ${room})
    set(allowed ${rooms_below})
    list(FILTER allowed INCLUDE REGEX "^(platform|${wing})/")
    list(JOIN allowed "|" allowed)

    file(GLOB_RECURSE sources RELATIVE ${ROOT} ${ROOT}/${room}/*.h ${ROOT}/${room}/*.cpp)
    foreach(source IN LISTS sources)
        file(STRINGS ${ROOT}/${source} forbidden REGEX "^#include \".*/")
        list(FILTER forbidden EXCLUDE REGEX "\"(${allowed})/")
        if(forbidden)
            message(SEND_ERROR "${source} may not have: ${forbidden}")
        endif()
    endforeach()
endforeach()

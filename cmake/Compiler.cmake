# How every source of the project is compiled and linked.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_AUTOMOC ON)
# Lets all libraries compile side by side instead of waiting for those they use.
set(CMAKE_AUTOGEN_ORIGIN_DEPENDS OFF)
set(CMAKE_OPTIMIZE_DEPENDENCIES ON)

add_compile_options(-Wall -Wextra -Werror -ffile-prefix-map=${PROJECT_SOURCE_DIR}/=)
add_compile_definitions(QT_NO_KEYWORDS)
# Newer releases of Qt warn of functions whose successors 6.4 lacks.
add_compile_definitions(QT_WARN_DEPRECATED_UP_TO=0x060400)
add_link_options(-fuse-ld=mold)

find_program(CCACHE ccache)
if(CCACHE)
    # Relative paths in the cache let every checkout on a machine share it.
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${CCACHE})
endif()

option(SANITIZE "Build with AddressSanitizer and UndefinedBehaviorSanitizer" OFF)
if(SANITIZE)
    # No vptr check: the classes of libraries loaded at run time have other type names than ours.
    set(sanitizers -fsanitize=address,undefined -fno-sanitize=vptr -fno-sanitize-recover=all)
    add_compile_options(${sanitizers} -fno-omit-frame-pointer)
    add_compile_definitions(SANITIZED_BUILD)
    add_link_options(${sanitizers})
endif()

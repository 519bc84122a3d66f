# What holds for every file of the tree: language, warnings, sanitizers, and where the program is laid out.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_C_VISIBILITY_PRESET hidden)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

# Pixels depend on the exact order and rounding of the arithmetic.
add_compile_options(-Wall -Wextra -ffp-contract=off)

set(SANITIZE "" CACHE STRING "Sanitizers to build with, for example address,undefined")
if(SANITIZE)
    add_compile_options(-fsanitize=${SANITIZE} -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${SANITIZE})
endif()

# Clang calls a library for atomics whose alignment it can't be sure of.
if(CMAKE_CXX_COMPILER_ID STREQUAL "Clang")
    link_libraries(atomic)
endif()

# Only looked for once: a compiler launcher that turned up later would compile everything anew.
if(NOT DEFINED CCACHE)
    find_program(CCACHE ccache)
endif()
if(CCACHE)
    set(CMAKE_C_COMPILER_LAUNCHER ${CCACHE})
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

# How the build starts the programs that it has made itself.
set(RUN_BUILT_TOOL ${CMAKE_COMMAND} -E env ASAN_OPTIONS=detect_leaks=0
    TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/cmake/races.txt)

find_package(Threads REQUIRED)

option(BUILD_TESTING "Also build the tests, the benchmarks and the tools of developers" ON)
if(BUILD_TESTING)
    find_package(GTest REQUIRED)
    find_package(benchmark REQUIRED)
    enable_testing()
endif()

# The program runs from this folder, and from wherever it is copied.
set(PROGRAM_FOLDER ${CMAKE_BINARY_DIR}/seamweave)
set(CMAKE_BUILD_WITH_INSTALL_RPATH OFF)
include_directories(${CMAKE_SOURCE_DIR})

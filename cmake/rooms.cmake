# add_room makes the targets of one room from the files that lie in its folder and the folders below it:
#
#   <room>_parts   the compiled sources
#   <room>         the shared library made of them, laid out in the program folder
#   <room>_test    every *_test.cpp, with direct access to the room's insides
#   <room>_bench   every bench/*.cpp, over the exported interface
#   <room>_fuzz_x  every fuzz/x.cpp, only when FUZZ is on
#
#   OUTPUT name      file name of the library: "SeamCore" becomes libSeamCore.so, "Brushwork.dll" stays as it is
#   INTO folder      folder below the program folder, for modules
#   CALLS a b        rooms that it calls
#   USES a b         installed libraries
#   TESTS_CALL a b   what only the tests need
#   TESTS_OVER_LIBRARY   the tests link the shared library instead of its parts
#   SHARDS n         run the tests in n processes side by side
#
# Without BUILD_TESTING there are only the first two.
option(FUZZ "Build the fuzz targets (needs clang)" OFF)

# What tests write for the user stays in the build's own home.
file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/home)

# intercept_tls_get_addr: GCC 12's runtime guesses the bounds of a loaded library's thread-local block, wrongly when the
# block happens to begin 16 bytes into a page, and the leak check then crashes. Leaks are found without the guess too.
set(TEST_ENVIRONMENT
    HOME=${CMAKE_BINARY_DIR}/home
    QT_QPA_PLATFORM=offscreen
    ASAN_OPTIONS=intercept_tls_get_addr=0
    LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/cmake/leaks.txt
    TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/cmake/races.txt
    UBSAN_OPTIONS=halt_on_error=1:print_stacktrace=1)

# The sources and the tests of the current folder and of all below it. Left out are bench/, fuzz/, test_modules/
# and every folder that has a CMakeLists.txt of its own.
function(room_files sources_out tests_out)
    file(GLOB_RECURSE files CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} *.cpp *.c)
    file(GLOB_RECURSE lists RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CMakeLists.txt)
    list(REMOVE_ITEM lists CMakeLists.txt)
    list(TRANSFORM lists REPLACE "/CMakeLists.txt$" "")
    foreach(folder IN LISTS lists ITEMS bench fuzz test_modules)
        list(FILTER files EXCLUDE REGEX "^${folder}/")
    endforeach()
    set(tests ${files})
    list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
    list(FILTER files EXCLUDE REGEX "_test\\.cpp$")
    set(${sources_out} ${files} PARENT_SCOPE)
    set(${tests_out} ${tests} PARENT_SCOPE)
endfunction()

# add_room_tests(room [shards]) has ctest run the program <room>_test, without a display.
function(add_room_tests room)
    set(shards 1)
    if(ARGN)
        set(shards ${ARGN})
    endif()
    math(EXPR last "${shards} - 1")
    foreach(shard RANGE ${last})
        set(name ${room})
        if(shards GREATER 1)
            set(name ${room}_${shard})
        endif()
        set(environment ${TEST_ENVIRONMENT} GTEST_TOTAL_SHARDS=${shards} GTEST_SHARD_INDEX=${shard})
        add_test(NAME ${name} COMMAND ${room}_test --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
        set_tests_properties(${name} PROPERTIES TIMEOUT 3600 ENVIRONMENT "${environment}")
    endforeach()
endfunction()

function(add_room room)
    cmake_parse_arguments(ROOM "TESTS_OVER_LIBRARY" "OUTPUT;INTO;SHARDS" "CALLS;USES;TESTS_CALL" ${ARGN})

    room_files(sources tests)

    add_library(${room}_parts OBJECT ${sources})
    target_link_libraries(${room}_parts PUBLIC ${ROOM_CALLS} ${ROOM_USES} Threads::Threads)

    add_library(${room} SHARED)
    target_link_libraries(${room} PRIVATE ${room}_parts)
    target_link_options(${room} PRIVATE -Wl,--no-undefined -Wl,-Bsymbolic-functions)
    set_target_properties(${room} PROPERTIES LIBRARY_OUTPUT_DIRECTORY ${PROGRAM_FOLDER}/${ROOM_INTO})
    if(ROOM_OUTPUT MATCHES "\\.")
        set_target_properties(${room} PROPERTIES PREFIX "" SUFFIX "" OUTPUT_NAME ${ROOM_OUTPUT})
    else()
        set_target_properties(${room} PROPERTIES OUTPUT_NAME ${ROOM_OUTPUT})
    endif()
    # Found beside the program wherever the folder is copied; the build's own paths would not survive that.
    if(ROOM_INTO)
        set_target_properties(${room} PROPERTIES BUILD_RPATH "$ORIGIN/..;$ORIGIN")
    else()
        set_target_properties(${room} PROPERTIES BUILD_RPATH "$ORIGIN")
    endif()
    if(SANITIZE)
        target_link_options(${room} PRIVATE -Wl,--undefined-version -Wl,-z,undefs)
    endif()

    if(NOT BUILD_TESTING)
        return()
    endif()

    if(tests)
        add_executable(${room}_test ${tests})
        if(ROOM_TESTS_OVER_LIBRARY)
            target_link_libraries(${room}_test PRIVATE ${room} ${ROOM_CALLS} ${ROOM_USES})
        else()
            target_link_libraries(${room}_test PRIVATE ${room}_parts)
        endif()
        target_link_libraries(${room}_test PRIVATE ${ROOM_TESTS_CALL} GTest::gmock GTest::gtest_main)
        add_room_tests(${room} ${ROOM_SHARDS})
    endif()

    file(GLOB benches CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/bench/*.cpp)
    if(benches)
        add_executable(${room}_bench ${benches})
        target_link_libraries(${room}_bench PRIVATE ${room} ${ROOM_CALLS} ${ROOM_USES} benchmark::benchmark_main)
    endif()

    if(FUZZ)
        file(GLOB targets CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/fuzz/*.cpp)
        foreach(file IN LISTS targets)
            get_filename_component(name ${file} NAME_WE)
            add_executable(${room}_fuzz_${name} ${file})
            target_link_libraries(${room}_fuzz_${name} PRIVATE ${room}_parts)
            target_compile_options(${room}_fuzz_${name} PRIVATE -fsanitize=fuzzer)
            target_link_options(${room}_fuzz_${name} PRIVATE -fsanitize=fuzzer)
        endforeach()
    endif()
endfunction()

# add_room makes the targets of one room from the files that lie in its folder:
#
#   <room>_parts   the compiled sources
#   <room>         the shared library made of them, laid out in the program folder
#   <room>_test    every *_test.cpp, with direct access to the room's insides
#   <room>_bench   every bench/*.cpp, over the exported interface
#   <room>_fuzz_x  every fuzz/x.cpp, only when FUZZ is on
#
#   OUTPUT name      file name of the library: "SeamCore" becomes libSeamCore.so, "Brushwork.dll" stays as it is
#   INTO folder      folder below the program folder, for modules
#   FOLDERS a b      further folders of the room whose sources belong to the library
#   CALLS a b        rooms that it calls
#   USES a b         installed libraries
#   TESTS_CALL a b   what only the tests need
#   TESTS_OVER_LIBRARY   the tests link the shared library instead of its parts
#   SHARDS n         run the tests in n processes side by side
option(FUZZ "Build the fuzz targets (needs clang)" OFF)

function(add_room room)
    cmake_parse_arguments(ROOM "TESTS_OVER_LIBRARY" "OUTPUT;INTO;SHARDS" "FOLDERS;CALLS;USES;TESTS_CALL" ${ARGN})

    set(sources)
    set(tests)
    foreach(folder IN ITEMS . LISTS ROOM_FOLDERS)
        file(GLOB here CONFIGURE_DEPENDS RELATIVE ${CMAKE_CURRENT_SOURCE_DIR}
             ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.cpp ${CMAKE_CURRENT_SOURCE_DIR}/${folder}/*.c)
        foreach(file IN LISTS here)
            if(file MATCHES "_test\\.cpp$")
                list(APPEND tests ${file})
            else()
                list(APPEND sources ${file})
            endif()
        endforeach()
    endforeach()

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

    if(tests)
        add_executable(${room}_test ${tests})
        if(ROOM_TESTS_OVER_LIBRARY)
            target_link_libraries(${room}_test PRIVATE ${room} ${ROOM_CALLS} ${ROOM_USES})
        else()
            target_link_libraries(${room}_test PRIVATE ${room}_parts)
        endif()
        target_link_libraries(${room}_test PRIVATE ${ROOM_TESTS_CALL} GTest::gmock GTest::gtest_main)
        if(NOT ROOM_SHARDS)
            set(ROOM_SHARDS 1)
        endif()
        math(EXPR last "${ROOM_SHARDS} - 1")
        foreach(shard RANGE ${last})
            set(name ${room})
            if(ROOM_SHARDS GREATER 1)
                set(name ${room}_${shard})
            endif()
            add_test(NAME ${name} COMMAND ${room}_test --gtest_brief=1 WORKING_DIRECTORY ${CMAKE_SOURCE_DIR})
            set_tests_properties(${name} PROPERTIES TIMEOUT 900 ENVIRONMENT
                "QT_QPA_PLATFORM=offscreen;GTEST_TOTAL_SHARDS=${ROOM_SHARDS};GTEST_SHARD_INDEX=${shard};LSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/cmake/leaks.txt;TSAN_OPTIONS=suppressions=${CMAKE_SOURCE_DIR}/cmake/races.txt")
        endforeach()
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

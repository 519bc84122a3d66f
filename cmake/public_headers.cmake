# Compiles all public headers in one unit, so that no two of them can claim the same name. A header of a library is
# public unless its first line says "Private" or it serves tests.
file(GLOB_RECURSE headers RELATIVE ${CMAKE_SOURCE_DIR} CONFIGURE_DEPENDS
     codec/*.h denoise/*.h drw/*.h foldertree/*.h imaging/*.h ops/*.h outside/*.h platform/*.h port/*.h print/*.h
     raw/*.h skin/*.h stitch/*.h tools/*.h viewpane/*.h)
list(FILTER headers EXCLUDE REGEX "^skin/compiler/|/(bench|fuzz|test_[a-z_]+)/|/test_[a-z0-9_]+\\.h$")

set(unit "")
foreach(header IN LISTS headers)
    file(STRINGS ${header} first LIMIT_COUNT 1)
    if(NOT first MATCHES "^// (Private|For tests)")
        string(APPEND unit "#include \"${header}\"\n")
    endif()
endforeach()
file(CONFIGURE OUTPUT public_headers.cpp CONTENT "${unit}")
add_library(public_headers OBJECT ${CMAKE_BINARY_DIR}/public_headers.cpp)

add_test(NAME examples COMMAND ${CMAKE_SOURCE_DIR}/cmake/examples_test ${CMAKE_CXX_COMPILER})

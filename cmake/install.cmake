# What `cmake --install` lays out below its prefix, after the target `shipped` is built:
#
#   lib/seamweave/    the program folder, without what only developers need
#   bin/              links to its programs
#   share/            the desktop entry and the icon
set(folder lib/seamweave)
set(beside
    program stitch_host platform zelsys zelbase port stitch drw codec codec_plugins imaging ops skin_engine
    skin_images skin_surface print raw)
set(modules skin_controls skin_controls_plus viewpane foldertree tools)

add_custom_target(shipped)
add_dependencies(shipped ${beside} ${modules} sample)

# The list of installed files may belong to root, from an installation by sudo.
install(CODE "
    if(NOT CMAKE_INSTALL_COMPONENT)
        file(REMOVE \"${CMAKE_BINARY_DIR}/install_manifest.txt\")
    endif()")

# Half an installation is worse than none.
foreach(target IN LISTS beside modules)
    install(CODE "
        if(NOT EXISTS \"$<TARGET_FILE:${target}>\")
            message(FATAL_ERROR \"Build it first: cmake --build ${CMAKE_BINARY_DIR} --target shipped\")
        endif()")
endforeach()

set_target_properties(${beside} PROPERTIES INSTALL_RPATH "$ORIGIN")
set_target_properties(${modules} PROPERTIES INSTALL_RPATH "$ORIGIN/..;$ORIGIN")
install(TARGETS ${beside} DESTINATION ${folder})
install(TARGETS ${modules} DESTINATION ${folder}/ZelicDll)
foreach(data Help Language Sample Template UI)
    install(DIRECTORY ${PROGRAM_FOLDER}/${data} DESTINATION ${folder})
endforeach()

file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/links)
foreach(command seamweave stitch_host)
    file(CREATE_LINK ../${folder}/${command} ${CMAKE_BINARY_DIR}/links/${command} SYMBOLIC)
    install(FILES ${CMAKE_BINARY_DIR}/links/${command} DESTINATION bin)
endforeach()
install(FILES ${PROGRAM_FOLDER}/UI/Icons/107.png DESTINATION share/icons/hicolor/256x256/apps RENAME seamweave.png)

# The entry names the program by its whole path, since a prefix such as ~/.local need not be in the desktop's PATH.
# It names no types of files: desktops would have it open every picture that is double-clicked, unless the user has
# chosen another program. An earlier installation may stand in their list of who opens what.
install(CODE "set(entry \"${CMAKE_SOURCE_DIR}/resources/desktop/seamweave.desktop\")")
install(CODE [[
    get_filename_component(PREFIX "${CMAKE_INSTALL_PREFIX}" ABSOLUTE)
    set(PROGRAM "${PREFIX}/bin/seamweave")
    if(PROGRAM MATCHES "[^A-Za-z0-9/._-]") # only then: some file managers don't find a quoted program
        set(PROGRAM "\"${PROGRAM}\"")
    endif()
    set(installed "${PREFIX}/share/applications/seamweave.desktop")
    message(STATUS "Installing: $ENV{DESTDIR}${installed}")
    configure_file("${entry}" "$ENV{DESTDIR}${installed}" @ONLY NO_SOURCE_PERMISSIONS)
    list(APPEND CMAKE_INSTALL_MANIFEST_FILES "${installed}")
    if("$ENV{DESTDIR}" STREQUAL "")
        execute_process(COMMAND update-desktop-database -q "${PREFIX}/share/applications" ERROR_QUIET)
    endif()]])

if(BUILD_TESTING)
    add_test(NAME install COMMAND ${CMAKE_SOURCE_DIR}/cmake/install_test ${CMAKE_BINARY_DIR})
    set_tests_properties(install PROPERTIES TIMEOUT 3600 ENVIRONMENT "${TEST_ENVIRONMENT}")
endif()

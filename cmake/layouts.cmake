# add_layouts(target FOLDER [INTO folder]) compiles every *.layout file of FOLDER into UI/ of the program folder,
# or into another one. What the files include may lie anywhere. skin/compiler/README.md says how to write them.
function(add_layouts target folder)
    cmake_parse_arguments(LAYOUTS "" "INTO" "" ${ARGN})
    if(NOT LAYOUTS_INTO)
        set(LAYOUTS_INTO ${PROGRAM_FOLDER}/UI)
    endif()
    get_filename_component(folder ${folder} ABSOLUTE)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.layout)
    file(MAKE_DIRECTORY ${LAYOUTS_INTO})
    set(compiled)
    foreach(source IN LISTS sources)
        get_filename_component(name ${source} NAME_WE)
        set(result ${LAYOUTS_INTO}/${name}.vui)
        set(dependencies ${CMAKE_CURRENT_BINARY_DIR}/${target}_${name}.d)
        add_custom_command(
            OUTPUT ${result}
            COMMAND ${RUN_BUILT_TOOL} $<TARGET_FILE:layout_compiler> ${source} ${result} ${dependencies}
            DEPENDS ${source} layout_compiler
            DEPFILE ${dependencies}
            COMMENT "Layout ${name}"
            VERBATIM)
        list(APPEND compiled ${result})
    endforeach()
    add_custom_target(${target} ALL DEPENDS ${compiled})
endfunction()

# add_control_names(target FOLDER) makes control_names.h of the names in all layouts of FOLDER. Who links the target
# can include it.
function(add_control_names target folder)
    get_filename_component(folder ${folder} ABSOLUTE)
    file(GLOB sources CONFIGURE_DEPENDS ${folder}/*.layout)
    set(header ${CMAKE_CURRENT_BINARY_DIR}/${target}/control_names.h)
    set(dependencies ${CMAKE_CURRENT_BINARY_DIR}/${target}.d)
    file(MAKE_DIRECTORY ${CMAKE_CURRENT_BINARY_DIR}/${target})
    add_custom_command(
        OUTPUT ${header}
        COMMAND ${RUN_BUILT_TOOL} $<TARGET_FILE:layout_compiler> --names ${header} ${dependencies} ${sources}
        DEPENDS ${sources} layout_compiler
        DEPFILE ${dependencies}
        COMMENT "Names of controls"
        VERBATIM)
    add_library(${target} INTERFACE ${header})
    target_include_directories(${target} INTERFACE ${CMAKE_CURRENT_BINARY_DIR}/${target})
endfunction()

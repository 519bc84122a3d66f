# Builds the device code where there is a CUDA compiler, and adds it to a target. The code is kept as PTX, which
# the driver translates for the card it finds: one quick compilation serves every card.
find_program(NVCC nvcc HINTS $ENV{CUDA_PATH}/bin /usr/local/cuda/bin)
function(add_cuda_blending target)
    if(NOT NVCC)
        return()
    endif()
    get_filename_component(cuda ${NVCC} REALPATH)
    get_filename_component(cuda ${cuda} DIRECTORY)
    find_library(CUDA_RUNTIME cudart_static HINTS ${cuda}/../lib64 ${cuda}/../targets/x86_64-linux/lib)
    if(NOT CUDA_RUNTIME)
        return()
    endif()
    set(source ${CMAKE_CURRENT_SOURCE_DIR}/gpu/cuda_blend.cu)
    set(object ${CMAKE_CURRENT_BINARY_DIR}/cuda_blend.o)
    add_custom_command(OUTPUT ${object}
        COMMAND ${NVCC} -c ${source} -o ${object} -O2 -std=c++17 -I${CMAKE_SOURCE_DIR}
                -fmad=false -gencode arch=compute_75,code=compute_75 -Xcompiler -fPIC,-fvisibility=hidden
        DEPENDS ${source} ${CMAKE_CURRENT_SOURCE_DIR}/gpu/cuda_blend.h
                ${CMAKE_CURRENT_SOURCE_DIR}/gpu/laplace_blend.h ${CMAKE_CURRENT_SOURCE_DIR}/gpu/laplace_kernels.h
        COMMENT "Building the CUDA blending kernels")
    add_library(stitch_cuda STATIC ${object})
    set_target_properties(stitch_cuda PROPERTIES LINKER_LANGUAGE CXX)
    target_compile_definitions(${target} PRIVATE WITH_CUDA)
    target_link_libraries(${target} PUBLIC stitch_cuda ${CUDA_RUNTIME} ${CMAKE_DL_LIBS} rt)
endfunction()

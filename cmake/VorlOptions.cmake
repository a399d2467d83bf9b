# Compiler settings and the switches of the build.

option( VORL_TESTS "Build the tests" ON )
option( VORL_BENCHMARKS "Build the benchmarks" OFF )
option( VORL_SYSTEM_HEAP "Take all memory from the system's heap, so that sanitizers see every block" OFF )
set( VORL_SANITIZER "" CACHE STRING "Sanitizers to build with, for example address,undefined or thread" )

set( CMAKE_CXX_STANDARD 20 )
set( CMAKE_CXX_STANDARD_REQUIRED ON )
set( CMAKE_CXX_EXTENSIONS OFF )
set( CMAKE_EXPORT_COMPILE_COMMANDS ON )

find_program( VORL_CCACHE ccache )
if( VORL_CCACHE )
    # Objects that do not name their build folder serve all others too. The sloppiness is what the
    # precompiled header needs.
    set( CMAKE_C_COMPILER_LAUNCHER "${VORL_CCACHE}" )
    set( CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_BINARY_DIR}
        CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros "${VORL_CCACHE}" )
    add_compile_options( "-fdebug-prefix-map=${CMAKE_BINARY_DIR}=." )
    add_compile_options( "$<$<COMPILE_LANG_AND_ID:CXX,GNU>:-fpch-preprocess>" )
endif()
find_program( VORL_MOLD mold )
if( VORL_MOLD )
    add_link_options( -fuse-ld=mold )
endif()

add_compile_options( -Wall -Wextra -Wno-missing-field-initializers )
# GCC 12 sees these in the library's own text and hash maps once they are precompiled, where there are none.
add_compile_options( "$<$<COMPILE_LANG_AND_ID:CXX,GNU>:-Wno-array-bounds;-Wno-stringop-overflow>" )
# -g1 keeps function names and lines, which is all that stack traces need.
add_compile_options( "$<$<NOT:$<CONFIG:Debug>>:-g1>" )
if( VORL_WARNINGS_AS_ERRORS )
    add_compile_options( -Werror )
endif()

if( VORL_SANITIZER )
    add_compile_options( -fsanitize=${VORL_SANITIZER} -fno-omit-frame-pointer )
    add_link_options( -fsanitize=${VORL_SANITIZER} )
endif()
if( VORL_SYSTEM_HEAP )
    add_compile_definitions( VORL_SYSTEM_HEAP )
endif()

# Every module and program uses the one precompiled header, which only fits where the settings above are the same.
add_compile_definitions( BOOST_ALLOW_DEPRECATED_HEADERS BOOST_BIND_GLOBAL_PLACEHOLDERS )
file( CONFIGURE OUTPUT "${CMAKE_BINARY_DIR}/precompiled.cpp" CONTENT "" )
add_library( precompiled OBJECT "${CMAKE_BINARY_DIR}/precompiled.cpp" )
target_precompile_headers( precompiled PRIVATE "${CMAKE_SOURCE_DIR}/cmake/Precompiled.h" )

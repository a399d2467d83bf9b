# Compiler settings and the switches of the build.

option( VORL_TESTS "Build the tests" ON )
option( VORL_BENCHMARKS "Build the benchmarks" OFF )
option( VORL_SYSTEM_HEAP "Take all memory from the system's heap, so that sanitizers see every block" OFF )
set( VORL_SANITIZER "" CACHE STRING "Sanitizers to build with, for example address,undefined or thread" )

set( CMAKE_CXX_STANDARD 20 )
set( CMAKE_CXX_STANDARD_REQUIRED ON )
set( CMAKE_CXX_EXTENSIONS OFF )
set( CMAKE_POSITION_INDEPENDENT_CODE ON )
set( CMAKE_EXPORT_COMPILE_COMMANDS ON )

find_program( VORL_CCACHE ccache )
if( VORL_CCACHE )
    set( CMAKE_C_COMPILER_LAUNCHER "${VORL_CCACHE}" )
    set( CMAKE_CXX_COMPILER_LAUNCHER "${VORL_CCACHE}" )
    # Objects that do not name their build folder serve all others too.
    add_compile_options( "-fdebug-prefix-map=${CMAKE_BINARY_DIR}=." )
endif()
find_program( VORL_MOLD mold )
if( VORL_MOLD )
    add_link_options( -fuse-ld=mold )
endif()

add_compile_options( -Wall -Wextra -Wno-missing-field-initializers )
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

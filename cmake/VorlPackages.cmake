# The packaged libraries, each as one interface target named pkg_NAME. A module that lists a package gets
# its headers (as system headers, so that their warnings stay theirs) and every program that uses the
# module links it.

find_package( PkgConfig REQUIRED )
find_package( Threads REQUIRED )

function( vorl_package NAME )
    cmake_parse_arguments( ARG "" "PKGCONFIG" "INCLUDES;LIBRARIES;DEFINITIONS" ${ARGN} )
    add_library( pkg_${NAME} INTERFACE )
    if( ARG_PKGCONFIG )
        pkg_check_modules( ${NAME} REQUIRED IMPORTED_TARGET "${ARG_PKGCONFIG}" )
        target_include_directories( pkg_${NAME} SYSTEM INTERFACE ${${NAME}_INCLUDE_DIRS} )
        target_link_libraries( pkg_${NAME} INTERFACE ${${NAME}_LINK_LIBRARIES} )
    endif()
    target_include_directories( pkg_${NAME} SYSTEM INTERFACE ${ARG_INCLUDES} )
    target_link_libraries( pkg_${NAME} INTERFACE ${ARG_LIBRARIES} )
    target_compile_definitions( pkg_${NAME} INTERFACE ${ARG_DEFINITIONS} )
endfunction()

vorl_package( boost LIBRARIES boost_thread boost_chrono boost_system boost_container Threads::Threads )
vorl_package( backtrace LIBRARIES backtrace dl )
vorl_package( zstd PKGCONFIG libzstd )
vorl_package( ogre PKGCONFIG OGRE )
vorl_package( luajit PKGCONFIG luajit )
vorl_package( assimp LIBRARIES assimp )
vorl_package( glu PKGCONFIG glu )
vorl_package( zlib PKGCONFIG zlib )
vorl_package( bullet PKGCONFIG bullet )
vorl_package( freetype PKGCONFIG freetype2 )
vorl_package( fontconfig PKGCONFIG fontconfig )
vorl_package( stb PKGCONFIG stb )
vorl_package( alsa PKGCONFIG alsa )
vorl_package( vorbis PKGCONFIG vorbisfile LIBRARIES ogg )
vorl_package( theora PKGCONFIG theoradec LIBRARIES ogg )
vorl_package( theoraenc PKGCONFIG theoraenc LIBRARIES theoradec ogg ) # tests make their own videos
vorl_package( vorbisenc PKGCONFIG vorbisenc LIBRARIES vorbis ogg ) # tests make their own sound files
vorl_package( directx PKGCONFIG DirectX-Headers )
vorl_package( vulkan PKGCONFIG vulkan )
vorl_package( sdl2 PKGCONFIG sdl2 )
vorl_package( xcb PKGCONFIG xcb )
# Its own CMake package fails without the command-line tools, so the archives are named.
vorl_package( glslang
    LIBRARIES SPIRV SPIRV-Tools-opt SPIRV-Tools glslang MachineIndependent OSDependent HLSL OGLCompiler
        GenericCodeGen glslang-default-resource-limits Threads::Threads
    DEFINITIONS ENABLE_HLSL )

# luabind is built by scripts/setup, outside the tree, where scripts/luabind says. Only what uses it needs it.
set( LUABIND_ROOT "$ENV{VORL_LUABIND}" )
if( NOT LUABIND_ROOT )
    set( cache "$ENV{XDG_CACHE_HOME}" )
    if( NOT cache )
        set( cache "$ENV{HOME}/.cache" )
    endif()
    set( LUABIND_ROOT "${cache}/vorl/luabind-0.9.1-aligned" )
endif()
file( GLOB LUABIND_LIBRARY CONFIGURE_DEPENDS "${LUABIND_ROOT}/lib/libluabind.a" )
vorl_package( luabind
    INCLUDES "${LUABIND_ROOT}/include"
    LIBRARIES ${LUABIND_LIBRARY} pkg_luajit
    DEFINITIONS LUABIND_USE_CXX11 )
if( NOT LUABIND_LIBRARY )
    add_custom_target( luabind_missing
        COMMAND "${CMAKE_COMMAND}" -E echo "luabind has not been built yet: run scripts/setup"
        COMMAND "${CMAKE_COMMAND}" -E false
        VERBATIM )
    add_dependencies( pkg_luabind luabind_missing )
endif()

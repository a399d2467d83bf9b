# Modules, programs and tests.
#
# A module is a folder of sources that names the modules and packages it needs. Its headers are reached
# through a folder of its own below build/include, so that a module sees the headers of the modules it
# names (and of those that they name), and of no others.
#
#   vorl_module( DEPENDS zar_base PACKAGES boost USES platform_win32 )
#
# DEPENDS and PACKAGES are what its headers need; what only its sources need stands after USES.
# The module's name follows from its place: src/zar/vorl/base is zar_base, platform/fbx is platform_fbx,
# contrib/ogre/lock is contrib_ogre_lock. A folder inside a module that has a list of its own is another module.
# Modules are object libraries: an archive would drop files that only register things at start-up. A
# program therefore links the objects of all modules below the ones it names.

set( VORL_INCLUDE_ROOT "${CMAKE_SOURCE_DIR}/build/include" )

function( vorl_module_name FOLDER OUT )
    string( REGEX REPLACE "^src/([^/]+)/vorl/" "\\1_" name "${FOLDER}" )
    string( REGEX REPLACE "^tools/src/" "" name "${name}" )
    string( REPLACE "/" "_" name "${name}" )
    set( ${OUT} "${name}" PARENT_SCOPE )
endfunction()

# Every module that there is, for programs that look at all of them.
function( vorl_all_modules OUT )
    set( names "" )
    foreach( list IN LISTS VORL_MODULE_LISTS )
        get_filename_component( folder "${list}" DIRECTORY )
        vorl_module_name( "${folder}" name )
        list( APPEND names ${name} )
    endforeach()
    set( ${OUT} "${names}" PARENT_SCOPE )
endfunction()

# src/zar/vorl/sound and src/engine/vorl/sound are both included as vorl/sound: a header that both have
# would hide the other.
function( vorl_refuse_hidden_headers FOLDER VIEW )
    get_property( namesakes GLOBAL PROPERTY VORL_FOLDERS_${VIEW} )
    set_property( GLOBAL APPEND PROPERTY VORL_FOLDERS_${VIEW} "${FOLDER}" )
    foreach( other IN LISTS namesakes )
        file( GLOB_RECURSE ours CONFIGURE_DEPENDS RELATIVE "${CMAKE_SOURCE_DIR}/${FOLDER}"
            "${CMAKE_SOURCE_DIR}/${FOLDER}/*.h" )
        file( GLOB_RECURSE theirs CONFIGURE_DEPENDS RELATIVE "${CMAKE_SOURCE_DIR}/${other}"
            "${CMAKE_SOURCE_DIR}/${other}/*.h" )
        foreach( header IN LISTS ours )
            if( header IN_LIST theirs )
                message( FATAL_ERROR "${FOLDER} and ${other} both have <${VIEW}/${header}>: rename one." )
            endif()
        endforeach()
    endforeach()
endfunction()

# NAME_headers: what others see of a module.
function( vorl_module_headers NAME FOLDER )
    string( REGEX REPLACE "^(src/[^/]+|tools/src)/" "" view "${FOLDER}" )
    vorl_refuse_hidden_headers( "${FOLDER}" "${view}" )
    set( root "${VORL_INCLUDE_ROOT}/${NAME}" )
    get_filename_component( parent "${root}/${view}" DIRECTORY )
    file( MAKE_DIRECTORY "${parent}" )
    if( NOT IS_SYMLINK "${root}/${view}" )
        file( CREATE_LINK "${CMAKE_SOURCE_DIR}/${FOLDER}" "${root}/${view}" SYMBOLIC )
    endif()
    add_library( ${NAME}_headers INTERFACE )
    target_include_directories( ${NAME}_headers INTERFACE "${root}" )
    # Reports name a place by its path below the source root, also for code in headers.
    string( REGEX REPLACE "^src/" "" place "${FOLDER}" )
    string( REGEX REPLACE "/?${view}$" "" prefix "${place}" )
    if( prefix )
        string( APPEND prefix "/" )
    endif()
    target_compile_options( ${NAME}_headers INTERFACE "-fmacro-prefix-map=${root}/=${prefix}" )
endfunction()

# A word that is no module or package would fail only in the linker.
function( vorl_expect_targets NAME )
    foreach( target IN LISTS ARGN )
        if( NOT TARGET ${target} )
            string( REGEX REPLACE "^pkg_|_headers$" "" word "${target}" )
            message( FATAL_ERROR "${NAME} names ${word}, which is no module or package." )
        endif()
    endforeach()
endfunction()

function( vorl_module )
    cmake_parse_arguments( ARG "" "" "DEPENDS;PACKAGES;USES;USES_PACKAGES" ${ARGN} )
    file( RELATIVE_PATH folder "${CMAKE_SOURCE_DIR}" "${CMAKE_CURRENT_SOURCE_DIR}" )
    vorl_module_name( "${folder}" name )
    vorl_module_headers( ${name} "${folder}" )
    list( TRANSFORM ARG_DEPENDS APPEND _headers OUTPUT_VARIABLE depends )
    list( TRANSFORM ARG_PACKAGES PREPEND pkg_ OUTPUT_VARIABLE packages )
    target_link_libraries( ${name}_headers INTERFACE ${depends} ${packages} )
    list( TRANSFORM ARG_USES APPEND _headers OUTPUT_VARIABLE uses )
    list( TRANSFORM ARG_USES_PACKAGES PREPEND pkg_ OUTPUT_VARIABLE uses_packages )
    vorl_expect_targets( ${name} ${packages} ${uses_packages} )

    file( GLOB_RECURSE sources CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/*.cpp" )
    set( inner_lists ${VORL_MODULE_LISTS} )
    list( FILTER inner_lists INCLUDE REGEX "^${folder}/.+/" )
    foreach( list IN LISTS inner_lists )
        get_filename_component( inner "${list}" DIRECTORY )
        list( FILTER sources EXCLUDE REGEX "/${inner}/" )
    endforeach()
    if( sources )
        add_library( ${name} OBJECT ${sources} )
        target_precompile_headers( ${name} REUSE_FROM precompiled )
        target_link_libraries( ${name} PRIVATE ${name}_headers ${uses} ${uses_packages} )
        target_compile_options( ${name} PRIVATE
            "-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=" "-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/src/=" )
    endif()
    set_property( GLOBAL PROPERTY VORL_DEPENDS_${name} ${ARG_DEPENDS} ${ARG_USES} )
    set_property( GLOBAL PROPERTY VORL_PACKAGES_${name} ${uses_packages} )
endfunction()

# All modules below the given ones, themselves included.
function( vorl_closure OUT )
    set( open ${ARGN} )
    set( closed "" )
    while( open )
        list( POP_FRONT open name )
        if( NOT name IN_LIST closed )
            list( APPEND closed ${name} )
            get_property( depends GLOBAL PROPERTY VORL_DEPENDS_${name} )
            list( APPEND open ${depends} )
            list( TRANSFORM depends APPEND _headers )
            vorl_expect_targets( ${name} ${depends} )
        endif()
    endwhile()
    set( ${OUT} "${closed}" PARENT_SCOPE )
endfunction()

function( vorl_program NAME )
    cmake_parse_arguments( ARG "" "" "DEPENDS;PACKAGES;SOURCES" ${ARGN} )
    list( TRANSFORM ARG_PACKAGES PREPEND pkg_ OUTPUT_VARIABLE packages )
    list( TRANSFORM ARG_DEPENDS APPEND _headers OUTPUT_VARIABLE depends )
    vorl_expect_targets( ${NAME} ${depends} ${packages} )
    add_executable( ${NAME} ${ARG_SOURCES} )
    target_precompile_headers( ${NAME} REUSE_FROM precompiled )
    target_compile_options( ${NAME} PRIVATE
        "-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=" "-fmacro-prefix-map=${CMAKE_SOURCE_DIR}/src/=" )
    # Reports, the log and the allocators are part of every program.
    vorl_closure( modules ${ARG_DEPENDS} zar_log )
    foreach( module IN LISTS modules )
        get_property( more GLOBAL PROPERTY VORL_PACKAGES_${module} )
        target_link_libraries( ${NAME} PRIVATE ${module}_headers ${more} )
        if( TARGET ${module} )
            target_link_libraries( ${NAME} PRIVATE ${module} )
        endif()
    endforeach()
    target_link_libraries( ${NAME} PRIVATE ${packages} )
endfunction()

# One test program for the folder it is called in: tests/zar/base gives test_zar_base.
# With SAMPLES, the macro of that name is the path of samples/. CONVERTER adds what support/Converter.h needs.
function( vorl_tests )
    cmake_parse_arguments( ARG "SAMPLES;CONVERTER" "" "DEPENDS;PACKAGES" ${ARGN} )
    file( RELATIVE_PATH folder "${CMAKE_SOURCE_DIR}/tests" "${CMAKE_CURRENT_SOURCE_DIR}" )
    string( REPLACE "/" "_" name "test_${folder}" )
    file( GLOB sources CONFIGURE_DEPENDS "${CMAKE_CURRENT_SOURCE_DIR}/*.cpp" )
    vorl_program( ${name} SOURCES ${sources} DEPENDS ${ARG_DEPENDS} PACKAGES ${ARG_PACKAGES} )
    target_include_directories( ${name} PRIVATE "${CMAKE_SOURCE_DIR}/tests" )
    target_link_libraries( ${name} PRIVATE test_support GTest::gtest_main GTest::gmock )
    if( ARG_SAMPLES OR ARG_CONVERTER )
        target_compile_definitions( ${name} PRIVATE SAMPLES="${CMAKE_SOURCE_DIR}/samples/" )
    endif()
    if( ARG_CONVERTER )
        target_compile_definitions( ${name} PRIVATE MESH_KILN="$<TARGET_FILE:mesh_kiln>" )
        add_dependencies( ${name} mesh_kiln )
    endif()
    set( seconds 120 )
    if( VORL_SANITIZER )
        set( seconds 600 )
    endif()
    # Many run at once, so drawing on the processor gets few threads in each.
    gtest_discover_tests( ${name} DISCOVERY_MODE PRE_TEST TEST_PREFIX "${folder}/"
        PROPERTIES TIMEOUT ${seconds} ENVIRONMENT LP_NUM_THREADS=2 )
endfunction()

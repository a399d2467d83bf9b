#include "BlueprintTool.h"

#include <csignal>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include <fcntl.h>
#include <spawn.h>
#include <unistd.h>

namespace MeshKiln
{

namespace
{

constexpr const char* ToolPath = "tools/bin/ShapeDesk.exe";

/// Below the project's root, which is the first folder above this program that has the tool.
std::string FindTool()
{
    for ( std::filesystem::path folder = std::filesystem::read_symlink( "/proc/self/exe" );
          folder.has_relative_path(); )
    {
        folder = folder.parent_path();
        if ( std::filesystem::exists( folder / ToolPath ) )
            return folder / ToolPath;
    }
    throw std::runtime_error( std::string( "No blueprint was created: there is no \"" ) + ToolPath + "\"." );
}

} // namespace

void StartBlueprintTool( const std::vector<std::string>& meshFiles )
{
    if ( meshFiles.empty() )
        throw std::runtime_error( "No blueprint was created: it needs a mesh, and none was written." );
    std::vector<std::string> arguments{ FindTool() };
    for ( const std::string& file : meshFiles )
        arguments.push_back( "create_blueprint=" + std::filesystem::absolute( file ).string() );
    std::vector<char*> pointers;
    for ( std::string& argument : arguments )
        pointers.push_back( argument.data() );
    pointers.push_back( nullptr );
    // Whoever reads what this program writes need not wait until the tool is closed.
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init( &actions );
    for ( const int stream : { STDOUT_FILENO, STDERR_FILENO } )
        posix_spawn_file_actions_addopen( &actions, stream, "/dev/null", O_WRONLY, 0 );
    // The engine ignores this signal, and what is ignored would be so there too.
    sigset_t signals;
    sigemptyset( &signals );
    sigaddset( &signals, SIGPIPE );
    posix_spawnattr_t attributes;
    posix_spawnattr_init( &attributes );
    posix_spawnattr_setsigdefault( &attributes, &signals );
    posix_spawnattr_setflags( &attributes, POSIX_SPAWN_SETSIGDEF );
    pid_t process;
    const int error = posix_spawn( &process, pointers[0], &actions, &attributes, pointers.data(), environ );
    posix_spawnattr_destroy( &attributes );
    posix_spawn_file_actions_destroy( &actions );
    if ( error )
        throw std::runtime_error( "No blueprint was created: \"" + arguments[0] + "\" cannot be started (" +
                                  std::strerror( error ) + ")." );
}

} // namespace MeshKiln

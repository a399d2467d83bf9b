// MeshKiln turns FBX scenes into the engine's mesh, skeleton and collision files.

#include <cstdio>
#include <exception>

#include <OgreDefaultHardwareBufferManager.h>
#include <OgreLogManager.h>
#include <OgreMaterialManager.h>
#include <OgreRoot.h>
#include <mesh_kiln/conversion/BlueprintTool.h>
#include <mesh_kiln/conversion/Conversion.h>
#include <mesh_kiln/conversion/Progress.h>
#include <mesh_kiln/conversion/SpareProcess.h>

using namespace MeshKiln;

namespace
{

int Run( const Options& options )
{
    Ogre::LogManager log;
    log.createLog( "", true, false, true );
    Ogre::Root root( "", "", "" );
    Ogre::DefaultHardwareBufferManager buffers;
    Ogre::MaterialManager::getSingleton().initialise();
    try
    {
        std::vector<std::string> meshes;
        for ( const WrittenFile& file : Convert( options ) )
        {
            EndProgress();
            std::printf( "%s: %s\n", file.path.c_str(), file.content.c_str() );
            if ( file.path.ends_with( ".mesh" ) )
                meshes.push_back( file.path );
        }
        if ( options.createBlueprint )
            StartBlueprintTool( meshes );
        return 0;
    }
    catch ( const std::exception& error )
    {
        EndProgress();
        std::fprintf( stderr, "%s\n", error.what() );
        return 1;
    }
}

} // namespace

int main( int argc, char** argv )
{
    const std::vector<std::string> arguments( argv + 1, argv + argc );
    if ( arguments.empty() )
    {
        std::puts( Usage );
        return 0;
    }
    try
    {
        const Options options = ParseCommandLine( arguments );
        if ( const std::optional<int> status = RunInSpareProcess( [&] { return Run( options ); } ) )
            return *status;
        std::fprintf( stderr, "\"%s\" cannot be converted: it is damaged.\n", options.input.c_str() );
    }
    catch ( const std::exception& error )
    {
        std::fprintf( stderr, "%s\n", error.what() );
    }
    return 1;
}

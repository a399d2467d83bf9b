#include "Conversion.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <filesystem>
#include <optional>
#include <stdexcept>

#include <OgreAnimation.h>
#include <OgreMesh.h>
#include <OgreSkeleton.h>
#include <OgreSubMesh.h>
#include <contrib/ogre/lock/OgreLock.h>
#include <fcntl.h>
#include <sys/time.h>
#include <unistd.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/OutputFiles.h>

#include "MeshBuilder.h"
#include "ModelFiles.h"
#include "Progress.h"
#include "Uninterrupted.h"
#include "UniqueNames.h"

namespace MeshKiln
{

namespace
{

/// Keeps the standard error output silent while it lives.
class Silence
{
public:
    Silence()
        : m_output( dup( STDERR_FILENO ) )
    {
        const int nowhere = open( "/dev/null", O_WRONLY );
        dup2( nowhere, STDERR_FILENO );
        close( nowhere );
    }

    ~Silence()
    {
        dup2( m_output, STDERR_FILENO );
        close( m_output );
    }

private:
    int m_output;
};

/// Ends the process with SIGPROF when it works longer. The time for which a busy machine or its user holds it up
/// does not count.
class TimeLimit
{
public:
    explicit TimeLimit( std::int64_t seconds ) { Set( seconds ); }

    ~TimeLimit() { Set( 0 ); }

private:
    static void Set( std::int64_t seconds )
    {
        const itimerval timer{ {}, { .tv_sec = seconds, .tv_usec = 0 } };
        setitimer( ITIMER_PROF, &timer, nullptr );
    }
};

Fbx::Scene ReadScene( const std::string& path )
{
    Vorl::NativeFilePosix file;
    if ( file.Open( path, Vorl::FileMode::Read ) != 1 )
        throw std::runtime_error( std::string( "it cannot be read (" ) + std::strerror( errno ) + ")" );
    Vorl::MemoryStream bytes( file );
    if ( bytes.GetSize() == 0 )
        throw std::runtime_error( "it is empty" );

    ShowProgress( "Reading " + path );
    // What the parser says when it crashes is of no use to the caller.
    const Silence silence;
    // Some damaged files keep it for ever. The largest sound ones take a fraction of this time.
    const TimeLimit limit( 60 + ( bytes.GetSize() >> 20 ) );
    return Fbx::Import( { bytes.GetData(), std::size_t( bytes.GetSize() ) } );
}

bool IsCollision( const std::string& nodeName )
{
    std::string name = nodeName;
    std::ranges::transform( name, name.begin(), []( unsigned char c ) { return std::tolower( c ); } );
    return name.find( "collision" ) != name.npos;
}

/// The nodes with triangles, either those to collide with or the others.
std::vector<std::uint32_t> FindModels( const Fbx::Scene& scene, bool collisions )
{
    std::vector<std::uint32_t> out;
    for ( std::uint32_t i = 0; i < scene.nodes.size(); ++i )
        if ( IsCollision( scene.nodes[i].name ) == collisions &&
             std::ranges::any_of( scene.nodes[i].meshes,
                 [&]( std::uint32_t mesh ) { return !scene.meshes[mesh].indices.empty(); } ) )
            out.push_back( i );
    return out;
}

/// A name that still fits behind the start of a file's name, with its ending.
std::string Shorten( std::string name, std::size_t startSize )
{
    // "_12.skeleton", and what is added to it until the file is whole.
    constexpr std::size_t MostOfEnding = 40, Most = NAME_MAX - MostOfEnding;
    std::size_t size = Most - std::min( startSize, Most );
    if ( size >= name.size() )
        return name;
    while ( size > 0 && ( name[size] & 0xC0 ) == 0x80 )
        --size;
    name.resize( size );
    return name;
}

/// The paths of the models' files without their extensions: that of the scene, with the node's name where
/// there are several.
std::vector<std::string> NameFiles(
    const std::string& input, const Fbx::Scene& scene, const std::vector<std::uint32_t>& models )
{
    const std::string base = std::filesystem::path( input ).replace_extension().string();
    if ( models.size() == 1 )
        return { base };
    const std::size_t startSize = std::filesystem::path( base ).filename().native().size();
    std::vector<std::string> out;
    for ( std::uint32_t model : models )
    {
        std::string name = scene.nodes[model].name;
        std::ranges::replace_if(
            name, []( unsigned char c ) { return c < ' ' || std::strchr( "/\\:*?\"<>|", c ); }, '_' );
        out.push_back( base + "_" + Shorten( std::move( name ), startSize ) );
    }
    return MakeUnique( std::move( out ) );
}

std::string Count( std::size_t count, const std::string& one, const std::string& many )
{
    return std::to_string( count ) + " " + ( count == 1 ? one : many );
}

std::string CountGeometry( std::size_t vertices, std::size_t triangles )
{
    return Count( vertices, "vertex", "vertices" ) + ", " + Count( triangles, "triangle", "triangles" );
}

std::string DescribeSkeleton( const Ogre::Skeleton& skeleton )
{
    std::string out = Count( skeleton.getNumBones(), "bone", "bones" );
    for ( unsigned short i = 0; i < skeleton.getNumAnimations(); ++i )
        out += ( i == 0 ? "; animations: " : ", " ) + skeleton.getAnimation( i )->getName();
    return out;
}

/// One run: the scene and the files that it becomes.
class Converter
{
public:
    explicit Converter( const Options& options )
        : m_options( options )
        , m_scene( ReadScene( options.input ) )
    {
    }

    std::vector<WrittenFile> Run()
    {
        if ( std::ranges::all_of(
                 m_scene.meshes, []( const Fbx::Mesh& mesh ) { return mesh.indices.empty(); } ) )
            throw std::runtime_error( "it has no triangles" );
        Build( false, &Converter::BuildModel );
        if ( m_options.exportCollisions )
            Build( true, &Converter::BuildCollision );
        if ( m_written.empty() )
            throw std::runtime_error( "it has nothing of what was asked for" );
        std::error_code isNew;
        for ( const WrittenFile& file : m_written )
            if ( std::filesystem::equivalent( file.path, m_options.input, isNew ) )
                throw std::runtime_error( "it has the name of a file that it becomes" );
        const Uninterrupted uninterrupted;
        m_files.Write();
        return std::move( m_written );
    }

private:
    void Build( bool collisions, void ( Converter::*build )( std::uint32_t node, const std::string& file ) )
    {
        const std::vector<std::uint32_t> models = FindModels( m_scene, collisions );
        const std::vector<std::string> files = NameFiles( m_options.input, m_scene, models );
        for ( std::size_t i = 0; i < models.size(); ++i )
        {
            ShowProgress( "Building " + files[i] );
            try
            {
                ( this->*build )( models[i], files[i] );
            }
            catch ( const std::runtime_error& error )
            {
                throw std::runtime_error(
                    "its mesh \"" + m_scene.nodes[models[i]].name + "\" is unusable: " + error.what() );
            }
        }
    }

    void BuildModel( std::uint32_t node, const std::string& file )
    {
        const Vorl::OgreLock lock;
        const bool isSkinned = std::ranges::any_of( m_scene.nodes[node].meshes,
            [&]( std::uint32_t mesh ) { return !m_scene.meshes[mesh].influences.empty(); } );
        std::optional<Rig> rig;
        Ogre::SkeletonPtr skeleton;
        if ( isSkinned )
        {
            rig.emplace( m_scene, node, m_options.removeIdleBones );
            const std::string path = file + ".skeleton";
            skeleton = rig->MakeSkeleton( std::filesystem::path( path ).filename() );
            if ( m_options.exportSkeleton )
                Add( path, WriteSkeletonFile( *skeleton ), DescribeSkeleton( *skeleton ) );
        }
        if ( !m_options.exportMesh )
            return;
        const MeshBuilder builder(
            std::filesystem::path( file ).filename(), m_scene, node, rig ? &*rig : nullptr );
        const Ogre::MeshPtr mesh = builder.MakeOgreMesh( skeleton );
        std::size_t vertices = 0, triangles = 0;
        for ( const Ogre::SubMesh* subMesh : mesh->getSubMeshes() )
        {
            vertices += subMesh->vertexData->vertexCount;
            triangles += subMesh->indexData->indexCount / 3;
        }
        Add( file + ".mesh", WriteMeshFile( *mesh ), CountGeometry( vertices, triangles ) );
    }

    void BuildCollision( std::uint32_t node, const std::string& file )
    {
        const std::vector<char> cooked = CookCollision( m_scene, node );
        const auto mesh = physx::createTriangleMesh( cooked );
        Add( file + ".nxs", WriteCollisionFile( cooked ),
            CountGeometry( mesh->getVertices().size(), mesh->getTriangles().size() ) );
    }

    void Add( const std::string& path, Vorl::MemoryStream content, std::string description )
    {
        m_files.Add( path, std::move( content ) );
        m_written.push_back( { path, std::move( description ) } );
    }

    const Options& m_options;
    const PlacedScene m_scene;
    Vorl::OutputFiles m_files;
    std::vector<WrittenFile> m_written;
};

} // namespace

std::vector<WrittenFile> Convert( const Options& options )
{
    const auto fail = [&]( const std::string& reason )
    { throw std::runtime_error( "\"" + options.input + "\" cannot be converted: " + reason + "." ); };
    try
    {
        return Converter( options ).Run();
    }
    catch ( const std::bad_alloc& )
    {
        fail( "there is not enough memory" );
    }
    catch ( const std::exception& error )
    {
        fail( error.what() );
    }
    return {};
}

} // namespace MeshKiln

#include "ModelFiles.h"

#include <cstring>

#include <OgreDataStream.h>
#include <OgreMeshSerializer.h>
#include <OgreSkeletonSerializer.h>
#include <vorl/graphics/MeshFile.h>
#include <vorl/report/Report.h>

namespace MeshKiln
{

namespace
{

/// Lets the rendering library write into a stream of the engine.
class OgreStream : public Ogre::DataStream
{
public:
    explicit OgreStream( Vorl::MemoryStream& stream )
        : DataStream( WRITE )
        , m_stream( stream )
    {
    }

    std::size_t read( void* buffer, std::size_t count ) override
    {
        return std::size_t( m_stream.Read( buffer, std::int64_t( count ) ) );
    }

    std::size_t write( const void* buffer, std::size_t count ) override
    {
        return std::size_t( m_stream.Write( buffer, std::int64_t( count ) ) );
    }

    void skip( long count ) override { m_stream.Seek( count, Vorl::SeekOrigin::Current ); }

    void seek( std::size_t position ) override
    {
        m_stream.Seek( std::int64_t( position ), Vorl::SeekOrigin::Start );
    }

    std::size_t tell() const override { return std::size_t( m_stream.Tell() ); }

    bool eof() const override { return m_stream.Tell() == m_stream.GetSize(); }

    void close() override {}

private:
    Vorl::MemoryStream& m_stream;
};

} // namespace

Vorl::MemoryStream WriteMeshFile( const Ogre::Mesh& mesh )
{
    Vorl::MemoryStream out;
    Ogre::MeshSerializer().exportMesh( &mesh, std::make_shared<OgreStream>( out ), Ogre::MESH_VERSION_1_7 );
    char* key = out.GetData() + Vorl::MeshKeyOffset;
    VORL_ASSERT( std::string_view( key, std::strlen( Vorl::MeshKey ) ) == Vorl::LibraryMeshKey );
    std::memcpy( key, Vorl::MeshKey, std::strlen( Vorl::MeshKey ) );
    return out;
}

Vorl::MemoryStream WriteSkeletonFile( const Ogre::Skeleton& skeleton )
{
    Vorl::MemoryStream out;
    Ogre::SkeletonSerializer().exportSkeleton(
        &skeleton, std::make_shared<OgreStream>( out ), Ogre::SKELETON_VERSION_1_0 );
    return out;
}

Vorl::MemoryStream WriteCollisionFile( const std::vector<char>& cooked )
{
    Vorl::MemoryStream out;
    out.Write( "C", 1 );
    out.Write( cooked.data(), std::int64_t( cooked.size() ) );
    return out;
}

} // namespace MeshKiln

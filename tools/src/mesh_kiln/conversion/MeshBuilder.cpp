#include "MeshBuilder.h"

#include <cmath>
#include <functional>
#include <limits>
#include <stdexcept>

#include <OgreHardwareBufferManager.h>
#include <OgreMaterialManager.h>
#include <OgreMesh.h>
#include <OgreMeshManager.h>
#include <OgreRenderOperation.h>
#include <OgreSubMesh.h>

namespace MeshKiln
{

namespace
{

/// How the meshes of a node are brought into the scene.
struct MeshPlace
{
    MeshPlace( const PlacedScene& scene, std::uint32_t node )
        : points( scene.GetMeshPlace( node ) )
        , directions( points.linear() )
        , isMirrored( directions.determinant() < 0 )
        // The library's own limit gives up on what is scaled down by 0.01. Of what is pressed flat it returns the
        // cofactors, which differ from an inverse only in size.
        , normals( directions.Inverse( std::numeric_limits<Ogre::Real>::min() ).transpose() )
    {
    }

    Ogre::Affine3 points;
    Ogre::Matrix3 directions;
    bool isMirrored;
    Ogre::Matrix3 normals;
};

Fbx::Vector3 ToArray( const Ogre::Vector3& v )
{
    return { v.x, v.y, v.z };
}

/// The corners in the order that shows the front, which a mirrored place turns round.
std::array<std::uint32_t, 3> GetTriangle( const Fbx::Mesh& mesh, std::size_t first, const MeshPlace& place )
{
    const std::uint32_t* i = &mesh.indices[first];
    return place.isMirrored ? std::array{ i[0], i[2], i[1] } : std::array{ i[0], i[1], i[2] };
}

/// Puts vertices together from columns: positions, normals and so on.
class VertexWriter
{
public:
    template<class Value, class Convert>
    void Add( Ogre::VertexElementSemantic semantic, Ogre::VertexElementType type,
        const std::vector<Value>& values, Convert convert, unsigned short index = 0 )
    {
        if ( values.empty() )
            return;
        m_data->vertexCount = values.size();
        const std::size_t offset = m_size;
        m_size += m_data->vertexDeclaration->addElement( 0, offset, type, semantic, index ).getSize();
        m_columns.push_back(
            [&values, convert, offset]( char* vertices, std::size_t size )
            {
                for ( std::size_t i = 0; i < values.size(); ++i )
                {
                    const auto value = convert( values[i] );
                    std::memcpy( vertices + i * size + offset, &value, sizeof( value ) );
                }
            } );
    }

    std::unique_ptr<Ogre::VertexData> Finish()
    {
        const auto buffer = Ogre::HardwareBufferManager::getSingleton().createVertexBuffer(
            m_size, m_data->vertexCount, Ogre::HardwareBuffer::HBU_STATIC );
        const Ogre::HardwareBufferLockGuard lock( buffer, Ogre::HardwareBuffer::HBL_DISCARD );
        for ( const auto& write : m_columns )
            write( static_cast<char*>( lock.pData ), m_size );
        m_data->vertexBufferBinding->setBinding( 0, buffer );
        return std::move( m_data );
    }

private:
    std::unique_ptr<Ogre::VertexData> m_data = std::make_unique<Ogre::VertexData>();
    std::size_t m_size = 0;
    std::vector<std::function<void( char*, std::size_t )>> m_columns;
};

std::unique_ptr<Ogre::VertexData> MakeVertices( const Fbx::Mesh& mesh, const MeshPlace& place )
{
    VertexWriter writer;
    writer.Add( Ogre::VES_POSITION, Ogre::VET_FLOAT3, mesh.positions,
        [&]( const Fbx::Vector3& p ) { return ToArray( place.points * Ogre::Vector3( p.data() ) ); } );
    writer.Add( Ogre::VES_NORMAL, Ogre::VET_FLOAT3, mesh.normals,
        [&]( const Fbx::Vector3& n )
        { return ToArray( ( place.normals * Ogre::Vector3( n.data() ) ).normalisedCopy() ); } );
    writer.Add( Ogre::VES_TANGENT, Ogre::VET_FLOAT4, mesh.tangents,
        [&]( const Fbx::Vector4& t )
        {
            const Ogre::Vector3 turned = ( place.directions * Ogre::Vector3( t.data() ) ).normalisedCopy();
            return Fbx::Vector4{ turned.x, turned.y, turned.z, place.isMirrored ? -t[3] : t[3] };
        } );
    // The library's present type for colours is unknown to the engine; this one has the same bytes.
    writer.Add( Ogre::VES_DIFFUSE, Ogre::VET_COLOUR_ABGR, mesh.colours,
        []( const Fbx::Vector4& colour )
        {
            std::array<std::uint8_t, 4> out;
            for ( int i = 0; i < 4; ++i )
                out[i] = std::uint8_t( std::lround( std::clamp( colour[i], 0.0f, 1.0f ) * 255 ) );
            return out;
        } );
    for ( std::size_t i = 0; i < mesh.uvs.size(); ++i )
        // The file counts from the bottom of the picture, the engine from the top.
        writer.Add(
            Ogre::VES_TEXTURE_COORDINATES, Ogre::VET_FLOAT2, mesh.uvs[i],
            []( const Fbx::Vector2& uv ) {
                return Fbx::Vector2{ uv[0], 1 - uv[1] };
            },
            (unsigned short)( i ) );
    return writer.Finish();
}

std::unique_ptr<Ogre::IndexData> MakeIndices( const Fbx::Mesh& mesh, const MeshPlace& place )
{
    const auto fill = [&]<class Index>( Ogre::HardwareIndexBuffer::IndexType type, Index )
    {
        const auto buffer = Ogre::HardwareBufferManager::getSingleton().createIndexBuffer(
            type, mesh.indices.size(), Ogre::HardwareBuffer::HBU_STATIC );
        const Ogre::HardwareBufferLockGuard lock( buffer, Ogre::HardwareBuffer::HBL_DISCARD );
        Index* out = static_cast<Index*>( lock.pData );
        for ( std::size_t i = 0; i < mesh.indices.size(); i += 3 )
            for ( std::uint32_t index : GetTriangle( mesh, i, place ) )
                *out++ = Index( index );
        return buffer;
    };
    auto out = std::make_unique<Ogre::IndexData>();
    out->indexCount = mesh.indices.size();
    out->indexBuffer = mesh.positions.size() > std::numeric_limits<std::uint16_t>::max()
                           ? fill( Ogre::HardwareIndexBuffer::IT_32BIT, std::uint32_t() )
                           : fill( Ogre::HardwareIndexBuffer::IT_16BIT, std::uint16_t() );
    return out;
}

Vorl::Mesh::BoneAssignments MakeBoneAssignments( const Fbx::Mesh& mesh, std::uint32_t node, const Rig& rig )
{
    Vorl::Mesh::BoneAssignments out;
    out.reserve( mesh.influences.size() * 2 );
    const auto add = [&]( std::uint32_t vertex, std::uint32_t bone, float weight ) {
        out.push_back( { vertex, { vertex, rig.GetBoneIndex( bone ), weight } } );
    };
    for ( std::uint32_t vertex = 0; vertex < mesh.positions.size(); ++vertex )
    {
        if ( mesh.influences.empty() || mesh.influences[vertex][0].weight == 0 )
        {
            add( vertex, node, 1 );
            continue;
        }
        for ( const Fbx::Influence& influence : mesh.influences[vertex] )
            if ( influence.weight > 0 )
                add( vertex, influence.node, influence.weight );
    }
    return out;
}

Vorl::Math::Aabb GetBounds( const Vorl::Mesh::SubMesh& subMesh )
{
    const Ogre::VertexData& data = subMesh.GetVertexData();
    const auto buffer = data.vertexBufferBinding->getBuffer( 0 );
    const Ogre::HardwareBufferLockGuard lock( buffer, Ogre::HardwareBuffer::HBL_READ_ONLY );
    Vorl::Math::Vector3 min( std::numeric_limits<float>::max() ), max( -min );
    for ( std::size_t i = 0; i < data.vertexCount; ++i )
    {
        Vorl::Math::Vector3 position;
        std::memcpy(
            &position, static_cast<char*>( lock.pData ) + i * buffer->getVertexSize(), sizeof( position ) );
        min = Min( min, position );
        max = Max( max, position );
    }
    // What the file says may lead beyond the largest number.
    if ( !std::isfinite( ( max - min ).Length() ) )
        throw std::runtime_error( "it is too large" );
    return Vorl::Math::Aabb::FromCorners( min, max );
}

} // namespace

MeshBuilder::MeshBuilder(
    const std::string& name, const PlacedScene& scene, std::uint32_t node, const Rig* rig )
    : m_mesh( Vorl::Mesh::Create( name ) )
{
    const MeshPlace place( scene, node );
    Vorl::Math::Aabb bounds;
    m_boneAssignments.reserve( scene.nodes[node].meshes.size() );
    for ( std::uint32_t index : scene.nodes[node].meshes )
    {
        const Fbx::Mesh& source = scene.meshes[index];
        if ( source.indices.empty() )
            continue;
        Vorl::Mesh::SubMesh& subMesh = m_mesh->AddSubMesh();
        if ( !source.material.empty() )
            subMesh.SetMaterialName( source.material );
        subMesh.SetVertexData( MakeVertices( source, place ) );
        subMesh.SetIndexData( MakeIndices( source, place ) );
        if ( rig )
            subMesh.SetBoneAssignments(
                &m_boneAssignments.emplace_back( MakeBoneAssignments( source, node, *rig ) ) );
        bounds.Merge( GetBounds( subMesh ) );
    }
    m_mesh->SetBounds( bounds );
}

Ogre::MeshPtr MeshBuilder::MakeOgreMesh( Ogre::SkeletonPtr skeleton ) const
{
    const auto out = std::make_shared<Ogre::Mesh>(
        Ogre::MeshManager::getSingletonPtr(), m_mesh->GetName().c_str(), 0, "General", true );
    out->load(); // only then it frees its parts
    if ( skeleton )
        out->_notifySkeleton( skeleton );
    for ( std::uint32_t i = 0; i < m_mesh->GetSubMeshCount(); ++i )
    {
        const Vorl::Mesh::SubMesh& source = m_mesh->GetSubMesh( i );
        Ogre::SubMesh* subMesh = out->createSubMesh();
        // Only the name of a material that exists is stored.
        const Ogre::String material = source.GetMaterialName().c_str();
        Ogre::MaterialManager::getSingleton().createOrRetrieve( material, "General" );
        subMesh->setMaterialName( material, "General" );

        Ogre::RenderOperation operation;
        Vorl::GetSubMeshRenderOperation( source, operation );
        subMesh->operationType = operation.operationType;
        subMesh->useSharedVertices = false;
        // The library's sub-mesh deletes what it holds.
        subMesh->vertexData = operation.vertexData->clone( false );
        delete subMesh->indexData;
        subMesh->indexData = operation.indexData->clone( false );
        if ( const Vorl::Mesh::BoneAssignments* assignments = source.GetBoneAssignments() )
            for ( const auto& [vertex, assignment] : *assignments )
                subMesh->addBoneAssignment( assignment );
    }
    const Vorl::Math::Vector3 min = m_mesh->GetBounds().GetMin(), max = m_mesh->GetBounds().GetMax();
    const Ogre::AxisAlignedBox box( min.x, min.y, min.z, max.x, max.y, max.z );
    out->_setBounds( box, false );
    // Without a size, as when it was scaled down to nothing, the library writes no mesh.
    out->_setBoundingSphereRadius(
        std::max( Ogre::Math::boundingRadiusFromAABB( box ), std::numeric_limits<float>::min() ) );
    return out;
}

std::vector<char> CookCollision( const PlacedScene& scene, std::uint32_t node )
{
    const MeshPlace place( scene, node );
    std::vector<physx::PxVec3> points;
    std::vector<physx::PxTriangle> triangles;
    for ( std::uint32_t index : scene.nodes[node].meshes )
    {
        const Fbx::Mesh& mesh = scene.meshes[index];
        const std::uint32_t first = std::uint32_t( points.size() );
        for ( const Fbx::Vector3& position : mesh.positions )
        {
            const Ogre::Vector3 point = place.points * Ogre::Vector3( position.data() );
            points.push_back( { point.x, point.y, point.z } );
        }
        for ( std::size_t i = 0; i < mesh.indices.size(); i += 3 )
        {
            const auto [a, b, c] = GetTriangle( mesh, i, place );
            triangles.push_back( { first + a, first + b, first + c } );
        }
    }
    return physx::cookTriangleMesh( points, triangles );
}

} // namespace MeshKiln

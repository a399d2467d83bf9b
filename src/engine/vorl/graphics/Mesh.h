#pragma once

#include <memory>

#include <contrib/ogre/lock/OgreLock.h>
#include <vorl/base/SmallVector.h>
#include <vorl/math/Aabb.h>
#include <vorl/resource/Resource.h>

#include <OgreVertexBoneAssignment.h>

namespace Ogre
{
class AccelerationStructure;
class IndexData;
class RenderOperation;
class VertexData;
} // namespace Ogre

namespace Vorl
{

/// The engine's mesh: records that each hold the geometry of one material in the rendering library's form.
///
///     SharedPtr<Mesh> mesh = Mesh::Create( "rock" );
///     Mesh::SubMesh& part = mesh->AddSubMesh();
///     part.SetMaterialName( "stone" );
///     part.SetVertexData( std::move( vertices ) );
///
/// The rendering library's buffer manager must exist before the first record.
class Mesh : public SelfAware<Mesh, Resource>
{
public:
    /// By vertex, in rising order; a vertex may have several.
    using BoneAssignments = Vector<std::pair<std::uint64_t, Ogre::VertexBoneAssignment>>;

    class SubMesh
    {
    public:
        explicit SubMesh( Mesh& parent );
        SubMesh( SubMesh&& other ) noexcept;
        SubMesh& operator=( SubMesh&& other ) noexcept;
        ~SubMesh();

        const UtfString& GetMaterialName() const { return m_materialName; }

        void SetMaterialName( UtfStringView name ) { m_materialName = name; }

        /// Identifies the record: the hash of the mesh's name, "_" and the record's index.
        StringHash GetNameHash() const { return m_nameHash; }

        const Ogre::IndexData& GetIndexData() const { return *m_indexData; }

        void SetIndexData( std::unique_ptr<Ogre::IndexData> data );

        const Ogre::VertexData& GetVertexData() const { return *m_vertexData; }

        void SetVertexData( std::unique_ptr<Ogre::VertexData> data );

        /// Null for a record that no bones move.
        const BoneAssignments* GetBoneAssignments() const { return m_boneAssignments; }

        /// The list stays the caller's.
        void SetBoneAssignments( const BoneAssignments* list ) { m_boneAssignments = list; }

        /// For the indices that the vertices use for their bones, the bones' indices in the skeleton.
        Vector<std::uint16_t> blendIndexToBoneIndex;

        /// What rays are traced through; the render side makes it when it first needs it.
        mutable std::shared_ptr<Ogre::AccelerationStructure> accelerationStructure;

        Mesh& GetParent() const { return *m_parent; }

    private:
        friend void GetSubMeshRenderOperation( const SubMesh& subMesh, Ogre::RenderOperation& operation );

        UtfString m_materialName = "error";
        StringHash m_nameHash;
        OgrePtr<Ogre::IndexData> m_indexData;
        OgrePtr<Ogre::VertexData> m_vertexData;
        const BoneAssignments* m_boneAssignments = nullptr;
        Mesh* m_parent;
    };

    using SelfAware::SelfAware;

    static SharedPtr<Mesh> Create( UtfStringView name ) { return MakeShared<Mesh>( name ); }

    /// The new record stays where it is until the next one is added.
    SubMesh& AddSubMesh() { return m_subMeshes.emplace_back( *this ); }

    void RemoveSubMeshes() { m_subMeshes.clear(); }

    std::uint32_t GetSubMeshCount() const { return std::uint32_t( m_subMeshes.size() ); }

    SubMesh& GetSubMesh( std::uint32_t index ) { return m_subMeshes[index]; }

    const SubMesh& GetSubMesh( std::uint32_t index ) const { return m_subMeshes[index]; }

    const Math::Aabb& GetBounds() const { return m_bounds; }

    void SetBounds( const Math::Aabb& bounds ) { m_bounds = bounds; }

private:
    SmallVector<SubMesh, 1> m_subMeshes;
    Math::Aabb m_bounds;
};

/// Points a render operation of the rendering library to a record's geometry. Its other fields stay.
void GetSubMeshRenderOperation( const Mesh::SubMesh& subMesh, Ogre::RenderOperation& operation );

} // namespace Vorl

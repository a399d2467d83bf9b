#include <vorl/scene/MeshComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/graphics/ErrorMesh.h>
#include <vorl/material/Material.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/scene/MeshRenderable.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

/// Null, without a report, when there is none.
template<class T>
static SharedPtr<T> TryLoad( IdString name )
{
    const SharedPtr<Resource> resource =
        ResourceManager::Instance()->LoadResource( name.GetStringHash(), GetTypeHash<T>(), true );
    return resource && resource->IsLoaded() ? std::static_pointer_cast<T>( resource ) : nullptr;
}

Math::Aabb MeshComponent::GetLocalBounds() const
{
    return m_mesh ? m_mesh->GetBounds() : Math::Aabb();
}

void MeshComponent::SetMesh( IdString name )
{
    TakeMesh( name );
    LoadMaterials();
}

void MeshComponent::TakeMesh( IdString name )
{
    m_meshName = name;
    m_mesh = TryLoad<Mesh>( name );
    m_isMeshMissing = !m_mesh && name != IdString::Unregistered( cErrorMeshName );
    if ( m_isMeshMissing )
        Assert( Message( "Mesh ", name.GetString(), " is missing." ) );
    if ( !m_mesh )
        m_mesh = LoadErrorMesh();
    NameMaterialsOfMesh();
}

void MeshComponent::ResetSubMeshMaterials()
{
    NameMaterialsOfMesh();
    LoadMaterials();
}

void MeshComponent::NameMaterialsOfMesh()
{
    m_slots.clear();
    for ( std::uint32_t i = 0; m_mesh && i < m_mesh->GetSubMeshCount(); ++i )
        m_slots.push_back( { i, cDefaultSlot, IdString( m_mesh->GetSubMesh( i ).GetMaterialName() ) } );
}

void MeshComponent::SetMaterial( IdString materialId )
{
    VORL_ASSERT( !materialId.IsEmpty() );
    m_material = materialId;
    for ( std::uint32_t i = 0; m_mesh && i < m_mesh->GetSubMeshCount(); ++i )
        NameMaterial( i, cDefaultSlot, materialId );
    LoadMaterials();
}

void MeshComponent::SetSubMeshSlotMaterial( std::uint64_t subMesh, StringHash slot, IdString material )
{
    NameMaterial( subMesh, slot, material );
    LoadMaterials();
}

bool MeshComponent::HasSubMesh( std::uint64_t subMesh ) const
{
    // A mesh that is missing may have any number, and what is chosen for them is kept for when it is back.
    return m_mesh && subMesh < ( m_isMeshMissing ? UINT32_MAX : m_mesh->GetSubMeshCount() );
}

void MeshComponent::NameMaterial( std::uint64_t subMesh, StringHash slot, IdString material )
{
    if ( !HasSubMesh( subMesh ) )
        return Assert( Message( "Mesh ", m_meshName.GetString(), " has no sub-mesh ", subMesh, "." ) );

    const auto own = std::ranges::equal_range( m_slots, subMesh, {}, &Slot::subMesh );
    const Slot named{ std::uint32_t( subMesh ), slot, material };
    if ( const auto found = std::ranges::find( own, slot, &Slot::name ); found == own.end() )
        m_slots.insert( own.end(), named );
    else if ( found->materialName != material )
        *found = named;
}

void MeshComponent::LoadMaterials()
{
    SetDirty();
    bool isAnyUnnamed = m_mesh && m_slots.empty() && m_material.IsEmpty();
    for ( auto slot = m_slots.begin(); slot != m_slots.end(); ++slot )
    {
        if ( slot->material )
            continue;
        // One line for a name, however many sub-meshes have it.
        if ( const auto same =
                 std::ranges::find( m_slots.begin(), slot, slot->materialName, &Slot::materialName );
             same != slot )
            slot->material = same->material;
        else if ( slot->materialName.IsEmpty() )
            isAnyUnnamed = true;
        else if ( !( slot->material = TryLoad<Material>( slot->materialName ) ) )
            Assert( Message( "Error : Overriden Material is not exist! ", slot->materialName.GetString() ) );
        if ( !slot->material )
            slot->material = ResourceManager::Instance()->Load<Material>( Material::cErrorName );
    }
    if ( isAnyUnnamed )
        Assert( Message(
            "Error : There is no material declared in MeshComponent, mesh : ", m_meshName.GetString() ) );
}

IdString MeshComponent::GetSubMeshMaterial( std::uint64_t subMesh, StringHash slot ) const
{
    const auto own = std::ranges::equal_range( m_slots, subMesh, {}, &Slot::subMesh );
    const auto found = std::ranges::find( own, slot, &Slot::name );
    return found != own.end() ? found->materialName : IdString();
}

void MeshComponent::SetRenderGroup( std::uint8_t group )
{
    m_groupOverride = group;
    SetDirty();
}

bool MeshComponent::IsChosen( const Slot& slot ) const
{
    return slot.name != cDefaultSlot || slot.subMesh >= m_mesh->GetSubMeshCount() ||
           slot.materialName !=
               IdString::Unregistered( m_mesh->GetSubMesh( slot.subMesh ).GetMaterialName() );
}

void MeshComponent::ReloadMesh()
{
    SmallVector<Slot, 8> chosen;
    std::ranges::copy_if(
        m_slots, std::back_inserter( chosen ), [this]( const Slot& slot ) { return IsChosen( slot ); } );
    TakeMesh( m_meshName );
    for ( const Slot& slot : chosen )
        if ( HasSubMesh( slot.subMesh ) )
            NameMaterial( slot.subMesh, slot.name, slot.materialName );
    LoadMaterials();
}

void MeshComponent::MarkMaterialsDirty()
{
    for ( Slot& slot : m_slots )
    {
        if ( slot.material && slot.material->GetState() == ResourceState::Loaded &&
             slot.material->GetNameId() == slot.materialName )
            continue;
        // One that is still missing has been reported.
        const SharedPtr<Material> material = TryLoad<Material>( slot.materialName );
        slot.material = material ? material : TryLoad<Material>( Material::cErrorName );
        SetDirty();
    }
}

void MeshComponent::Synchronize()
{
    if ( !IsDirty() || !GetRenderable() )
        return;
    MeshRenderable& renderable = static_cast<MeshRenderable&>( *GetRenderable() );
    renderable.SetMesh( m_mesh );
    for ( const Slot& slot : m_slots )
        if ( SubMeshEntry* const entry = renderable.GetSubMeshEntry( slot.subMesh ); entry && slot.material )
        {
            entry->materials.push_back( slot.material );
            entry->renderQueueGroup = m_groupOverride.value_or( cDefaultRenderGroup );
        }
    SetDirty( false );
}

void MeshComponent::Unpack( const MeshDesc& description )
{
    TakeMesh( description.mesh );
    UnpackLook( description );
}

void MeshComponent::UnpackLook( const MeshDesc& description )
{
    SetCastShadows( description.flags & RF_CAST_SHADOWS );
    SetUserFlags( description.userFlags );
    if ( !description.material.IsEmpty() )
    {
        m_material = description.material;
        for ( Slot& slot : m_slots )
            slot.materialName = m_material;
    }
    for ( const MeshDesc::SubMesh& part : description.subMeshes )
    {
        const bool isThere = HasSubMesh( part.id );
        if ( !part.material.IsEmpty() || !isThere )
            NameMaterial( part.id, cDefaultSlot, part.material );
        if ( isThere )
            for ( const auto& [slot, material] : part.slotMaterials )
                NameMaterial( part.id, slot, material );
    }
    if ( description.renderGroup != cNoRenderGroup )
        SetRenderGroup( description.renderGroup );
    GetCustomParameters() = description.customParameters;
    LoadMaterials();
}

void MeshComponent::Pack( MeshDesc& description ) const
{
    description.mesh = m_meshName;
    description.flags = ( description.flags & ~RF_CAST_SHADOWS ) | ( m_flags & RF_CAST_SHADOWS );
    description.customParameters = GetCustomParameters();
    description.userFlags = GetUserFlags();
    if ( !m_material.IsEmpty() )
        description.material = m_material;
    description.renderGroup = m_groupOverride.value_or( description.renderGroup );

    // An entry for each slot, since a map would lose their order.
    description.subMeshes.clear();
    for ( const Slot& slot : m_slots )
    {
        const bool isAsUnpacked = slot.name == cDefaultSlot && !m_material.IsEmpty()
                                      ? slot.materialName == m_material
                                      : !IsChosen( slot );
        if ( isAsUnpacked )
            continue;
        Vector<MeshDesc::SubMesh>& parts = description.subMeshes;
        const bool fitsLast =
            !parts.empty() && parts.back().id == slot.subMesh && parts.back().slotMaterials.empty();
        MeshDesc::SubMesh& part = fitsLast ? parts.back() : parts.emplace_back();
        part.id = slot.subMesh;
        ( slot.name == cDefaultSlot ? part.material : part.slotMaterials[slot.name] ) = slot.materialName;
    }
}

bool MeshComponent::Serialize( SerializationArchive& archive, MeshComponent& component )
{
    MeshDesc description;
    if ( !archive.IsLoading() )
        component.Pack( description );
    if ( archive.Serialize( "desc", description ) && archive.IsLoading() )
    {
        if ( !description.mesh.IsEmpty() ) // else it has never had one
            component.TakeMesh( description.mesh );
        component.UnpackLook( description );
    }
    archive.Serialize( "flags", component.m_flags );
    archive.Serialize( "visibility_mask", component.m_visibilityMask );
    return true;
}

void MeshComponent::Describe( TypeBuilder<MeshComponent>& type )
{
    type.Serializer<&Serialize>().RestIsRunTime();
}

static const bool s_filed = FileComponents<DescribedComponentManager<MeshComponent, MeshDesc>>();

} // namespace Vorl

#include <vorl/scene/MeshComponent.h>

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/ShaderProgram.h>
#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/blueprint/IsNews.h>
#include <vorl/graphics/ErrorMesh.h>
#include <vorl/material/Material.h>
#include <vorl/resource/ResourcePlugin.h>
#include <vorl/scene/MeshRenderable.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

/// True the first time, and again after its file has come: what is missing is so for every entity.
template<class T>
static bool IsNewlyMissing( const ResourceHandle<T>& source )
{
    ResourcePlugin* const plugin = ResourceManager::Instance()->GetPlugin( GetTypeHash<T>() );
    return plugin && plugin->Await( source.GetName().GetStringHash(), true );
}

/// What is shown for a name.
static SharedPtr<Material> GetMaterialOrError( ResourceHandle<Material>& source )
{
    const SharedPtr<Material>& material = source.TryGet();
    return material ? material : ResourceManager::Instance()->Load<Material>( Material::cErrorName );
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
    m_source = ResourceHandle<Mesh>( name );
    m_mesh = m_source.TryGet();
    m_isMeshMissing = !m_mesh && name != IdString::Unregistered( cErrorMeshName );
    if ( m_isMeshMissing && IsNewlyMissing( m_source ) )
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
    for ( std::uint32_t i = 0; i < GetSubMeshCount(); ++i )
        m_slots.push_back( { i, cDefaultSlot,
            ResourceHandle<Material>( IdString( m_mesh->GetSubMesh( i ).GetMaterialName() ) ) } );
}

std::uint32_t MeshComponent::GetSubMeshCount() const
{
    return m_mesh ? std::uint32_t( m_mesh->GetSubMeshCount() ) : 0;
}

void MeshComponent::SetMaterial( IdString materialId )
{
    VORL_ASSERT( !materialId.IsEmpty() );
    m_material = materialId;
    for ( std::uint32_t i = 0; i < GetSubMeshCount(); ++i )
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
    return m_mesh && subMesh < ( m_isMeshMissing ? UINT32_MAX : GetSubMeshCount() );
}

void MeshComponent::NameMaterial( std::uint64_t subMesh, StringHash slot, IdString material )
{
    if ( !HasSubMesh( subMesh ) )
        return Assert( Message( "Mesh ", GetMeshName().GetString(), " has no sub-mesh ", subMesh, "." ) );

    const auto own = std::ranges::equal_range( m_slots, subMesh, {}, &Slot::subMesh );
    const Slot named{ std::uint32_t( subMesh ), slot, ResourceHandle<Material>( material ) };
    if ( const auto found = std::ranges::find( own, slot, &Slot::name ); found == own.end() )
        m_slots.insert( own.end(), named );
    else if ( found->GetMaterialName() != material )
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
        const IdString name = slot->GetMaterialName();
        if ( const auto same = std::ranges::find( m_slots.begin(), slot, name, &Slot::GetMaterialName );
             same != slot )
            slot->material = same->material;
        else if ( name.IsEmpty() )
            isAnyUnnamed = true;
        else if ( !slot->source.TryGet() && IsNewlyMissing( slot->source ) )
            Assert( Message( "Error : Overriden Material is not exist! ", name.GetString() ) );
        if ( !slot->material )
            slot->material = GetMaterialOrError( slot->source );
    }
    if ( isAnyUnnamed )
        Assert( Message(
            "Error : There is no material declared in MeshComponent, mesh : ", GetMeshName().GetString() ) );
}

IdString MeshComponent::GetSubMeshMaterial( std::uint64_t subMesh, StringHash slot ) const
{
    const auto own = std::ranges::equal_range( m_slots, subMesh, {}, &Slot::subMesh );
    const auto found = std::ranges::find( own, slot, &Slot::name );
    return found != own.end() ? found->GetMaterialName() : IdString();
}

void MeshComponent::SetRenderGroup( std::uint8_t group )
{
    m_groupOverride = group;
    SetDirty();
}

bool MeshComponent::IsChosen( const Slot& slot ) const
{
    return slot.name != cDefaultSlot || slot.subMesh >= GetSubMeshCount() ||
           slot.GetMaterialName() !=
               IdString::Unregistered( m_mesh->GetSubMesh( slot.subMesh ).GetMaterialName() );
}

void MeshComponent::RefreshMesh()
{
    if ( const SharedPtr<Mesh>& latest = m_source.TryGet(); !latest || latest == m_mesh )
        return;
    const bool hasOneForAll = std::ranges::any_of( m_slots, [this]( const Slot& slot )
        { return slot.name == cDefaultSlot && slot.GetMaterialName() == m_material; } );
    const std::uint32_t formerCount = GetSubMeshCount();
    SmallVector<Slot, 8> chosen;
    std::ranges::copy_if(
        m_slots, std::back_inserter( chosen ), [this]( const Slot& slot ) { return IsChosen( slot ); } );
    TakeMesh( GetMeshName() );
    if ( hasOneForAll && !m_material.IsEmpty() )
        for ( std::uint32_t added = formerCount; added < GetSubMeshCount(); ++added )
            NameMaterial( added, cDefaultSlot, m_material );
    for ( const Slot& slot : chosen )
        if ( HasSubMesh( slot.subMesh ) )
            NameMaterial( slot.subMesh, slot.name, slot.GetMaterialName() );
    LoadMaterials();
}

void MeshComponent::RefreshMaterials()
{
    for ( Slot& slot : m_slots )
        if ( SharedPtr<Material> latest = GetMaterialOrError( slot.source ); latest != slot.material )
        {
            slot.material = std::move( latest );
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

static bool HasConstant( const Material& material, IdString name )
{
    for ( const PassRecord* const pass : material.GetPasses() )
        for ( const ProgramSlot& program : pass->slots )
            if ( program.parameters.GetLayout().Find( name.GetStringHash() ) ||
                 program.parameters.GetInstancedConstant().name == name )
                return true;
    return false;
}

/// Compilers drop what a program does not use. One that has not been compiled may use anything, and so may what the
/// error material stands in for.
static bool MayHaveConstant( const Material& material, IdString name )
{
    if ( material.GetNameId() == IdString::Unregistered( Material::cErrorName ) )
        return true;
    for ( const PassRecord* const pass : material.GetPasses() )
        for ( const ProgramSlot& program : pass->slots )
            if ( program.shader ? program.shader->mentions( name.GetString() ) : bool( program.program ) )
                return true;
    return false;
}

/// Of those that a blueprint sets for an entity alone.
template<class Slots>
static void TellOfUnknownConstants(
    const RenderableCustomParameters& parameters, const Slots& slots, IdString mesh )
{
    const auto isIn = [&]( auto has, IdString name )
    {
        return std::ranges::any_of(
            slots, [&]( const auto& slot ) { return slot.material && has( *slot.material, name ); } );
    };
    for ( const auto& [key, place] : parameters.GetPlacements() )
        if ( !isIn( HasConstant, key.name ) )
            if ( const Message text(
                     "`", key.name.GetString(), "` means nothing to the programs of ", mesh.GetString() );
                 IsNews( text.View() ) && !isIn( MayHaveConstant, key.name ) )
                LogWithLocation( text );
}

void MeshComponent::Unpack( const MeshDesc& description )
{
    TakeMesh( description.mesh );
    UnpackLook( description );
    TellOfUnknownConstants( description.customParameters, m_slots, GetMeshName() );
}

void MeshComponent::UnpackLook( const MeshDesc& description )
{
    SetCastShadows( description.flags & RF_CAST_SHADOWS );
    SetUserFlags( description.userFlags );
    if ( !description.material.IsEmpty() )
    {
        m_material = description.material;
        for ( Slot& slot : m_slots )
            slot.source = ResourceHandle<Material>( m_material );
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
    description.mesh = GetMeshName();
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
                                      ? slot.GetMaterialName() == m_material
                                      : !IsChosen( slot );
        if ( isAsUnpacked )
            continue;
        Vector<MeshDesc::SubMesh>& parts = description.subMeshes;
        const bool fitsLast =
            !parts.empty() && parts.back().id == slot.subMesh && parts.back().slotMaterials.empty();
        MeshDesc::SubMesh& part = fitsLast ? parts.back() : parts.emplace_back();
        part.id = slot.subMesh;
        ( slot.name == cDefaultSlot ? part.material : part.slotMaterials[slot.name] ) =
            slot.GetMaterialName();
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

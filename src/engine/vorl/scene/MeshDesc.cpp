#include <vorl/scene/MeshDesc.h>

#include <algorithm>

#include <vorl/graphics/Mesh.h>
#include <vorl/material/Material.h>
#include <vorl/reflection/Attribute.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/scene/UserRenderableFlagIds.h>

namespace Vorl
{

namespace
{

template<class ResourceType>
void NameOf( FieldBuilder<IdString> field )
{
    field.Serializer<&SerializeResourceName<ResourceType, IdString>>();
    field.Attribute<ItemsSourceAttribute>( GetTypeHash<ResourceType>() );
}

IdString GetSubMeshMaterial( const MeshDesc& description, std::uint64_t id )
{
    const auto found = std::ranges::find( description.subMeshes, id, &MeshDesc::SubMesh::id );
    return found != description.subMeshes.end() ? found->material : IdString();
}

/// By mesh, materials and flags: what things must share to be drawn together.
int Compare( const MeshDesc& left, const MeshDesc& right )
{
    const auto order = []( IdString a, IdString b ) { return a < b ? -1 : 1; };
    if ( left.mesh != right.mesh )
        return order( left.mesh, right.mesh );
    if ( left.material != right.material )
        return order( left.material, right.material );
    for ( std::uint64_t id = 0; id < std::max( left.subMeshes.size(), right.subMeshes.size() ); ++id )
        if ( const IdString a = GetSubMeshMaterial( left, id ), b = GetSubMeshMaterial( right, id ); a != b )
            return order( a, b );
    return int( std::clamp<std::int64_t>( std::int64_t( left.flags ) - right.flags, INT32_MIN, INT32_MAX ) );
}

} // namespace

void MeshDesc::SubMesh::Describe( TypeBuilder<SubMesh>& type )
{
    type.Field( "id", &SubMesh::id )
        .Attribute<DescriptionAttribute>( "place of the part in the mesh, from 0" );
    NameOf<Material>( type.Field( "material", &SubMesh::material ) );
    type.Field( "slot_material_map", &SubMesh::slotMaterials );
}

void MeshDesc::Describe( TypeBuilder<MeshDesc>& type )
{
    Explain( type, "Models keep the unit of their scenes. One in centimetres is scaled by a hundredth, best "
                   "in a child of its own: what hangs under a scaled entity is scaled too." );
    type.Field( "renderable_custom_parameters", &MeshDesc::customParameters )
        .Attribute<DescriptionAttribute>( "constants of its programs, for this entity alone" );
    NameOf<Mesh>( type.Field( "mesh", &MeshDesc::mesh ) );
    NameOf<Material>( type.Field( "material", &MeshDesc::material )
                          .Attribute<DescriptionAttribute>( "for all parts, in place of the mesh's own" ) );
    type.Field( "flags", &MeshDesc::flags )
        .Attribute<EnumMaskAttribute>( Vector<EnumEntry>{
            { "Visible", int( RF_VISIBLE ) }, { "CastShadows", int( RF_CAST_SHADOWS ) } } );
    type.Field( "user_flags", &MeshDesc::userFlags ).Serializer<&UserFlagsSerializer>();
    type.Field( "render_group", &MeshDesc::renderGroup )
        .Attribute<DescriptionAttribute>( "the lower are drawn first; 255 leaves it to the material" );
    type.Field( "SubMeshes", &MeshDesc::subMeshes )
        .Attribute<DescriptionAttribute>( "materials for single parts of the mesh" );
    type.Compare<&Compare>();
}

static const bool s_filed = FileTypes<MeshDesc::SubMesh, MeshDesc>();

} // namespace Vorl

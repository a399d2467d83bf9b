#include <vorl/physics/CharacterControllerDesc.h>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/PhysicsMaterials.h>
#include <vorl/reflection/Explain.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static const ValueNames cTypeNames{ .rows = { { "capsule", CharacterControllerDesc::CAPSULE } },
    .otherName = "cube",
    .otherValue = CharacterControllerDesc::BOX };

static bool SerializeControllerType( SerializationArchive& archive, std::uint32_t& type, const char* name )
{
    const bool isThere = !archive.IsLoading() || !archive.IsText() || archive.HasValue( name );
    std::uint32_t read = type;
    ByName<cTypeNames>()( archive, read, name );
    if ( isThere ) // a missing word is no unknown one, which stands for a box
        type = read;
    return true;
}

void CharacterControllerDesc::Describe( TypeBuilder<CharacterControllerDesc>& type )
{
    Explain( type, "The body of somebody who walks, steered by the game." );
    using Desc = CharacterControllerDesc;
    constexpr int cSpatial = 5;
    const auto field =
        [&]( const char* name, auto member, const char* description, const char* category = nullptr )
    {
        auto builder = type.Field( name, member );
        if ( category )
            builder.template Attribute<CategoryAttribute>( category );
        return builder.template Attribute<DescriptionAttribute>( description );
    };
    field( "height", &Desc::height,
        "The height is the distance between the two sphere centers at the end of the capsule.", "Capsule" );
    field( "radius", &Desc::radius, "Sphere on top and bottom radius.", "Capsule" );
    field( "climb_mode", &Desc::climb_mode, "Climb mode", "Capsule" );
    field( "size", &Desc::size, "Side extent", "Box" ).Attribute<SemanticAttribute>( cSpatial );
    field( "type", &Desc::type, "Type of controller. Possible values: 0 - Capsule, 1 - Box" )
        .Serializer<&SerializeControllerType>();
    type.Field( "feet_mode", &Desc::feet_mode );
    field( "slope_limit", &Desc::slope_limit,
        "The maximum slope which the character can walk up. In general it is desirable to limit where the "
        "character can walk, in particular it is unrealistic for the character to be able to climb arbitary "
        "slopes. The limit is expressed as the cosine of desired limit angle. A value of 0 disables this "
        "feature." );
    field( "invisible_wall_height", &Desc::invisible_wall_height,
        "Height of invisible walls created around non-walkable triangles." );
    field( "max_jump_height", &Desc::max_jump_height, "Maximum height a jumping character can reach." );
    field( "contact_offset", &Desc::contact_offset, "The contact offset used by the controller." );
    field( "step_offset", &Desc::step_offset,
        "Defines the maximum height of an obstacle which the character can climb." );
    field( "density", &Desc::density, "Density of underlying kinematic actor." );
    field( "scale_coeff", &Desc::scale_coeff, "Scale coefficient for underlying kinematic actor." );
    field( "volume_growth", &Desc::volume_growth, "Cached volume growth." );
    field( "non_walkable_mode", &Desc::non_walkable_mode,
        "The non-walkable mode controls if a character controller slides or not on a non-walkable part." );
    field( "physics_material", &Desc::physics_material,
        "The material for the actor associated with the controller." )
        .Serializer<&SerializePhysicsMaterial>();
    type.Field( "group_id", &Desc::group_id )
        .Serializer<&SerializePhysicsGroupId>()
        .Attribute<DescriptionAttribute>( "a group of `scripts/collision_matrix.kvp`" );
    type.Field( "collide_mask", &Desc::collide_mask )
        .Serializer<&SerializeCollideMask>()
        .Attribute<DescriptionAttribute>( "the groups that stop it; by default the first eight of "
                                          "`scripts/collision_matrix.kvp`" );
    type.Field( "gravity_affected", &Desc::gravity_affected );
    type.Field( "position", &Desc::position );
}

static const bool s_filed = FileTypes<CharacterControllerDesc>();

} // namespace Vorl

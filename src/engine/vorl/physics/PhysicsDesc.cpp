#include <vorl/physics/PhysicsDesc.h>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/PhysicsMaterials.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/AfterLoading.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static const ValueNames cKindNames{
    .rows = { { "dynamic", PhysicsObjectDesc::DYNAMIC }, { "static", PhysicsObjectDesc::STATIC },
        { "kinematic", PhysicsObjectDesc::KINEMATIC } },
    .otherName = "unknown",
    .key = "type" };

static bool SerializeCreateFlags( SerializationArchive& archive, std::uint8_t& flags, const char* name )
{
    std::uint8_t kind = GetPhysicsKind( flags );
    return ByName<cKindNames>()( archive, archive.IsLoading() ? flags : kind, name );
}

void PhysicsObjectDesc::Describe( TypeBuilder<PhysicsObjectDesc>& type )
{
    using Desc = PhysicsObjectDesc;
    Explain( type, "A body. Without a `type` it is static." );
    type.Field( "group_id", &Desc::group_id )
        .Serializer<&SerializePhysicsGroupId>()
        .Attribute<DescriptionAttribute>(
            "a group of `scripts/collision_matrix.kvp`, `world` or `world_blocker`" );
    type.Field( "create_flags", &Desc::create_flags ).Serializer<&SerializeCreateFlags>();
    type.Field( "physics_material", &Desc::physics_material )
        .Serializer<&SerializePhysicsMaterial>()
        .Attribute<DescriptionAttribute>( "a name from `scripts/physics_materials.kvp`" );
    type.Field( "Shapes", &Desc::Shapes );
    type.Field( "initial_force", &Desc::initial_force )
        .Attribute<DescriptionAttribute>( "an impulse when it appears" );
    type.Field( "density", &Desc::density )
        .Attribute<DescriptionAttribute>( "above 0 it counts in place of the mass" );
    type.Field( "mass", &Desc::mass );
    type.Field( "associated_bone", &Desc::associated_bone )
        .Attribute<DescriptionAttribute>( "makes it follow that bone" );
    type.Field( "contact_offset", &Desc::contact_offset );
    type.Field( "rest_offset", &Desc::rest_offset );
    type.Field( "linear_damping", &Desc::linear_damping );
    type.Field( "angular_damping", &Desc::angular_damping );
    type.Field( "sleep_threshold", &Desc::sleep_threshold )
        .Attribute<DescriptionAttribute>( "half the square of the speed below which it comes to rest, also "
                                          "in mid-air; 0 is the usual one" );
    type.Field( "min_velocity_iteration_count", &Desc::min_velocity_iteration_count );
    type.Field( "min_position_iteration_count", &Desc::min_position_iteration_count );
    type.Field( "dominance", &Desc::dominance );
    type.Field( "linear_velocity", &Desc::linear_velocity )
        .Attribute<DescriptionAttribute>( "along the world's axes, however the entity is turned" );
    type.Field( "angular_velocity", &Desc::angular_velocity );
    type.Field( "inertia", &Desc::inertia ).Attribute<DescriptionAttribute>( "0 follows from the shapes" );
}

/// Told where the file is known.
static void TellOfMissingBodies( const PhysicsDesc& description )
{
    for ( const PhysicsObjectDesc& object : description.objects )
    {
        if ( object.Shapes.empty() )
            LogWithLocation( "A PhysicsObjectDesc without `Shapes` is no body" );
        for ( const SharedPtr<const PhysicsShape>& shape : object.Shapes )
            if ( shape && !HasRoom( *shape ) )
                LogWithLocation( Message( "A ", shape->GetTypeName(),
                    " of a PhysicsObjectDesc is no part of its body: it needs sizes above 0" ) );
    }
}

void PhysicsDesc::Describe( TypeBuilder<PhysicsDesc>& type )
{
    Explain( type, "What others meet, see and shoot at." );
    type.Field( "objects", &PhysicsDesc::objects );
    type.Serializer<&SerializeFieldsAndThen<PhysicsDesc, &TellOfMissingBodies>>();
}

static const bool s_filed = FileTypes<PhysicsObjectDesc, PhysicsDesc>();

} // namespace Vorl

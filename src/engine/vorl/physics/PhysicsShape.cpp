#include <vorl/physics/PhysicsShape.h>

#include <algorithm>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/physx/PhysxMesh.h>
#include <vorl/reflection/Explain.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static bool SerializeShapeFlags( SerializationArchive& archive, std::uint8_t& flags, const char* name )
{
    return SerializeText(
        archive, name, [&] { return flags & PhysicsShape::cTrigger ? "trigger" : ""; },
        [&]( UtfStringView text )
        {
            if ( text.empty() )
                return;
            flags = text == "trigger" ? PhysicsShape::cTrigger : 0;
            if ( !flags )
                LogWithLocation( Message( "`", text, "` means nothing as `flags`" ) );
        } );
}

void PhysicsShape::Describe( TypeBuilder<PhysicsShape>& type )
{
    Explain( type, "A piece of a body or of a trigger. Its sizes grow with the scale of the entity." );
    type.Field( "type", &PhysicsShape::type ).Attribute<StateAttribute>();
    type.Field( "group_id", &PhysicsShape::group_id )
        .Serializer<&SerializePhysicsGroupId>()
        .Attribute<DescriptionAttribute>( "in place of the body's" );
    type.Field( "flags", &PhysicsShape::flags )
        .Serializer<&SerializeShapeFlags>()
        .Attribute<DescriptionAttribute>( "`trigger` lets everybody pass through" );
    type.Field( "position", &PhysicsShape::position );
    type.Field( "orientation", &PhysicsShape::orientation );
}

void PhysicsBoxShape::Describe( TypeBuilder<PhysicsBoxShape>& type )
{
    type.Base<PhysicsShape>();
    type.Field( "x", &PhysicsBoxShape::x ).Attribute<DescriptionAttribute>( "whole length" );
    type.Field( "y", &PhysicsBoxShape::y ).Attribute<DescriptionAttribute>( "whole height" );
    type.Field( "z", &PhysicsBoxShape::z ).Attribute<DescriptionAttribute>( "whole width" );
}

void PhysicsPlaneShape::Describe( TypeBuilder<PhysicsPlaneShape>& type )
{
    Explain( type, "It faces X, and all behind it is solid." );
    type.Base<PhysicsShape>();
}

void PhysicsSphereShape::Describe( TypeBuilder<PhysicsSphereShape>& type )
{
    type.Base<PhysicsShape>();
    type.Field( "r", &PhysicsSphereShape::r ).Attribute<DescriptionAttribute>( "radius" );
}

void PhysicsMeshShape::Describe( TypeBuilder<PhysicsMeshShape>& type )
{
    type.Base<PhysicsShape>();
    type.Field( "mesh", &PhysicsMeshShape::mesh ).Serializer<&SerializeResourceName<PhysxMesh, IdString>>();
}

void PhysicsHeightFieldShape::Describe( TypeBuilder<PhysicsHeightFieldShape>& type )
{
    type.Base<PhysicsShape>();
    type.Field( "mesh", &PhysicsHeightFieldShape::mesh )
        .Serializer<&SerializeResourceName<PhysxMesh, IdString>>();
    type.Field( "scale", &PhysicsHeightFieldShape::scale );
}

void PhysicsCapsuleShape::Describe( TypeBuilder<PhysicsCapsuleShape>& type )
{
    Explain( type, "It lies along X." );
    type.Base<PhysicsShape>();
    type.Field( "r", &PhysicsCapsuleShape::r ).Attribute<DescriptionAttribute>( "radius" );
    type.Field( "half_height", &PhysicsCapsuleShape::half_height )
        .Attribute<DescriptionAttribute>( "from the middle to the centre of a cap" );
}

bool HasRoom( const PhysicsShape& shape )
{
    if ( const auto* const box = shape.As<PhysicsBoxShape>() )
        return std::min( { box->x, box->y, box->z } ) > 0;
    if ( const auto* const sphere = shape.As<PhysicsSphereShape>() )
        return sphere->r > 0;
    const auto* const capsule = shape.As<PhysicsCapsuleShape>();
    return !capsule || std::min( capsule->r, capsule->half_height ) > 0;
}

static const bool s_filed = FileTypes<PhysicsShape, PhysicsBoxShape, PhysicsPlaneShape, PhysicsSphereShape,
    PhysicsMeshShape, PhysicsHeightFieldShape, PhysicsCapsuleShape>();

} // namespace Vorl

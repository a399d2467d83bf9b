#include <vorl/physics/PhysicsShape.h>

#include <vorl/physics/PhysicsGroupIds.h>
#include <vorl/physics/physx/PhysxMesh.h>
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
            if ( !text.empty() )
                flags = text == "trigger" ? PhysicsShape::cTrigger : 0;
        } );
}

void PhysicsShape::Describe( TypeBuilder<PhysicsShape>& type )
{
    type.Field( "type", &PhysicsShape::type );
    type.Field( "group_id", &PhysicsShape::group_id ).Serializer<&SerializePhysicsGroupId>();
    type.Field( "flags", &PhysicsShape::flags ).Serializer<&SerializeShapeFlags>();
    type.Field( "position", &PhysicsShape::position );
    type.Field( "orientation", &PhysicsShape::orientation );
}

void PhysicsBoxShape::Describe( TypeBuilder<PhysicsBoxShape>& type )
{
    type.Base<PhysicsShape>();
    type.Field( "x", &PhysicsBoxShape::x );
    type.Field( "y", &PhysicsBoxShape::y );
    type.Field( "z", &PhysicsBoxShape::z );
}

void PhysicsPlaneShape::Describe( TypeBuilder<PhysicsPlaneShape>& type )
{
    type.Base<PhysicsShape>();
}

void PhysicsSphereShape::Describe( TypeBuilder<PhysicsSphereShape>& type )
{
    type.Base<PhysicsShape>();
    type.Field( "r", &PhysicsSphereShape::r );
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
    type.Base<PhysicsShape>();
    type.Field( "r", &PhysicsCapsuleShape::r );
    type.Field( "half_height", &PhysicsCapsuleShape::half_height );
}

static const bool s_filed = FileTypes<PhysicsShape, PhysicsBoxShape, PhysicsPlaneShape, PhysicsSphereShape,
    PhysicsMeshShape, PhysicsHeightFieldShape, PhysicsCapsuleShape>();

} // namespace Vorl

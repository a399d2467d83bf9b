#include <vorl/physics/physx/PhysxUtils.h>

#include <platform/physx/PxScene.h>
#include <vorl/physics/PhysicsShape.h>
#include <vorl/physics/physx/PhysxMesh.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

using namespace physx;

Entity PhysicsQueryHit::GetEntity() const
{
    return actor ? Entity( std::uint32_t( reinterpret_cast<std::uintptr_t>( actor->userData ) ) ) : Entity();
}

PhysicsQueryHit FromPx( const PxQueryHit& hit )
{
    return { hit.actor, hit.actor->getScene()->userData, FromPx( hit.position ), FromPx( hit.normal ),
        hit.distance };
}

static SharedPtr<PhysxMesh> LoadMesh( IdString name )
{
    return ResourceManager::Instance()->LoadOnce<PhysxMesh>( name );
}

static Optional<PxGeometryHolder> Convert( const PhysicsMeshShape& shape )
{
    const SharedPtr<PhysxMesh> mesh = LoadMesh( shape.mesh );
    if ( !mesh )
        return {};
    if ( mesh->GetMeshType() != PhysxMesh::MT_HEIGHTFIELD )
        return mesh->GetGeometry();
    Assert( Message( "A PhysicsMeshShape names the height field `", shape.mesh.GetString(), "`" ) );
    return {};
}

static Optional<PxGeometryHolder> Convert( const PhysicsHeightFieldShape& shape )
{
    const SharedPtr<PhysxMesh> mesh = LoadMesh( shape.mesh );
    if ( !mesh )
        return {};
    // This scale is a size, which mirrors nothing: a negative one is as wrong as 0.
    if ( mesh->GetMeshType() == PhysxMesh::MT_HEIGHTFIELD )
        return mesh->GetGeometry().scaled( ToPx( shape.scale ).maximum( {} ) );
    Assert( Message(
        "A PhysicsHeightFieldShape names `", shape.mesh.GetString(), "`, which is no height field" ) );
    return {};
}

static Optional<PxGeometryHolder> Convert( const PhysicsShape& shape )
{
    if ( const auto* box = shape.As<PhysicsBoxShape>() )
        return PxBoxGeometry{ PxVec3{ box->x, box->y, box->z } / 2 };
    if ( const auto* sphere = shape.As<PhysicsSphereShape>() )
        return PxSphereGeometry{ sphere->r };
    if ( const auto* capsule = shape.As<PhysicsCapsuleShape>() )
        return PxCapsuleGeometry{ capsule->r, capsule->half_height };
    if ( shape.As<PhysicsPlaneShape>() )
        return PxPlaneGeometry();
    if ( const auto* mesh = shape.As<PhysicsMeshShape>() )
        return Convert( *mesh );
    if ( const auto* field = shape.As<PhysicsHeightFieldShape>() )
        return Convert( *field );
    return {};
}

static bool CheckSizes( const PxGeometryHolder& geometry, const PhysicsShape& shape )
{
    if ( geometry.isValid() )
        return true;
    Assert( Message(
        "A ", shape.GetTypeName(), " is left out: its sizes and scales have to be finite and above 0" ) );
    return false;
}

Optional<PxGeometryHolder> ToPxGeometry( const PhysicsShape& shape )
{
    Optional<PxGeometryHolder> geometry = Convert( shape );
    return geometry && CheckSizes( *geometry, shape ) ? std::move( geometry ) : std::nullopt;
}

Optional<PxShapeDesc> ToPxShape( const PhysicsShape& shape, const Math::Vector3& bodyScale )
{
    const Optional<PxGeometryHolder> geometry = ToPxGeometry( shape );
    if ( !geometry )
        return {};
    const PxVec3 scale = ToPx( bodyScale );
    PxTransform pose = ToPx( shape.position * bodyScale, shape.orientation );
    PxVec3 stretch;
    for ( int axis = 0; axis < 3; ++axis )
    {
        PxVec3 unit;
        unit[axis] = 1;
        stretch[axis] = std::copysign( pose.q.rotate( unit ).multiply( scale ).magnitude(), scale[axis] );
    }
    // A mirror goes into the geometry, and turns the rotation round. A plane has no room for it, and is turned instead.
    pose = ToPx( shape.position * bodyScale, Math::Mirror( shape.orientation, bodyScale ) );
    if ( geometry->getType() == PxGeometryType::ePLANE && scale.x < 0 )
        pose.q = pose.q * PxQuat{ 0, 1, 0, 0 };

    PxShapeDesc desc{ .geometry = geometry->scaled( stretch ),
        .localPose = pose,
        .isTrigger = bool( shape.flags & PhysicsShape::cTrigger ) };
    return CheckSizes( desc.geometry, shape ) ? Optional<PxShapeDesc>( std::move( desc ) ) : std::nullopt;
}

} // namespace Vorl

#include "PxGeometry.h"

#include "PxConvexMesh.h"
#include "PxHeightField.h"

namespace physx
{

namespace
{

bool AreSizes( const PxVec3& sizes )
{
    return sizes.isFinite() && sizes.minElement() > 0;
}

} // namespace

bool PxGeometryHolder::isValid() const
{
    return visit(
        []( const PxSphereGeometry& sphere ) {
            return AreSizes( { sphere.radius, 1, 1 } );
        },
        []( const PxPlaneGeometry& ) { return true; },
        []( const PxCapsuleGeometry& capsule ) {
            return AreSizes( { capsule.radius, capsule.halfHeight, 1 } );
        },
        []( const PxBoxGeometry& box ) { return AreSizes( box.halfExtents ); },
        []( const auto& cooked ) { return cooked.mesh && AreSizes( cooked.scale.abs() ); } );
}

bool PxGeometryHolder::isConvex() const
{
    return getType() != PxGeometryType::ePLANE && getType() < PxGeometryType::eTRIANGLEMESH;
}

PxBounds3 PxGeometryHolder::getBounds( const PxTransform& pose ) const
{
    const auto around = [&]( const PxVec3& extents ) { return PxBounds3::centerExtents( pose.p, extents ); };
    return visit( [&]( const PxSphereGeometry& sphere ) { return around( {} ).fattened( sphere.radius ); },
        [&]( const PxPlaneGeometry& ) { return around( {} ).fattened( PxMaxExtent ); },
        [&]( const PxCapsuleGeometry& capsule ) {
            return around( pose.q.rotate( { capsule.halfHeight, 0, 0 } ).abs() ).fattened( capsule.radius );
        },
        [&]( const PxBoxGeometry& box )
        { return PxBounds3::centerExtents( {}, box.halfExtents ).transformed( pose ); },
        [&]( const auto& cooked )
        { return cooked.mesh->getLocalBounds().scaled( cooked.scale ).transformed( pose ); } );
}

PxGeometryHolder PxGeometryHolder::scaled( const PxVec3& scale ) const
{
    using Holder = PxGeometryHolder;
    const PxVec3 size = scale.abs();
    return visit( [&]( const PxSphereGeometry& sphere ) -> Holder
        { return PxSphereGeometry{ sphere.radius * size.maxElement() }; },
        [&]( const PxPlaneGeometry& plane ) -> Holder { return plane; },
        [&]( const PxCapsuleGeometry& capsule ) -> Holder {
            return PxCapsuleGeometry{
                capsule.radius * std::max( size.y, size.z ), capsule.halfHeight * size.x };
        },
        [&]( const PxBoxGeometry& box ) -> Holder
        { return PxBoxGeometry{ box.halfExtents.multiply( size ) }; },
        [&]<class Mesh>( const PxMeshGeometry<Mesh>& cooked ) -> Holder {
            return PxMeshGeometry<Mesh>{ cooked.mesh, cooked.scale.multiply( scale ) };
        } );
}

} // namespace physx

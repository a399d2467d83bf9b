#pragma once

#include "PxMath.h"

#include <memory>
#include <variant>

namespace physx
{

class PxConvexMesh;
class PxHeightField;
class PxTriangleMesh;

struct PxGeometryType
{
    enum Enum
    {
        eSPHERE,
        ePLANE,
        eCAPSULE,
        eBOX,
        eCONVEXMESH,
        eTRIANGLEMESH,
        eHEIGHTFIELD,
    };
};

struct PxSphereGeometry
{
    float radius = 0;
};

/// Faces +x; all behind it is solid.
struct PxPlaneGeometry
{
};

/// Lies along x.
struct PxCapsuleGeometry
{
    float radius = 0;
    float halfHeight = 0; ///< from its middle to the centre of a cap
};

struct PxBoxGeometry
{
    PxVec3 halfExtents;
};

/// Cooked data, which it keeps alive, at a scale. A negative scale mirrors it.
template<class Mesh>
struct PxMeshGeometry
{
    std::shared_ptr<const Mesh> mesh;
    PxVec3 scale{ 1, 1, 1 };
};

using PxConvexMeshGeometry = PxMeshGeometry<PxConvexMesh>;
using PxTriangleMeshGeometry = PxMeshGeometry<PxTriangleMesh>;

/// Its scale is that of columns, heights and rows.
using PxHeightFieldGeometry = PxMeshGeometry<PxHeightField>;

/// A geometry of any kind, by value.
///
///     const PxGeometryHolder crate = PxBoxGeometry{ { 0.5f, 0.5f, 0.5f } };
///     const PxBounds3 bounds = crate.getBounds( pose );
class PxGeometryHolder
{
    /// In the order of PxGeometryType.
    using Any = std::variant<PxSphereGeometry, PxPlaneGeometry, PxCapsuleGeometry, PxBoxGeometry,
        PxConvexMeshGeometry, PxTriangleMeshGeometry, PxHeightFieldGeometry>;

public:
    PxGeometryHolder() = default;

    template<std::convertible_to<Any> Geometry>
    PxGeometryHolder( Geometry geometry )
        : m_any( std::move( geometry ) )
    {
    }

    PxGeometryType::Enum getType() const { return PxGeometryType::Enum( m_any.index() ); }

    /// Null if it is of another kind.
    template<class Geometry>
    const Geometry* get() const
    {
        return std::get_if<Geometry>( &m_any );
    }

    /// Calls the one of the functions that takes its kind.
    template<class... Functions>
    decltype( auto ) visit( Functions... functions ) const
    {
        struct All : Functions...
        {
            using Functions::operator()...;
        };

        return std::visit( All{ functions... }, m_any );
    }

    /// Whether its sizes are finite and above 0. Shapes and queries take no other.
    bool isValid() const;

    /// Whether it has a volume and so a mass: all but planes, triangle meshes and height fields.
    bool isConvex() const;

    PxBounds3 getBounds( const PxTransform& pose ) const;

    /// Stretched along its own axes. What is round stays so, and takes the largest scale across it.
    PxGeometryHolder scaled( const PxVec3& scale ) const;

private:
    Any m_any;
};

} // namespace physx

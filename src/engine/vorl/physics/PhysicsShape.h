#pragma once

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Quaternion.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

/// The group id of what is in no group.
inline constexpr std::uint8_t cNoPhysicsGroup = 255;

/// One piece of collision geometry in the frame of a body, as a plain value. Descriptions share theirs, and queries
/// take one; ToPxGeometry makes the geometry.
///
///     PhysicsBoxShape
///     {
///         x 2
///         y 0.5
///         z 1
///         flags "trigger"
///     }
struct PhysicsShape : SelfAware<PhysicsShape>
{
    enum Kind : std::uint8_t
    {
        BOX = 1,
        PLANE = 2,
        SPHERE = 3,
        MESH = 4,
        HEIGHT_FIELD = 5,
        CAPSULE = 6,
        NONE = 8
    };

    static constexpr std::uint8_t cTrigger = 1; ///< found by queries, but stops nobody

    Math::Vector3 position;
    Math::Quaternion orientation;
    std::uint8_t type = NONE; ///< a file can say anything here: the class counts
    std::uint8_t flags = 0;
    std::uint8_t group_id = cNoPhysicsGroup;

    /// Null if it is of another class.
    template<class Shape>
    const Shape* As() const
    {
        return GetTypeHash() == Vorl::GetTypeHash<Shape>() ? static_cast<const Shape*>( this ) : nullptr;
    }

    static void Describe( TypeBuilder<PhysicsShape>& type );
};

using PhysicsShapes = Vector<SharedPtr<const PhysicsShape>>;
VORL_TYPE_NAME( PhysicsShapes, "Vector_PhysicsShape2" );

struct PhysicsBoxShape : SelfAware<PhysicsBoxShape, PhysicsShape>
{
    PhysicsBoxShape() { type = BOX; }

    float x = 0, y = 0, z = 0; ///< the whole lengths of its edges

    static void Describe( TypeBuilder<PhysicsBoxShape>& type );
};

/// Faces +x; all behind it is solid.
struct PhysicsPlaneShape : SelfAware<PhysicsPlaneShape, PhysicsShape>
{
    PhysicsPlaneShape() { type = PLANE; }

    static void Describe( TypeBuilder<PhysicsPlaneShape>& type );
};

struct PhysicsSphereShape : SelfAware<PhysicsSphereShape, PhysicsShape>
{
    PhysicsSphereShape() { type = SPHERE; }

    float r = 0;

    static void Describe( TypeBuilder<PhysicsSphereShape>& type );
};

struct PhysicsMeshShape : SelfAware<PhysicsMeshShape, PhysicsShape>
{
    PhysicsMeshShape() { type = MESH; }

    IdString mesh; ///< a PhysxMesh with triangles or a hull

    static void Describe( TypeBuilder<PhysicsMeshShape>& type );
};

struct PhysicsHeightFieldShape : SelfAware<PhysicsHeightFieldShape, PhysicsShape>
{
    PhysicsHeightFieldShape() { type = HEIGHT_FIELD; }

    IdString mesh;            ///< a PhysxMesh with heights
    Math::Vector3 scale{ 1 }; ///< of its columns, heights and rows

    static void Describe( TypeBuilder<PhysicsHeightFieldShape>& type );
};

/// Lies along x.
struct PhysicsCapsuleShape : SelfAware<PhysicsCapsuleShape, PhysicsShape>
{
    PhysicsCapsuleShape() { type = CAPSULE; }

    float r = 0;
    float half_height = 0; ///< from its middle to the centre of a cap

    static void Describe( TypeBuilder<PhysicsCapsuleShape>& type );
};

/// Whether anything could be inside. What is made of shapes passes over those without sizes.
bool HasRoom( const PhysicsShape& shape );

} // namespace Vorl

#pragma once

#include <platform/physx/PxRigidActor.h>
#include <vorl/base/SmallVector.h>
#include <vorl/entity/Entity.h>
#include <vorl/math/Transform.h>
#include <vorl/physics/PhysicsDesc.h>
#include <vorl/physics/physx/PhysxPtr.h>

namespace Vorl
{

class SerializationArchive;
class SkeletonComponent;

/// One body of an entity. Whoever writes PhysicsComponent may push its actor.
struct PhysicsObject
{
    PhysxPtr<physx::PxRigidActor> actor;
    std::uint32_t descIndex = 0; ///< among the objects of the description
    StringHash bone;             ///< that it follows, if any
    bool isDynamic = false;
    bool wasSleeping = false;

    /// The box around it, a hundredth larger.
    void GetWorldBounds( Math::Vector3& center, Math::Vector3& halfExtents ) const;
};

/// How a body goes on that is saved, copied or made anew, beyond the velocities in its description.
struct PhysicsObjectState
{
    Math::Vector3 position; ///< as seen from its entity, which shows where the body was between two steps
    Math::Quaternion orientation;
    bool is_sleeping = false;
    float rest_time = 0; ///< the seconds for which it has been slow enough to sleep

    static void Describe( TypeBuilder<PhysicsObjectState>& type );
};

/// The bodies of an entity. PhysicsSystem makes them from the description when it next runs, and they go with the
/// component. A copy, like a loaded one, takes the description as things stand and gets bodies of its own.
///
///     world.AddComponent( crate, PhysicsComponent( desc ) );
///     ...
///     if ( const PhysicsObject* body = world.GetComponent<PhysicsComponent>( crate )->GetFirstObject() )
///         body->actor->addImpulse( { 0, 500, 0 } );
class PhysicsComponent
{
public:
    static constexpr bool cCopiesByHand = true;

    PhysicsComponent() = default;
    explicit PhysicsComponent( PhysicsDesc desc );
    PhysicsComponent( const PhysicsComponent& other );
    PhysicsComponent( PhysicsComponent&& ) = default;

    PhysicsComponent& operator=( const PhysicsComponent& other ) { return *this = PhysicsComponent( other ); }

    PhysicsComponent& operator=( PhysicsComponent&& ) = default;

    /// Those that could be made, in the order of the description.
    std::span<const PhysicsObject> GetObjects() const { return { m_objects.data(), m_objects.size() }; }

    /// Null without any.
    const PhysicsObject* GetFirstObject() const { return m_objects.empty() ? nullptr : m_objects.data(); }

    /// Its bodies give way to those of another description.
    void Unpack( const PhysicsDesc& desc ) { *this = PhysicsComponent( desc ); }

    /// The description with the velocities of this moment.
    void Pack( PhysicsDesc& desc ) const;

    static void Describe( TypeBuilder<PhysicsComponent>& type );

private:
    friend class PhysicsSystem;

    static bool Serialize( SerializationArchive& archive, PhysicsComponent& component, const char* name );

    void CreateBodies( physx::PxScene& scene, Entity owner, Entity carrier, const Math::Transform& place,
        const SkeletonComponent* skeleton );

    bool DescribesDynamicBody() const;

    /// Keeps how they would go on.
    void ReleaseBodies() { *this = PhysicsComponent( *this ); }

    /// The next ones will be awake.
    void ReleaseToWake();

    SmallVector<PhysicsObject, 1> m_objects;
    bool m_hasStayed = false; ///< the entity, in the frame at hand
    Entity m_owner;           ///< whom the bodies were made for; invalid before
    Entity m_carrier;         ///< who takes these along, and so does not meet them; invalid for none
    Entity m_vehicle;         ///< who takes these along, but meets them; invalid for none
    Math::Transform
        m_place; ///< of the entity in the world when it was last looked at; the scale is that of the shapes
    Math::Transform m_local;      ///< of the entity then, under its parent
    bool m_movesByItself = false; ///< and not only with its parent, when it was last moved
    PhysicsDesc m_desc;
    Vector<PhysicsObjectState>
        m_states; ///< for each object of the description, until the bodies are made; or empty
};

// PhysicsSystem gives an entity the tag of each kind of body that it has.

struct PhysicsDynamicComponent
{
};

struct PhysicsKinematicComponent
{
};

struct PhysicsStaticComponent
{
};

} // namespace Vorl

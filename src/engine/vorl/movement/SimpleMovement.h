#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class World;
struct TransformComponent;

/// A way in which an entity moves by itself. SimpleMovementSystem calls that of each entity once a frame:
///
///     auto flight = MakeUnique<SimpleForwardMovement>();
///     flight->max_speed = flight->current_speed = 30;
///     world.AddComponent<SimpleMovementComponent>( shell )->movement = std::move( flight );
class SimpleMovement : public SelfAware<SimpleMovement>
{
public:
    /// One step. Many entities take theirs at once: it writes only the transform relative to the parent, and
    /// takes the places of others from their world transforms.
    virtual void Move( World& world, Entity ent, TransformComponent& transform, float dt ) = 0;

    /// Moves in a single call. Nothing happens to an entity without a transform; some kinds answer false.
    bool Update( World& world, Entity ent, float dt );

    virtual float GetVelocityLength() const { return 0; }

    static void Describe( TypeBuilder<SimpleMovement>& ) {}

private:
    virtual bool FailsWithoutTransform() const { return false; }
};

/// Owns a movement. A copy has one of its own; that there is none to copy is reported.
struct MovementHolder
{
    UniquePtr<SimpleMovement> movement;

    MovementHolder() = default;
    MovementHolder( const MovementHolder& other );
    MovementHolder( MovementHolder&& ) = default;

    MovementHolder& operator=( const MovementHolder& other ) { return *this = MovementHolder( other ); }

    MovementHolder& operator=( MovementHolder&& ) = default;
};

/// The movement that an entity starts with.
struct SimpleMovementDesc : MovementHolder
{
    static void Describe( TypeBuilder<SimpleMovementDesc>& type );
};

/// The one that it has.
struct SimpleMovementComponent : MovementHolder
{
    void Unpack( const SimpleMovementDesc& description )
    {
        if ( description.movement ) // else that has been told when it was read
            MovementHolder::operator=( description );
    }

    void Pack( SimpleMovementDesc& description ) const { description = { *this }; }

    static void Describe( TypeBuilder<SimpleMovementComponent>& type );
};

} // namespace Vorl

#pragma once

#include <vorl/physics/PhysicsShape.h>

namespace Vorl
{

/// One body of an entity.
struct PhysicsObjectDesc
{
    enum Kind : std::uint8_t
    {
        STATIC = 1,
        DYNAMIC = 2,
        KINEMATIC = 4
    };

    std::uint8_t group_id = cNoPhysicsGroup;
    std::uint8_t create_flags = 0; ///< bits of Kind; "type" in files
    IdString physics_material;
    PhysicsShapes Shapes;
    Math::Vector3 initial_force; ///< an impulse, given once when the body is made
    Math::Vector3 linear_velocity;
    Math::Vector3 angular_velocity;
    Math::Vector3 inertia;     ///< what is 0 follows from the shapes
    UtfString associated_bone; ///< makes it kinematic, and follow that bone
    float density = -1;        ///< above 0 it counts in place of the mass
    float mass = 100;
    float contact_offset = 0.02f;                   ///< only data
    float rest_offset = 0;                          ///< only data
    std::uint32_t min_velocity_iteration_count = 1; ///< only data
    std::uint32_t min_position_iteration_count = 4; ///< only data
    float sleep_threshold = 0;                      ///< energy by mass; 0 for the usual one
    std::uint8_t dominance = 0;                     ///< only data
    float linear_damping = 0.5f;
    float angular_damping = 0.1f;

    static void Describe( TypeBuilder<PhysicsObjectDesc>& type );
};

/// The kind that counts among some create flags: dynamic before static before kinematic; 0 for none.
constexpr std::uint8_t GetPhysicsKind( std::uint8_t createFlags )
{
    for ( const auto kind :
        { PhysicsObjectDesc::DYNAMIC, PhysicsObjectDesc::STATIC, PhysicsObjectDesc::KINEMATIC } )
        if ( createFlags & kind )
            return kind;
    return 0;
}

/// What an entity is made of: what templates hold for a PhysicsComponent.
///
///     PhysicsDesc desc;
///     desc.objects.push_back( { .create_flags = PhysicsObjectDesc::DYNAMIC, .Shapes = { box } } );
///     world.AddComponent( crate, PhysicsComponent( desc ) );
struct PhysicsDesc
{
    Vector<PhysicsObjectDesc> objects;

    static void Describe( TypeBuilder<PhysicsDesc>& type );
};

} // namespace Vorl

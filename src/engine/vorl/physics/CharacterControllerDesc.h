#pragma once

#include <vorl/physics/PhysicsShape.h>

namespace Vorl
{

/// How a character walks: what templates hold for a CharacterControllerComponent.
///
///     CharacterControllerDesc
///     {
///         type "capsule"
///         radius 0.4
///         height 1
///         feet_mode 1
///     }
struct CharacterControllerDesc
{
    enum Type : std::uint32_t
    {
        CAPSULE,
        BOX
    };

    IdString physics_material = "default";
    float radius = 0;
    float height = 0;
    std::uint32_t climb_mode = 1; ///< with 0 a capsule's round end takes it over more than the step offset
    Math::Vector3 size;           ///< the whole lengths of a box's edges
    Math::Vector3 position;       ///< from the entity to the controller, along the world's axes
    std::uint32_t type = CAPSULE;
    std::uint32_t non_walkable_mode = 1; ///< with 0 it does not slide down what is too steep
    float slope_limit = 0.707f;
    float invisible_wall_height = 0; ///< only data
    float max_jump_height = 0;       ///< only data
    float contact_offset = 0.1f;
    float step_offset = 0.5f;
    float density = 10; ///< only data
    float scale_coeff = 0.8f;
    float volume_growth = 1.5f;     ///< only data
    std::uint32_t collide_mask = 0; ///< the groups that stop it; 0 leaves those of the component
    std::uint8_t group_id = cNoPhysicsGroup;
    bool feet_mode = false; ///< the entity is at its feet, not at its centre
    bool gravity_affected = true;

    static void Describe( TypeBuilder<CharacterControllerDesc>& type );
};

} // namespace Vorl

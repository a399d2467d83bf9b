#pragma once

#include <functional>

#include <platform/physx/PxController.h>
#include <vorl/base/Variant.h>
#include <vorl/physics/CharacterControllerDesc.h>
#include <vorl/physics/PhysicsBatchQuery.h>
#include <vorl/physics/QueryFilter.h>
#include <vorl/physics/physx/PhysxPtr.h>

namespace Vorl
{

class SerializationArchive;

/// Something that stood in the way of a character.
struct CharacterControllerHit : PhysicsQueryHit
{
    Entity character;
    Math::Vector3 direction; ///< in which it went
};

/// Makes an entity walk: it slides along walls, climbs steps and stops at steep slopes. CharacterControllerSystem
/// makes the controller from the description when it next runs; a copy, like a loaded one, gets one of its own.
///
///     character.velocity = forward * 4;
///     character.onHit = []( const auto& hit ) { hit.actor->addImpulse( ToPx( hit.direction * 20 ) ); };
class CharacterControllerComponent
{
public:
    static constexpr bool cCopiesByHand = true;

    CharacterControllerComponent() = default;

    explicit CharacterControllerComponent( const CharacterControllerDesc& desc ) { Unpack( desc ); }

    CharacterControllerComponent( const CharacterControllerComponent& other );
    CharacterControllerComponent( CharacterControllerComponent&& ) = default;

    CharacterControllerComponent& operator=( const CharacterControllerComponent& other )
    {
        return *this = CharacterControllerComponent( other );
    }

    CharacterControllerComponent& operator=( CharacterControllerComponent&& ) = default;

    /// The groups that stop it; 0 to 7 at first.
    std::uint32_t GetCollideMask() const { return m_filterData.word0; }

    void SetCollideMask( std::uint32_t mask ) { m_filterData.word0 = mask; }

    /// Whose shapes it passes: its entity's, from when the controller is made.
    void SetOwnerId( std::uint32_t ownerId ) { m_filterData.word1 = ownerId; }

    const physx::PxFilterData& GetFilterData() const { return m_filterData; }

    /// Null until it is made, and if the description gives none.
    physx::PxController* GetController() const { return m_controller.get(); }

    bool IsOnGround() const { return m_isOnGround; }

    /// Its controller gives way to that of another description. Whoever stands gets the new size from the ground up, with
    /// its entity, and so it is with another scale.
    void Unpack( const CharacterControllerDesc& desc );
    void Pack( CharacterControllerDesc& desc ) const;

    static void Describe( TypeBuilder<CharacterControllerComponent>& type );

    /// Set by whoever moves it, and kept. The speed of its fall comes on top, and ends on the ground.
    Math::Vector3 velocity;

    /// Hears of each shape that a move meets, with the rights of the system: it may push bodies, but not add, remove
    /// or replace any. Characters that move later in the same frame do not see yet where it puts a body. Not saved.
    std::function<void( const CharacterControllerHit& )> onHit;

private:
    friend class CharacterControllerSystem;

    static bool Serialize(
        SerializationArchive& archive, CharacterControllerComponent& character, const char* name );

    void ReleaseController();

    /// Whether its entity, which is there now, was put so far from where it stood that its ledge no longer counts.
    bool IsPutElsewhere( const Math::Vector3& position ) const;

    CharacterControllerDesc m_desc;
    physx::PxFilterData m_filterData{ 255, 0xFFFFFFFF, cNoExclusion, 0 };
    float m_fallSpeed = 0;
    bool m_isOnGround = false;
    float m_ledge = -1;              ///< see PxController::getLedge
    Optional<Math::Vector3> m_stood; ///< where the entity was when that was found
    PhysxPtr<physx::PxController> m_controller;
    Entity m_owner;              ///< whom the controller was made for; invalid before
    Math::Vector3 m_scale;       ///< that it was made for
    Math::Vector3 m_position;    ///< of the entity in the world when it was last looked at
    Optional<float> m_feetDepth; ///< from there down to where the controller stood
};

} // namespace Vorl

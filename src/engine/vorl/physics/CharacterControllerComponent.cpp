#include <vorl/physics/CharacterControllerComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

CharacterControllerComponent::CharacterControllerComponent( const CharacterControllerComponent& other )
    : velocity( other.velocity )
    , onHit( other.onHit )
    , m_desc( other.m_desc )
    , m_fallSpeed( other.m_fallSpeed )
    , m_isOnGround( other.m_isOnGround )
    , m_ledge( other.m_ledge )
    , m_stood( other.m_stood )
    , m_position( other.m_position )
    , m_feetDepth( other.m_feetDepth )
{
    SetCollideMask( other.GetCollideMask() );
}

void CharacterControllerComponent::ReleaseController()
{
    m_controller.reset();
    m_owner = {};
}

bool CharacterControllerComponent::IsPutElsewhere( const Math::Vector3& position ) const
{
    constexpr float cFarthest = 1, cDeepest = 0.5f; // games also move people a little in each frame
    const Math::Vector3 way = position - m_stood.value_or( position );
    return way.Length() > cFarthest || way.y < -cDeepest;
}

void CharacterControllerComponent::Unpack( const CharacterControllerDesc& desc )
{
    ReleaseController();
    m_desc = desc;
    if ( desc.collide_mask != 0 )
        SetCollideMask( desc.collide_mask );
}

void CharacterControllerComponent::Pack( CharacterControllerDesc& desc ) const
{
    desc = m_desc;
    desc.collide_mask = GetCollideMask();
}

bool CharacterControllerComponent::Serialize(
    SerializationArchive& archive, CharacterControllerComponent& character, const char* )
{
    CharacterControllerDesc desc;
    character.Pack( desc );
    archive.Serialize( "description", desc );
    archive.Serialize( "velocity", character.velocity );
    archive.Serialize( "fall_speed", character.m_fallSpeed );
    archive.Serialize( "is_on_ground", character.m_isOnGround );
    archive.Serialize( "ledge", character.m_ledge );
    if ( archive.IsLoading() )
    {
        character.Unpack( desc );
        character.SetCollideMask( desc.collide_mask ); // here 0 is meant
    }
    return true;
}

void CharacterControllerComponent::Describe( TypeBuilder<CharacterControllerComponent>& type )
{
    type.Serializer<&Serialize>().RestIsRunTime();
}

static const bool s_filed =
    FileComponents<DescribedComponentManager<CharacterControllerComponent, CharacterControllerDesc>>();

} // namespace Vorl

#include <vorl/action/ActionComponent.h>

#include <vorl/action/ActionMapResource.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/resource/ResourceNameRecorder.h>
#include <vorl/serialization/AfterLoading.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static const bool s_filed = FileTypes<ActionMapperInfo>() && FileComponents<ActionComponent>();

static void NoteActionMap( const ActionMapperInfo& info )
{
    if ( TypeHash( info.mapperTypeHash ) == GetTypeHash<ActionMapper>() )
        ResourceNameRecorder::Note( GetTypeHash<ActionMapResource>(), info.name );
}

/// A number; files may give the name of the class instead.
static bool SerializeMapperClass( SerializationArchive& archive, std::uint32_t& hash, const char* name )
{
    TypeHash type = TypeHash( hash );
    if ( archive.Serialize( name, type ) )
        hash = std::uint32_t( type );
    return true;
}

void ActionMapperInfo::Describe( TypeBuilder<ActionMapperInfo>& type )
{
    type.Field( "name", &ActionMapperInfo::name )
        .Attribute<DescriptionAttribute>( "name of an `.action_map` file" );
    type.Field( "mapper_type_hash", &ActionMapperInfo::mapperTypeHash )
        .Serializer<&SerializeMapperClass>()
        .Attribute<DescriptionAttribute>( "`ActionMapper`, or a class of the game's own" );
    type.Field( "owner", &ActionMapperInfo::owner );
    type.Serializer<&SerializeFieldsAndThen<ActionMapperInfo, &NoteActionMap>>();
}

void ActionComponent::Describe( TypeBuilder<ActionComponent>& type )
{
    Explain( type, "Hands the player's input to the game, by action maps." );
    type.Field( "stack", &ActionComponent::stack ).Flags( FF_RUN_TIME );
    type.Field( "player_id", &ActionComponent::playerId );
    type.Field( "mappers", &ActionComponent::mappers );
}

ActionComponent::ActionComponent( const ActionComponent& other )
    : mappers( other.mappers )
    , stack( other.stack )
    , playerId( other.playerId )
{
    for ( ActionMapperInfo& mapper : mappers )
        mapper.owner = false;
}

ActionComponent& ActionComponent::operator=( ActionComponent other )
{
    std::swap( mappers, other.mappers );
    std::swap( stack, other.stack );
    std::swap( playerId, other.playerId );
    return *this;
}

ActionComponent::~ActionComponent()
{
    for ( const ActionMapperInfo& mapper : mappers )
        if ( stack && mapper.owner )
            stack->RemoveMapper( mapper.name.View() );
}

} // namespace Vorl

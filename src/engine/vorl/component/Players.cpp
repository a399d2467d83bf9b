#include <vorl/component/Players.h>

#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

void PlayerCollection::Describe( TypeBuilder<PlayerCollection>& type )
{
    type.Field( "components", &PlayerCollection::components );
}

void PlayerCollectionReference::Describe( TypeBuilder<PlayerCollectionReference>& type )
{
    type.Field( "player_collection", &PlayerCollectionReference::player_collection ).Flags( FF_RUN_TIME );
}

void PlayerReferenceComponent::Describe( TypeBuilder<PlayerReferenceComponent>& type )
{
    type.Field( "reference_type", &PlayerReferenceComponent::reference_type );
    type.Field( "player_id", &PlayerReferenceComponent::player_id );
}

void PlayerInfo::Describe( TypeBuilder<PlayerInfo>& type )
{
    type.Field( "is_leading_player", &PlayerInfo::is_leading_player );
    type.Field( "id", &PlayerInfo::id );
    type.RestIsRunTime();
}

void PlayerPawnInfo::Describe( TypeBuilder<PlayerPawnInfo>& type )
{
    type.Field( "player_pawn", &PlayerPawnInfo::player_pawn );
}

void PlayerCameraInfo::Describe( TypeBuilder<PlayerCameraInfo>& type )
{
    type.Field( "player_camera", &PlayerCameraInfo::player_camera );
}

static bool SerializeProfile( SerializationArchive& archive, UserGameProfile& profile )
{
    UtfString name = archive.IsLoading() ? UtfString() : profile.profile_name;
    archive.SerializeString( "profile_name", name );
    if ( !archive.IsLoading() )
        return profile.Save( archive );
    const bool isWhole = profile.LoadAsValue( archive );
    profile.profile_name = std::move( name );
    if ( !isWhole )
        archive.Fail( "not all components could be read" );
    return true;
}

void UserGameProfile::Describe( TypeBuilder<UserGameProfile>& type )
{
    type.Base<LinearEcs>().Serializer<&SerializeProfile>();
}

static const bool s_filed = FileTypes<PlayerCollection, UserGameProfile>() &&
                            FileComponents<PlayerCollectionReference, PlayerReferenceComponent, PlayerInfo,
                                PlayerPawnInfo, PlayerCameraInfo>();

} // namespace Vorl

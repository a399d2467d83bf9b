#pragma once

#include <vorl/entity/LinearEcs.h>
#include <vorl/user/UserInfo.h>

namespace Vorl
{

/// The players of a game, as the entities of a store of their own.
struct PlayerCollection
{
    LinearEcs components;

    static void Describe( TypeBuilder<PlayerCollection>& type );
};

/// Leads to the collection that its holder belongs to. The pointer is not stored.
struct PlayerCollectionReference
{
    PlayerCollection* player_collection = nullptr;

    static void Describe( TypeBuilder<PlayerCollectionReference>& type );
};

/// Ties an entity to a player.
struct PlayerReferenceComponent
{
    int reference_type = 0;
    std::uint32_t player_id = 0;

    static void Describe( TypeBuilder<PlayerReferenceComponent>& type );
};

/// One of the players.
struct PlayerInfo
{
    UtfString id;
    UserInfo user; ///< who is signed in as this one; not stored
    bool is_leading_player = false;

    static void Describe( TypeBuilder<PlayerInfo>& type );
};

/// The entity that a player steers.
struct PlayerPawnInfo
{
    Entity player_pawn;

    static void Describe( TypeBuilder<PlayerPawnInfo>& type );
};

/// The camera that a player looks through.
struct PlayerCameraInfo
{
    Entity player_camera;

    static void Describe( TypeBuilder<PlayerCameraInfo>& type );
};

/// What a game keeps of one user: a store with a name. Reading one fails when its store cannot be read, and else
/// takes the place of what it held.
class UserGameProfile : public LinearEcs
{
public:
    static void Describe( TypeBuilder<UserGameProfile>& type );

    UtfString profile_name;

protected:
    SavedForm GetSavedForm() const override
    {
        SavedForm form = LinearEcs::GetSavedForm();
        form.isValue = true;
        return form;
    }
};

} // namespace Vorl

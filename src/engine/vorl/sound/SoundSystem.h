#pragma once

#include <vorl/base/Map.h>
#include <vorl/sound/Earshot.h>
#include <vorl/sound/LoopRoom.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/world/ComponentObserver.h>
#include <vorl/world/System.h>

namespace Vorl
{

struct SoundComponent;
struct UpdateSynthesizerParamCmd;

/// Plays the SoundComponents of a world to its active ears, and carries out the two synthesiser commands. All stops
/// with the world.
///
/// What plays once begins if it is in earshot when its component comes, and is missed otherwise. Of the sounds without
/// an end the nearest ones in earshot play, as many as their definition and group allow, and 200 in all. Earshot is
/// `sound_max_distance`, or the reach of the sound itself where that is less. A world without an IsAudibleSystem has
/// everything in earshot, as has any without `sound_system_v2_1_audible_only`.
class SoundSystem final
    : public SelfAware<SoundSystem, System>
    , private WorldListener
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Sounds; }

    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;
    void Save( SerializationArchive& archive ) override;
    void Load( SerializationArchive& archive ) override;

private:
    /// What has become of one component.
    struct Playback
    {
        SoundPlayId start = 0;
        SoundPlayId main = 0;
        SharedPtr<const SoundDef> definition; ///< of the main sound
        std::optional<Math::Vector3> position;
        float secondsToWait = 0; ///< until a definition is looked for
        bool isNew = true;
        bool hasBegun = false;      ///< the main sound
        bool wasToldToStop = false; ///< by its component, which can take that back
        bool isOver = false;        ///< all but the sound of its end
    };

    /// A sound without an end that is in earshot.
    struct Loop
    {
        float distance;
        Playback* playback;
        SoundComponent* sound;
    };

    void OnEntitySpawned( World& world, Entity ent ) override;

    void OnEntityRemoved( World&, Entity ) override {}

    void OnWorldCleared( World& ) override { StopAll(); }

    void SetParameter( const UpdateSynthesizerParamCmd& command );
    void UpdateListeners( SoundLibrary& library );
    void UpdatePlayback( SoundLibrary& library, Entity ent, SoundComponent& sound, float deltaTime );
    static void TakeLatest( Playback& playback );
    void Follow( SoundLibrary& library, Entity ent, const SoundComponent& sound, Playback& playback ) const;
    void UpdateLoop( SoundLibrary& library, Entity ent, SoundComponent& sound, Playback& playback );
    void PlayNearestLoops();
    SoundPlayId PlayOnce( IdString name, const std::optional<Math::Vector3>& position );
    void TellIfMissing( IdString name, const char* key = "" );
    void EndRemoved();
    void End( Entity ent, const SoundComponent* sound );
    void StopAll();

    ComponentRemoveObserver m_removed;
    UnorderedMap<Entity, Playback> m_playbacks;
    Vector<SoundPlayId> m_synthesizers; ///< those of commands
    FlatSet<StringHash>
        m_missing; ///< names that lead nowhere, and the same behind the blueprint that has them
    Earshot m_earshot;
    bool m_hasListeners = false;
    bool m_printsStats = false;
    std::uint32_t m_changeCount = 0; ///< the resource manager's in the last frame
    bool m_haveFilesChanged = false; ///< since then

    // Of one frame
    Vector<Loop> m_loops;
    LoopRoom m_room;
};

} // namespace Vorl

#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/sound/SoundLibrary.h>
#include <vorl/world/ComponentObserver.h>
#include <vorl/world/System.h>

namespace Vorl
{

struct SoundComponent;

/// Plays the SoundComponents of a world to its active ears, and carries out the two synthesiser commands. With
/// `sound_system_v2_1_audible_only`, placed sounds play only while an IsAudibleSystem has marked them: what would
/// begin out of earshot is missed, and what has no end begins again when it is back. The same holds for a world that
/// is loaded. All stops with the world.
class SoundSystem final
    : public SelfAware<SoundSystem, System>
    , private WorldListener
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Sounds; }

    void Init( World& world ) override;
    void CollectDependencies( SystemScheduler& scheduler, Vector<System*> after ) override;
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
        std::optional<Math::Vector3> position;
        bool isNew = true;
        bool isAudible = false;
        bool isGenerated = false;
        bool awaitsAnnouncement = false;
    };

    void OnEntitySpawned( World&, Entity ) override {}

    void OnEntityRemoved( World&, Entity ) override {}

    void OnWorldCleared( World& ) override { StopAll(); }

    void UpdateListeners( SoundLibrary& library );
    void UpdatePlayback( SoundLibrary& library, Entity ent, SoundComponent& sound );
    void Begin( Playback& playback, SoundComponent& sound );
    void Steer( SoundLibrary& library, Entity ent, Playback& playback, SoundComponent& sound );
    void EndRemoved();
    void End( Entity ent, const SoundComponent* sound );
    void StopAll();

    ComponentRemoveObserver m_removed;
    UnorderedMap<Entity, Playback> m_playbacks;
    Vector<SoundPlayId> m_synthesizers; ///< those of commands
    bool m_hasMarks = false;            ///< the world has an IsAudibleSystem
    bool m_hasListeners = false;
    bool m_printsStats = false;
};

} // namespace Vorl

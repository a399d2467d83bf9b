#pragma once

#include <vorl/base/Deque.h>
#include <vorl/decal/DecalGroups.h>
#include <vorl/math/Random.h>
#include <vorl/math/Ray.h>
#include <vorl/world/ComponentObserver.h>

namespace Vorl
{

struct DecalSettings;
class EntityBlueprint;
class PhysicsBatchQuery;
class PhysxScene;

/// Lays decals on the bodies of the groups "world" and "world_blocker". For each new DecalComponent it casts nine
/// rays; where three or more hit, the decal comes to lie, as deep as the hits are apart.
///
/// A decal from a blueprint fades in by its mesh's parameter "cAlpha". It fades out and is removed when another
/// replaces it (see DecalGroups; the table is "scripts/decals/decal_limits.kvp"), when it is the oldest of too many,
/// at the end of its lifetime, and when a FadeEntityOutRequest is sent to it.
class DecalSystem final
    : public SelfAware<DecalSystem, System>
    , private WorldListener
{
public:
    /// A decal between its request and its placing, which is in the same frame.
    struct DecalStruct
    {
        Entity ent; ///< that is moved onto the surface, where there is no blueprint
        Math::Vector3 normal;
        Vector<Math::Vector3> pos; ///< of the hits
        Math::Vector3 scale;
        float min_dist = 0;
        float max_dist = 0;
        IdString m_bp;
        Entity m_attach;
        Vector<std::pair<Math::Ray, std::uint32_t>> rays; ///< each with its batch, from 1; 0 until it is cast

        static void Describe( TypeBuilder<DecalStruct>& type );
    };

    struct DecalTimer
    {
        float timer = 0; ///< the seconds from its start to the removal
        float current_time = 0;

        static void Describe( TypeBuilder<DecalTimer>& type );
    };

    SystemPlace GetSystemPlace() const override { return SystemPlace::Decals; }

    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;
    void Save( SerializationArchive& archive ) override;
    void Load( SerializationArchive& archive ) override;

    static void Describe( TypeBuilder<DecalSystem>& type );

private:
    /// A living decal that came from a blueprint.
    struct PlacedDecal
    {
        StringHash group;
        Math::Vector3 position; ///< for which it is filed in its group
        bool isGivingWay = false;
        EntityEventNode node;
    };

    // Keeping track: DecalSystem.cpp

    void OnEntitySpawned( World&, Entity ) override {}

    void OnEntityRemoved( World& world, Entity ent ) override;
    void OnWorldCleared( World& world ) override;
    void FlushRemovedComponents();
    /// All of a frame that changes the shape of the world, or who listens on its buses.
    void Settle();
    void AddDecal( Entity ent, StringHash group, const Math::Vector3& position );
    void ForgetClearedDecals();
    /// Those on what has moved since count where they are now.
    void FileMovedDecals();

    // From a request to its hits: DecalRays.cpp

    void SpawnDecal( Entity ent );
    void CastRays();
    void ReleaseBatches( std::size_t keptCount );

    // From the hits to an entity: DecalPlacing.cpp

    void PlaceDecal( const DecalStruct& decal, const DecalSettings& settings );
    void MoveOntoSurface( Entity ent, const Math::Vector3& center, float depth );
    void CreateDecal( const DecalStruct& decal, const Math::Transform& place, const DecalSettings& settings );
    bool AsksWithoutEnd( IdString blueprint );
    SharedPtr<EntityBlueprint> FindBlueprint( IdString name );

    // Coming and going: DecalFades.cpp

    void BeginFadeIn( Entity ent, float seconds );
    void MakeOpaque( Entity ent );
    void ScheduleRemoval( Entity ent, float seconds );
    /// ScheduleRemoval for a decal that others displace, however many they are.
    void GiveWay( Entity ent, float seconds );
    void UpdateFadeIns( float deltaTime, float fadeTime );
    void UpdateRemovals( float deltaTime, float fadeTime );

    ComponentObserver m_requests;
    ComponentRemoveObserver m_removedLinks;
    PhysxScene* m_physicsScene = nullptr;
    Vector<PhysicsBatchQuery*> m_batchQueries;
    DecalGroups m_groups;
    UnorderedMap<Entity, PlacedDecal> m_placed;
    Vector<std::pair<Entity, float>> m_fadeIns; ///< with the seconds that are left
    FlatSet<IdString> m_missingBlueprints;      ///< that have been reported
    bool m_hasLoggedNoPhysics = false;

    // Stored; the oldest first.
    Vector<DecalStruct> m_decalsToCreate;
    Vector<std::pair<Entity, DecalTimer>> m_decalsToRemove;
    List<Entity> m_lastEnts;
    List<Entity> m_decalsList; ///< those that count against "decal_max_count"
    List<Entity> m_decalsToClear;
    Random m_random{ 1 }; ///< the same turns in every run
};

} // namespace Vorl

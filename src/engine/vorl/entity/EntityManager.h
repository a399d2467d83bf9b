#pragma once

#include <vorl/base/Deque.h>
#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>

namespace Vorl
{

/// Issues the handles of a store. The index of a removed entity waits behind 1024 others before it is used
/// again, so that an old handle is mistaken for a new one as late as possible.
class EntityManager
{
public:
    /// A new handle; the invalid one, with a report, when there are no indices left.
    Entity CreateEntity();

    /// Makes a handle live that was issued elsewhere: by a copied or a saved store. The indices that are skipped
    /// on the way to it are free.
    Entity CreateEntityWithId( Entity id );

    /// Makes it quick to create these handles next, whose indices are looked for among the free ones.
    void PrepareToCreate( const Vector<Entity>& ids );

    /// Sees to it that what is dead in another manager is never issued here.
    void AvoidDeadHandles( const EntityManager& other );

    /// Ends a live handle; any other is ignored.
    void DestroyEntity( Entity ent );

    bool IsAlive( Entity ent ) const;

    /// How many indices were issued so far.
    std::size_t GetIndexCount() const { return m_generations.size(); }

    /// The current generation of an issued index.
    std::uint8_t GetGeneration( std::uint32_t idx ) const;

    /// The handles of all indices that are not free, in their order.
    Vector<Entity> GetLiveHandles() const;

    /// Whether what was read from a file makes sense: every free index was issued, and is free once.
    bool IsConsistent() const;

    static void Describe( TypeBuilder<EntityManager>& type );

private:
    /// Adds free indices up to that number.
    void GrowTo( std::size_t indexCount );

    /// By index.
    Vector<bool> MarkFreeIndices() const;

    /// Has an index that is not free issued with such a generation at least when it is again.
    void SkipTo( std::uint32_t index, std::uint8_t generation );

    Vector<std::uint8_t> m_generations;       // of every index
    Deque<std::uint32_t> m_freeIndices;       // the one released longest ago at the front
    Vector<std::uint8_t> m_unusedGenerations; // see SkipTo; by index, as far as there are any
};

} // namespace Vorl

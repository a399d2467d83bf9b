#pragma once

#include <vorl/base/Vector.h>
#include <vorl/entity/Entity.h>
#include <vorl/memory/UniquePtr.h>

namespace Vorl
{

/// Numbers entities from 0 without gaps and finds the number of each. Entities are known by their index:
/// two generations of one share a number.
class ComponentIndexer
{
public:
    /// Gives an entity the next number. One that has a number already is reported and keeps it.
    int Add( Entity ent );

    /// Takes an entity's number away and gives it to the last one. Returns the number that is free now: the
    /// highest. An entity without number is reported and gives -1.
    int Remove( Entity ent );

    /// -1 for an entity that has none.
    int GetIdx( Entity ent ) const
    {
        const std::uint32_t page = ent.GetIndex() / cPageSize;
        return page < m_pages.size() && m_pages.data()[page]
                   ? m_pages.data()[page]->m_slots[ent.GetIndex() % cPageSize]
                   : -1;
    }

    bool Has( Entity ent ) const { return GetIdx( ent ) != -1; }

    /// The invalid entity for a number that nobody has.
    Entity GetEntity( int idx ) const
    {
        return std::size_t( idx ) < m_entities.size() ? m_entities.data()[idx] : Entity();
    }

    int GetCount() const { return int( m_entities.size() ); }

private:
    static constexpr std::uint32_t cPageSize = 8192;

    struct Page
    {
        int m_slots[cPageSize];
    };

    int& GetSlot( Entity ent )
    {
        return m_pages[ent.GetIndex() / cPageSize]->m_slots[ent.GetIndex() % cPageSize];
    }

    Vector<UniquePtr<Page>> m_pages; // by index; made where there are entities
    Vector<Entity> m_entities;       // by number
};

} // namespace Vorl

#pragma once

#include <array>
#include <atomic>
#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

namespace Detail
{
int NextComponentTypeIndex();

/// The place of a component type in the tables of all registries.
template<class Component>
inline const int g_componentTypeIndex = NextComponentTypeIndex();
} // namespace Detail

/// The small ids, from 0, that a store gives its component types; they are the positions in a
/// ComponentMask. Ids are given on first use, from any thread, and stay.
class ComponentIdRegistry
{
public:
    static constexpr int cInvalidId = -1;

    ComponentIdRegistry();
    ComponentIdRegistry( const ComponentIdRegistry& other );

    int GetOrAssignId( TypeHash typeHash );

    /// The id of a type known while compiling: one look into a table after the first time.
    template<class Component>
    int GetOrAssignId()
    {
        const int index = Detail::g_componentTypeIndex<std::remove_const_t<Component>>;
        if ( index < cTableSize ) [[likely]]
            if ( const int id = m_idOfTypeIndex[index].load( std::memory_order_relaxed ); id != cInvalidId )
                return id;
        return AssignToIndex( index, Vorl::GetTypeHash<std::remove_const_t<Component>>() );
    }

    /// TypeHash::None for an id that was never given.
    TypeHash GetTypeHash( int id ) const;

private:
    static constexpr int cTableSize = 512;

    int AssignToIndex( int index, TypeHash typeHash );

    std::array<std::atomic<std::int16_t>, cTableSize> m_idOfTypeIndex;
    mutable std::mutex m_mutex;
    FlatMap<TypeHash, int> m_componentIdMap;
};

} // namespace Vorl

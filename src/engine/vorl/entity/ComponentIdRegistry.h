#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <typeinfo>

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

namespace Detail
{
/// The place of a component type in the tables of all registries. It is 0, where no table has an id, until the
/// type is first used, which may be before `main`.
template<class Component>
inline constinit std::atomic<int> g_componentTypeIndex = 0;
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

    /// The id of a type known while compiling: one look into a table after the first time. A second type of
    /// one name is reported, and gets an id of its own to which no hash leads.
    template<class Component>
    int GetOrAssignId()
    {
        using Plain = std::remove_const_t<Component>;
        std::atomic<int>& index = Detail::g_componentTypeIndex<Plain>;
        const int id =
            m_idOfTypeIndex[index.load( std::memory_order_relaxed )].load( std::memory_order_relaxed );
        if ( id != cInvalidId ) [[likely]]
            return id;
        return AssignToType( index, Vorl::GetTypeHash<Plain>(), typeid( Plain ) );
    }

    /// TypeHash::None for an id that was never given.
    TypeHash GetTypeHash( int id ) const;

    /// The name of a type for a report, whether it is reflected or not.
    UtfString GetTypeName( int id ) const;

private:
    struct Entry
    {
        TypeHash typeHash;
        const std::type_info* type; ///< null as long as it was asked for by its hash only
    };

    static constexpr int cTableSize = 1024;

    int AssignToType( std::atomic<int>& index, TypeHash typeHash, const std::type_info& type );
    int FindOrAdd( TypeHash typeHash );

    std::array<std::atomic<std::int16_t>, cTableSize> m_idOfTypeIndex;
    mutable std::mutex m_mutex;
    Vector<Entry> m_entries; // by id
};

} // namespace Vorl

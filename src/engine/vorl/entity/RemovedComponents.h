#pragma once

#include <vorl/base/SmallVector.h>
#include <vorl/entity/ComponentManager.h>

namespace Vorl
{

/// Components that an entity loses, until the store is whole again. Only then are they destroyed: their destructors may
/// remove other entities, as those of components that own some do.
class RemovedComponents
{
public:
    RemovedComponents() = default;

    ~RemovedComponents()
    {
        for ( const Item& item : m_items )
        {
            item.manager->m_destructor( item.value );
            if ( item.value != m_memory )
                AllocatorCore().Deallocate( item.value );
        }
    }

    RemovedComponents( const RemovedComponents& ) = delete;
    RemovedComponents& operator=( const RemovedComponents& ) = delete;

    /// Takes the value out of a component. What is left of that can be destroyed at any time.
    void Take( const ComponentManagerBase& manager, void* component )
    {
        if ( manager.m_isPlain )
            return;
        const std::size_t size = manager.m_componentSize, alignment = manager.m_componentAlignment;
        const bool fits =
            m_items.empty() && size <= sizeof( m_memory ) && alignment <= alignof( std::max_align_t );
        if ( void* const value = fits ? m_memory : AllocatorCore().Allocate( size, alignment ) )
        {
            manager.m_moveConstructor( value, component );
            m_items.push_back( { &manager, value } );
        }
    }

private:
    struct Item
    {
        const ComponentManagerBase* manager;
        void* value;
    };

    SmallVector<Item, 4> m_items;
    alignas( std::max_align_t ) std::byte m_memory[128]; ///< for the first, which mostly is the only one
};

} // namespace Vorl

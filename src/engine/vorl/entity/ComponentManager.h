#pragma once

#include <vorl/entity/ComponentCallbackList.h>

namespace Vorl
{

class EcsBase;
class Type;
class World;

/// What a store knows of a component type: how its values are made, copied, moved and destroyed, and who
/// wants to know when they are. Copies of a store share its managers.
///
/// A value that changes its address is moved, and what is left at the old one is destroyed. That
/// happens when its entity gets or loses another component, and when it takes the place of one that goes. Those
/// who are told of it go by the two addresses and leave the store alone, which is in the middle of the change.
class ComponentManagerBase
{
public:
    virtual ~ComponentManagerBase() = default;

    /// Called once when the component type has been registered with a world.
    virtual void OnRegistered( World& ) {}

    /// Takes over what the type's description says; a store calls it on registration.
    void SetComponentType( const Type& type, int componentId );

    const Type& GetComponentType() const { return *m_type; }

    /// False for types whose components are left out of saved stores, and of copies.
    bool IsStored() const;

    /// Tell those who listen. They may change the store in any way, but leave an entity as it is that is about to lose
    /// the component. Each gets the component where it lies by then, and is not called when it is gone.
    void NotifyComponentCreated( EcsBase& store, Entity ent, void* component ) const
    {
        if ( !m_createdCallbacks.IsEmpty() )
            Notify( m_createdCallbacks, store, ent, component );
    }

    void NotifyComponentRemoved( EcsBase& store, Entity ent, void* component ) const
    {
        if ( !m_removedCallbacks.IsEmpty() )
            Notify( m_removedCallbacks, store, ent, component );
    }

    void NotifyComponentMoved( Entity ent, void* from, void* to ) const;

    /// Moves a component into empty memory, announces that, and destroys what is left.
    void MoveComponent( Entity ent, void* from, void* to ) const
    {
        m_moveConstructor( to, from );
        if ( !m_movedCallbacks.IsEmpty() ) [[unlikely]]
            NotifyComponentMoved( ent, from, to );
        if ( !m_isPlain )
            m_destructor( from );
    }

    ComponentCallbackList<void*> m_createdCallbacks;      ///< after a component was created
    ComponentCallbackList<void*> m_removedCallbacks;      ///< before one is removed
    ComponentCallbackList<void*, void*> m_movedCallbacks; ///< after one went from one address to another

    void ( *m_destructor )( void* component ) = nullptr;
    void ( *m_constructor )( void* component ) = nullptr;
    void ( *m_moveConstructor )( void* component, void* source ) = nullptr;
    void ( *m_copyConstructor )( void* component, const void* source ) = nullptr;
    bool m_isPlain = false; ///< its destructor does nothing
    int m_componentId = -1;
    std::uint32_t m_componentSize = 0;
    std::uint32_t m_componentAlignment = 1;
    TypeHash m_typeHash = TypeHash::None;

private:
    void Notify(
        const ComponentCallbackList<void*>& callbacks, EcsBase& store, Entity ent, void* component ) const;

    const Type* m_type = nullptr;
};

} // namespace Vorl

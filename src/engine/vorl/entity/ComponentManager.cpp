#include <vorl/entity/ComponentManager.h>

#include <vorl/entity/EcsBase.h>
#include <vorl/reflection/TypeOperationsOf.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void ComponentManagerBase::SetComponentType( const Type& type, int componentId )
{
    const TypeOperations& operations = type.GetOperations();
    m_moveConstructor = operations.moveConstruct;
    m_copyConstructor = operations.copyConstruct;
    m_constructor = operations.construct;
    m_destructor = operations.destroy;
    m_isPlain = m_destructor == &Detail::DestroyNothing;
    VORL_ASSERT( m_moveConstructor );
    VORL_ASSERT( m_copyConstructor );
    VORL_ASSERT( m_constructor );
    VORL_ASSERT( m_destructor );
    m_componentSize = std::uint32_t( type.GetSize() );
    m_componentAlignment = std::uint32_t( type.GetAlignment() );
    m_componentId = componentId;
    m_typeHash = type.GetHash();
    m_type = &type;
}

void ComponentManagerBase::Notify(
    const ComponentCallbackList<void*>& callbacks, EcsBase& store, Entity ent, void* component ) const
{
    callbacks.CallRenewed(
        [&]( void*& place )
        {
            place = store.IsAlive( ent ) ? store.GetComponent( ent, m_componentId, COMPONENT_READ ) : nullptr;
            return place != nullptr;
        },
        ent, component );
}

void ComponentManagerBase::NotifyComponentMoved( Entity ent, void* from, void* to ) const
{
    m_movedCallbacks( ent, from, to );
}

bool ComponentManagerBase::IsStored() const
{
    return !( m_type->GetFlags() & TF_NO_LAYOUT_CHECK );
}

} // namespace Vorl

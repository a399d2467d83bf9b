#include <vorl/entity/ComponentSerializer.h>

#include <vorl/entity/ComponentManager.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void ComponentSerializer::Register( TypeHash componentType, const FuncPack& funcPack )
{
    // Types without fields are not made to be stored.
    const Type* const stored = GetTypeRegistry().FindType( funcPack.m_typeHash );
    if ( stored && !stored->GetFields().empty() && !stored->IsLayoutOptimal( false ) )
    {
        const Message message( "Component ", stored->GetName(), " is not fully serializable." );
        Assert( message );
        if ( IsLoggingEnabled() )
            LogWithLocation( Message( " ", message ) );
    }
    if ( !funcPack.m_isDirect )
    {
        VORL_ASSERT( funcPack.m_packFunc );
        VORL_ASSERT( funcPack.m_unpackFunc );
    }

    if ( std::size_t( funcPack.m_componentId ) >= m_componentConvertionInfoVec.size() )
        m_componentConvertionInfoVec.resize( funcPack.m_componentId + 1 );
    m_componentConvertionInfoVec[funcPack.m_componentId] = funcPack;
    m_typeHashToFuncPackMap[funcPack.m_typeHash] = funcPack;
    m_typeHashToFuncPackMap.try_emplace( componentType, funcPack );
}

void ComponentSerializer::RegisterDirect( const ComponentManagerBase& manager )
{
    FuncPack funcPack;
    funcPack.m_componentId = manager.m_componentId;
    funcPack.m_typeHash = manager.m_typeHash;
    Register( manager.m_typeHash, funcPack );
}

const FuncPack* ComponentSerializer::FindPack( TypeHash typeHash ) const
{
    const auto it = m_typeHashToFuncPackMap.find( typeHash );
    return it != m_typeHashToFuncPackMap.end() ? &it->second : nullptr;
}

const FuncPack* ComponentSerializer::FindPack( int componentId ) const
{
    if ( std::size_t( componentId ) >= m_componentConvertionInfoVec.size() )
        return nullptr;
    const FuncPack& funcPack = m_componentConvertionInfoVec[componentId];
    return funcPack.m_componentId != -1 ? &funcPack : nullptr;
}

bool ComponentSerializer::Unpack(
    int componentId, Entity ent, World* world, const EntityTemplate* source ) const
{
    const bool isInside = std::size_t( componentId ) < m_componentConvertionInfoVec.size();
    if ( !isInside )
        Assert( "componentId < m_componentConvertionInfoVec.size()" );
    const FuncPack& funcPack = isInside ? m_componentConvertionInfoVec[componentId] : FuncPack();
    VORL_ASSERT( !isInside || funcPack.m_componentId != -1 );
    if ( !funcPack.m_unpackFunc )
        return false;
    funcPack.m_unpackFunc( ent, world, source );
    return true;
}

} // namespace Vorl

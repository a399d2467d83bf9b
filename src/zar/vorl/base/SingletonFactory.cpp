#include <vorl/base/SingletonFactory.h>

#include <vorl/base/UnorderedMap.h>
#include <vorl/report/Report.h>

namespace Vorl
{

struct SingletonFactory::Entries : UnorderedMap<std::type_index, void*>
{
};

SingletonFactory* SingletonFactory::Instance()
{
    static constinit SingletonFactory factory;
    static_assert( std::is_trivially_destructible_v<SingletonFactory>, "static destructors still use it" );
    return &factory;
}

void* SingletonFactory::Find( std::type_index type ) const
{
    if ( !m_entries )
        return nullptr;
    const auto found = m_entries->find( type );
    return found == m_entries->end() ? nullptr : found->second;
}

void* SingletonFactory::Require( std::type_index type ) const
{
    void* object = Find( type );
    if ( !object )
        VORL_ABORT( "it != m_singletons.end()" );
    return object;
}

void SingletonFactory::RequireAbsent( std::type_index type ) const
{
    if ( Find( type ) )
        VORL_ABORT( "it == m_singletons.end()" );
}

void SingletonFactory::Add( std::type_index type, void* object )
{
    if ( !m_entries )
        m_entries = new Entries;
    m_entries->emplace( type, object );
}

} // namespace Vorl

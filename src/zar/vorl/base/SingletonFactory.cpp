#include <vorl/base/SingletonFactory.h>

#include <map>

#include <vorl/memory/DebugAllocator.h>
#include <vorl/report/Report.h>

namespace Vorl
{

struct SingletonFactory::Entries
{
    std::map<std::type_index, void*> objects;
};

SingletonFactory::SingletonFactory()
    : m_entries( new Entries )
{
}

SingletonFactory* SingletonFactory::Instance()
{
    static SingletonFactory* const factory = new SingletonFactory;
    return factory;
}

void* SingletonFactory::Find( std::type_index type ) const
{
    const auto found = m_entries->objects.find( type );
    return found == m_entries->objects.end() ? nullptr : found->second;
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
    m_entries->objects.emplace( type, object );
}

} // namespace Vorl

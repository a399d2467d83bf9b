#include <vorl/reflection/TypeRegistrar.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/reflection/TypeRegistry.h>
#include <vorl/report/Report.h>

namespace Vorl
{

bool TypeRegistrar::registerType( TypeHash hash, Callback callback )
{
    if ( m_typeCallbacks.try_emplace( hash, callback ).second )
        return false;
    Assert( "ERROR: possible type collision!" );
    return true;
}

void TypeRegistrar::RunAll( TypeRegistry& registry )
{
    for ( const auto& [hash, callback] : m_typeCallbacks )
        if ( registry.BeginRegistration( hash ) )
            callback( registry );
}

TypeRegistrar& GetTypeRegistrar()
{
    return *GetSingleton<TypeRegistrar>();
}

} // namespace Vorl

#include <vorl/config/ConfigVarRegistry.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void ConfigVarRegistry::Add( const UtfString& name, ConfigVariableBase* variable )
{
    bool added;
    {
        const std::lock_guard lock( m_mutex );
        added = m_variables.emplace( name, variable ).second;
    }
    if ( !added )
        Assert( Message( '"', name.View(), "\": duplicated ConfigVariable name!" ) );
}

void ConfigVarRegistry::Remove( const UtfString& name, ConfigVariableBase* variable )
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_variables.find( name );
    if ( found != m_variables.end() && found->second == variable )
        m_variables.erase( found );
}

ConfigVariableBase* ConfigVarRegistry::Find( UtfStringView name ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_variables.find( name );
    return found == m_variables.end() ? nullptr : found->second;
}

Vector<ConfigVariableBase*> ConfigVarRegistry::GetVariables() const
{
    const std::lock_guard lock( m_mutex );
    Vector<ConfigVariableBase*> variables;
    variables.reserve( m_variables.size() );
    for ( const auto& [name, variable] : m_variables )
        variables.push_back( variable );
    return variables;
}

ConfigVarRegistry* GetConfigVarRegistry()
{
    return GetSingleton<ConfigVarRegistry>();
}

} // namespace Vorl

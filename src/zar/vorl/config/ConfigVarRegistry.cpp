#include <vorl/config/ConfigVarRegistry.h>

#include <algorithm>

#include <vorl/base/SingletonFactory.h>
#include <vorl/config/ConfigVariableBase.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

/// Where the variable of a name stands, or would.
auto FindPlace( const Vector<ConfigVariableBase*>& variables, UtfStringView name )
{
    return std::lower_bound( variables.begin(), variables.end(), name,
        []( const ConfigVariableBase* variable, UtfStringView key ) { return variable->GetName() < key; } );
}

} // namespace

void ConfigVarRegistry::Add( ConfigVariableBase* variable )
{
    const UtfString& name = variable->GetName();
    {
        const std::lock_guard lock( m_mutex );
        const auto place = FindPlace( m_variables, name );
        if ( place == m_variables.end() || ( *place )->GetName() != name )
        {
            m_variables.insert( place, variable );
            return;
        }
    }
    Assert( Message( '"', name.View(), "\": duplicated ConfigVariable name!" ) );
}

void ConfigVarRegistry::Remove( ConfigVariableBase* variable )
{
    const std::lock_guard lock( m_mutex );
    const auto place = FindPlace( m_variables, variable->GetName() );
    if ( place != m_variables.end() && *place == variable )
        m_variables.erase( place );
}

ConfigVariableBase* ConfigVarRegistry::Find( UtfStringView name ) const
{
    const std::lock_guard lock( m_mutex );
    const auto place = FindPlace( m_variables, name );
    return place != m_variables.end() && ( *place )->GetName() == name ? *place : nullptr;
}

Vector<ConfigVariableBase*> ConfigVarRegistry::GetVariables() const
{
    const std::lock_guard lock( m_mutex );
    return m_variables;
}

ConfigVarRegistry* GetConfigVarRegistry()
{
    return GetSingleton<ConfigVarRegistry>();
}

} // namespace Vorl

#pragma once

#include <mutex>

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>

namespace Vorl
{

class ConfigVariableBase;

/// All configuration variables by name. Variables enter and leave it by themselves.
class ConfigVarRegistry
{
public:
    /// A name that is taken is reported, and stays with the variable that has it.
    void Add( const UtfString& name, ConfigVariableBase* variable );

    /// Frees the name if it belongs to this very variable.
    void Remove( const UtfString& name, ConfigVariableBase* variable );

    /// The variable of that name, or null.
    ConfigVariableBase* Find( UtfStringView name ) const;

    /// The variables in the order of their names.
    Vector<ConfigVariableBase*> GetVariables() const;

private:
    mutable std::mutex m_mutex;
    Map<UtfString, ConfigVariableBase*> m_variables;
};

/// The process's registry.
ConfigVarRegistry* GetConfigVarRegistry();

} // namespace Vorl

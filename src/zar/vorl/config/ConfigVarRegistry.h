#pragma once

#include <mutex>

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
    void Add( ConfigVariableBase* variable );

    /// Frees the name if it belongs to this very variable.
    void Remove( ConfigVariableBase* variable );

    /// The variable of that name, or null.
    ConfigVariableBase* Find( UtfStringView name ) const;

    /// The variables in the order of their names.
    Vector<ConfigVariableBase*> GetVariables() const;

private:
    mutable std::mutex m_mutex;
    Vector<ConfigVariableBase*> m_variables; // ordered by name
};

/// The process's registry.
ConfigVarRegistry* GetConfigVarRegistry();

} // namespace Vorl

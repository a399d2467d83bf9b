#pragma once

#include <vorl/entity/ComponentAccessChecker.h>

namespace Vorl
{

/// While it lives, the calling thread may do everything with the components of a world, and nobody else may.
class FullComponentAccess
{
public:
    FullComponentAccess( ComponentAccessChecker& checker, const ComponentUser& user )
        : m_checker( checker )
    {
        m_checker.LockGlobalReadWriteMask( ~ComponentMask(), user );
        m_checker.SetThreadLocalAccess( ~ComponentMask() );
    }

    ~FullComponentAccess()
    {
        m_checker.UnlockGlobalReadWriteMask( ~ComponentMask() );
        m_checker.SetThreadLocalAccess( {} );
    }

    FullComponentAccess( const FullComponentAccess& ) = delete;
    FullComponentAccess& operator=( const FullComponentAccess& ) = delete;

private:
    ComponentAccessChecker& m_checker;
};

} // namespace Vorl

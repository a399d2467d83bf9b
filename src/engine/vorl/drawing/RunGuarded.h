#pragma once

#include <exception>

namespace Vorl
{

/// Reports it as the workers report what tasks throw.
void ReportException( std::exception_ptr exception );

/// Calls a function. What it throws is reported and gives false, so that one bad thing does not cost the frame.
template<class Function>
bool RunGuarded( Function&& function )
{
    try
    {
        function();
        return true;
    }
    catch ( ... )
    {
        ReportException( std::current_exception() );
        return false;
    }
}

} // namespace Vorl

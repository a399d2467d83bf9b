#include <vorl/base/Vector.h>

#include <stdexcept>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

void ReportOutOfBounds( std::size_t index, std::size_t size, std::source_location location )
{
    Assert( Message( "ERROR: index=", index, " is out of bounds=", size ), location );
    throw std::out_of_range( "vector::at out of range" );
}

void ReportEmpty( std::source_location location )
{
    Assert( "!base_t::empty()", location );
    throw std::out_of_range( "vector is empty" );
}

} // namespace Vorl

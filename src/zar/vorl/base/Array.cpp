#include <vorl/base/Array.h>

#include <stdexcept>

#include <vorl/report/Report.h>

namespace Vorl
{

void ReportArrayIndex()
{
    Assert( "idx >= 0 && idx < ( int )N" );
    throw std::out_of_range( "array::at out of range" );
}

} // namespace Vorl

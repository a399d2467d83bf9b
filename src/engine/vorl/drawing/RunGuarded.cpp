#include <vorl/drawing/RunGuarded.h>

#include <vorl/concurrent/TaskScheduler.h>

namespace Vorl
{

void ReportException( std::exception_ptr exception )
{
    GetInlineExecutor().submit( [&] { std::rethrow_exception( exception ); } );
}

} // namespace Vorl

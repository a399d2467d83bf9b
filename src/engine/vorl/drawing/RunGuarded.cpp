#include <vorl/drawing/RunGuarded.h>

#include <vorl/concurrent/Executor.h>

namespace Vorl
{

void ReportException( std::exception_ptr exception )
{
    GetInlineExecutor().Submit( [&] { std::rethrow_exception( exception ); } );
}

} // namespace Vorl

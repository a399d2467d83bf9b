#include <stdexcept>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <platform/hlsl/ProcessCopy.h>

#ifndef VORL_SYSTEM_HEAP // with which there are no copies
TEST( ProcessCopy, EndsWithWhatItThrowsInsteadOfGoingOnAsASecondGame )
{
    siginfo_t end{};
    try
    {
        Hlsl::CallInCopy(
            []( Hlsl::Line& original )
            {
                original.Send( std::to_string( getpid() ) );
                throw std::runtime_error( "" );
            },
            [&]( Hlsl::Line& copy )
            { waitid( P_PID, id_t( std::stoi( copy.Receive().value() ) ), &end, WEXITED | WNOWAIT ); } );
    }
    catch ( const std::runtime_error& )
    {
        _exit( EXIT_SUCCESS );
    }
    EXPECT_EQ( end.si_status, EXIT_FAILURE );
}
#endif

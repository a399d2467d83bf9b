#include <stdexcept>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <platform/hlsl/ProcessCopy.h>

TEST( ProcessCopy, EndsWithWhatItThrowsInsteadOfGoingOnAsASecondGame )
{
    siginfo_t end{};
    try
    {
        Hlsl::CallInCopy( []( Hlsl::Line& ) { throw std::runtime_error( "" ); },
            [&]( Hlsl::Line& copy )
            {
                EXPECT_FALSE( copy.Receive() );
                waitid( P_ALL, 0, &end, WEXITED | WNOWAIT );
            } );
    }
    catch ( const std::runtime_error& )
    {
        _exit( EXIT_SUCCESS );
    }
    EXPECT_EQ( end.si_status, EXIT_FAILURE );
}

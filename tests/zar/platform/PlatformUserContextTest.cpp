#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <platform/gdk/Host.h>

#include <vorl/platform/PlatformUserContext.h>

using namespace Vorl;

TEST( PlatformUserContext, HoldsWhatThePlatformGives )
{
    Gdk::Host& host = Gdk::GetHost();
    constexpr Gdk::HRESULT cFailure = Gdk::HRESULT( 0x8923500Fu );

    const struct
    {
        const char* configuration;
        Gdk::HRESULT context, userId, gameSave;
        int handles;
        std::uint64_t id;
        Texts reports;
    } cases[] = {
        { "game", 0, 0, 0, 3, 77, {} },
        { "", 0, 0, cFailure, 2, 77, {} },
        { "game", 0, cFailure, cFailure, 2, 0,
            { "ERROR: XblContextGetXboxUserId failed with result=0x8923500f",
                "ERROR: XGameSaveInitializeProvider failed with result=0x8923500f" } },
        { "game", cFailure, 0, 0, 2, 0,
            { "ERROR: XblContextCreateHandle failed with result=0x8923500f",
                "ERROR: XblContextGetXboxUserId failed with result=0x80070057" } },
    };

    for ( const auto& expected : cases )
    {
        host.contextResult = expected.context;
        host.userIdResult = expected.userId;
        host.gameSaveResult = expected.gameSave;
        ReportRecorder reports;
        {
            const PlatformUserContext context( host.SignIn( 77 ), expected.configuration );
            EXPECT_EQ( host.openHandles, expected.handles );
            EXPECT_EQ( context.GetXboxUserId(), expected.id );
        }
        EXPECT_EQ( host.openHandles, 0 );
        EXPECT_EQ( reports.TakeAssertions(), expected.reports );
    }
    host = {};
}

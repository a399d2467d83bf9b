#include <cstring>
#include <filesystem>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>

#include <platform/win32/Host.h>

#include <vorl/platform/WindowScreenshot.h>

using namespace Vorl;

namespace
{

class WindowScreenshot : public testing::Test
{
protected:
    void SetUp() override
    {
        m_host.Reset();
        m_window = Win32::CreateWindowExW(
            0, &Win32::DefWindowProcW, u"", Win32::WS_POPUP | Win32::WS_VISIBLE, 100, 50, 640, 360 );
    }

    void TearDown() override { m_host.Reset(); }

    Win32::Host& m_host = Win32::GetHost();
    Win32::HWND m_window = nullptr;
    const TemporaryFolder m_folder;
};

} // namespace

TEST_F( WindowScreenshot, HoldsTheScreenScaledToTheWindow )
{
    // The left half red, the right half blue, the lowest third black.
    for ( int y = 0; y < 720; ++y )
        for ( int x = 0; x < 1920; ++x )
            m_host.screen.At( x, y ) = x < 960 ? 0xFF0000 : 0x0000FF;

    ASSERT_TRUE( SaveWindowScreenshot( m_window, true, m_folder / "shot.bmp" ) );
    const std::string bytes = ReadWholeFile( m_folder / "shot.bmp" );
    ASSERT_EQ( bytes.size(), 54u + 640 * 360 * 4 );

    const auto number = [&bytes]( std::size_t offset )
    {
        std::uint32_t value;
        std::memcpy( &value, bytes.data() + offset, 4 );
        return value;
    };
    EXPECT_EQ( bytes.substr( 0, 2 ), "BM" );
    const std::uint32_t header[] = { std::uint32_t( bytes.size() ), 0, 54, 40, 640, 360, 32 << 16 | 1 };
    for ( std::size_t i = 0; i < std::size( header ); ++i )
        EXPECT_EQ( number( 2 + 4 * i ), header[i] ) << i;
    for ( std::size_t offset = 30; offset < 54; ++offset )
        EXPECT_EQ( bytes[offset], 0 );

    const auto pixel = [&]( std::size_t x, std::size_t y )
    { return number( 54 + ( ( 359 - y ) * 640 + x ) * 4 ); };
    EXPECT_EQ( pixel( 0, 0 ), 0xFF0000u );
    EXPECT_EQ( pixel( 319, 200 ), 0xFF0000u );
    EXPECT_EQ( pixel( 320, 200 ), 0x0000FFu );
    EXPECT_EQ( pixel( 0, 359 ), 0u );
}

TEST_F( WindowScreenshot, NeedsAWindowInFront )
{
    EXPECT_FALSE( SaveWindowScreenshot( m_window, false, m_folder / "shot.bmp" ) );
    Win32::ShowWindow( m_window, Win32::SW_FORCEMINIMIZE );
    EXPECT_FALSE( SaveWindowScreenshot( m_window, true, m_folder / "shot.bmp" ) );
    EXPECT_FALSE( SaveWindowScreenshot( nullptr, true, m_folder / "shot.bmp" ) );
    EXPECT_TRUE( std::filesystem::is_empty( m_folder / "" ) );
}

TEST_F( WindowScreenshot, TellsWhenTheFileCannotBeWritten )
{
    ReportRecorder reports;
    EXPECT_FALSE( SaveWindowScreenshot( m_window, true, m_folder / "missing/shot.bmp" ) );
}

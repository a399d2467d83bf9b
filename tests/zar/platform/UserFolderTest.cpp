#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <optional>

#include <gmock/gmock.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>

#include <vorl/io/Path.h>
#include <vorl/platform/UserFolder.h>

using namespace Vorl;

namespace
{

class UserFolder : public testing::Test
{
protected:
    void SetUp() override
    {
        for ( auto& [name, value] : m_environment )
            if ( const char* present = std::getenv( name ) )
                value = present;
        setenv( "HOME", ( m_root / "home" ).c_str(), 1 );
        setenv( "TMPDIR", ( m_root / "temporary" ).c_str(), 1 );
        unsetenv( "XDG_CONFIG_HOME" );
        SetUserFolderName( "" );
    }

    void TearDown() override
    {
        for ( const auto& [name, value] : m_environment )
            value ? setenv( name, value->c_str(), 1 ) : unsetenv( name );
        SetUserFolderName( "" );
    }

    /// The user folder, which must exist, by its path below the test's own.
    std::string Get() const
    {
        const std::string path = ToSystemPath( GetUserFolderPath() ).c_str();
        EXPECT_TRUE( std::filesystem::is_directory( path ) ) << path;
        return std::filesystem::relative( path, m_root / "" );
    }

    const TemporaryFolder m_root;
    std::pair<const char*, std::optional<std::string>> m_environment[3] = {
        { "HOME", {} }, { "TMPDIR", {} }, { "XDG_CONFIG_HOME", {} } };
};

} // namespace

TEST_F( UserFolder, IsSettledOnceTheApplicationHasAName )
{
    EXPECT_EQ( Get(), "temporary/test_zar_platform" );
    SetUserFolderName( "MeshKiln" );
    EXPECT_EQ( Get(), "home/Documents/MeshKiln" );
    setenv( "HOME", "/elsewhere", 1 );
    EXPECT_EQ( Get(), "home/Documents/MeshKiln" );
}

TEST_F( UserFolder, IsTemporaryWithoutDocuments )
{
    std::ofstream( m_root / "home" ) << "not a folder";
    SetUserFolderName( "MeshKiln" );
    ReportRecorder reports;
    EXPECT_EQ( Get(), "temporary/test_zar_platform" );
    EXPECT_EQ( Get(), "temporary/test_zar_platform" );
    EXPECT_THAT(
        reports.TakeLines(), testing::ElementsAre( testing::HasSubstr( "home/Documents/MeshKiln" ) ) );
}

TEST_F( UserFolder, StaysOneFolderWhateverTheName )
{
    SetUserFolderName( "Either/Or" );
    EXPECT_EQ( Get(), "home/Documents/Either_Or" );
}

TEST_F( UserFolder, LiesWhereTheDesktopKeepsDocuments )
{
    std::filesystem::create_directories( m_root / "home/.config" );
    const std::pair<std::string, const char*> cases[] = {
        { "$HOME/Schriften/Eigene", "home/Schriften/Eigene/MeshKiln" },
        { m_root / "disk", "disk/MeshKiln" },
    };
    for ( const auto& [setting, expected] : cases )
    {
        std::ofstream( m_root / "home/.config/user-dirs.dirs" )
            << "# folders\nXDG_MUSIC_DIR=\"$HOME/Musik\"\nXDG_DOCUMENTS_DIR=\"" << setting << "\"\n";
        SetUserFolderName( "MeshKiln" );
        EXPECT_EQ( Get(), expected );
    }
}

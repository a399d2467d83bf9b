#include <vorl/io/OutputFiles.h>

#include <fstream>

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include <support/TemporaryFolder.h>

namespace
{

TEST( OutputFiles, TakeAwayWhatAKilledRunHasLeftOfThem )
{
    const pid_t killed = fork();
    if ( killed == 0 )
        _exit( 0 );
    ASSERT_EQ( waitpid( killed, nullptr, 0 ), killed );

    const TemporaryFolder folder;
    const std::string gone = "." + std::to_string( killed ) + ".part";
    const std::string running = "game." + std::to_string( getppid() ) + ".part";
    for ( const std::string& name : { "game" + gone, "other" + gone, running, std::string( "game.part" ) } )
        std::ofstream( folder / name ) << "half";
    Vorl::OutputFiles files;
    files.Add( ( folder / "game" ).c_str(), {} );
    files.Write();

    std::vector<std::string> names;
    for ( const auto& file : std::filesystem::directory_iterator( folder / "" ) )
        names.push_back( file.path().filename() );
    EXPECT_THAT( names, testing::UnorderedElementsAre( "game", "other" + gone, running, "game.part" ) );
}

} // namespace

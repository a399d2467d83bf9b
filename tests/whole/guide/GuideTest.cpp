#include <regex>

#include <gtest/gtest.h>

#include <support/WholeFiles.h>

namespace fs = std::filesystem;

static const fs::path cRoot = ROOT;

TEST( Guide, ShowsTheSampleAsItIs )
{
    const std::string guide = ReadWholeFile( cRoot / "docs/guide.md" );
    for ( const auto& file : fs::directory_iterator( cRoot / "samples/healing" ) )
        EXPECT_NE( guide.find( "\n" + ReadWholeFile( file.path() ) + "```\n" ), std::string::npos )
            << file.path();
}

TEST( Guide, NamesOnlyFilesThatThereAre )
{
    const std::string guide = ReadWholeFile( cRoot / "docs/guide.md" );
    const std::regex path( "`([a-z_][A-Za-z0-9_/]*/[A-Za-z0-9_]+\\.[a-z_]+)`" );
    int count = 0;
    for ( std::sregex_iterator match( guide.begin(), guide.end(), path ), end; match != end;
          ++match, ++count )
    {
        bool isThere = false;
        for ( const char* folder : { "", "src/zar/vorl", "src/engine/vorl", "src/radu/vorl" } )
            isThere |= fs::exists( cRoot / folder / ( *match )[1].str() );
        EXPECT_TRUE( isThere ) << ( *match )[1];
    }
    EXPECT_GT( count, 30 );
}

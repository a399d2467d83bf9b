#include <filesystem>

#include <gtest/gtest.h>
#include <support/TemporaryFolder.h>

#include <vorl/io/NativeFilePath.h>
#include <vorl/io/Path.h>

using namespace Vorl;

TEST( Path, IsTakenApart )
{
    const struct
    {
        const char* path;
        const char* directory;
        const char* name;
        const char* stem;
        const char* extension;
    } cases[] = {
        { "data\\mesh\\tree.lod.mesh", "data\\mesh", "tree.lod.mesh", "tree.lod", "mesh" },
        { "tree.mesh", "tree.mesh", "tree.mesh", "tree", "mesh" },
        { "a.b\\c", "a.b", "c", "c", "" },
        { "a\\b.", "a", "b.", "b", "" },
        { "a\\", "a", "", "", "" },
        { "Wälder\\Bäume.mesh", "Wälder", "Bäume.mesh", "Bäume", "mesh" },
        { "", "", "", "", "" },
    };

    for ( const auto& [path, directory, name, stem, extension] : cases )
    {
        EXPECT_EQ( GetDirectory( path ), directory ) << path;
        EXPECT_EQ( GetFileName( path ), name ) << path;
        EXPECT_EQ( GetFileNameWithoutExtension( path ), stem ) << path;
        EXPECT_EQ( GetExtension( path ), extension ) << path;
    }
}

TEST( Path, GrowsWithOneSeparator )
{
    const struct
    {
        const char* path;
        const char* component;
        const char* joined;
    } cases[] = {
        { "data", "mesh", "data\\mesh" },
        { "data\\\\", "\\\\mesh\\", "data\\mesh\\" },
        { "", "\\mesh", "\\mesh" },
        { "data\\", "", "data\\" },
        { "data\\\\", "\\", "data" },
        { "\\", "mesh", "\\mesh" },
        { "\\", "\\", "\\" },
    };

    for ( const auto& [path, component, joined] : cases )
    {
        UtfString result( path );
        AppendPath( result, component );
        EXPECT_EQ( result, joined ) << path << " + " << component;
    }
}

TEST( Path, HoldsOneKindOfSeparator )
{
    EXPECT_EQ( NativeFilePath( "data/mesh\\tree.mesh" ).path, "data\\mesh\\tree.mesh" );
    EXPECT_EQ( ToSystemPath( "data/mesh\\tree.mesh" ), "data/mesh/tree.mesh" );
}

TEST( Path, MakesEveryMissingDirectory )
{
    const TemporaryFolder folder;
    EXPECT_EQ( CreateDirectories( ToNativePath( folder / "a/b/c" ) ), 0 );
    EXPECT_TRUE( std::filesystem::is_directory( folder / "a/b/c" ) );
    EXPECT_EQ( CreateDirectories( ToNativePath( folder / "a/b/c/" ) ), 0 );
    EXPECT_TRUE( IsDirectory( ToNativePath( folder / "a/b" ) ) );

    std::filesystem::create_symlink( "nowhere", folder / "a/link" );
    EXPECT_EQ( CreateDirectories( ToNativePath( folder / "a/link/d" ) ), -1 );
    EXPECT_EQ( CreateDirectories( "" ), -1 );
}

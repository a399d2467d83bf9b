#include <csignal>
#include <filesystem>
#include <fstream>

#include <gmock/gmock.h>
#include <mesh_kiln/conversion/CommandLine.h>
#include <mesh_kiln/conversion/SpareProcess.h>
#include <support/Converter.h>
#include <sys/resource.h>
#include <unistd.h>
#include <vorl/io/OutputFiles.h>

#include "ConvertedModel.h"

using namespace Samples;
using testing::HasSubstr;

namespace
{

std::string MakeScene( FbxForm form = FbxForm::Binary )
{
    FbxScene scene;
    scene.AddGeometry( scene.AddNode( "crate", 0, {}, "Mesh" ), MakeBox( "crate", { 2, 2, 2 } ) );
    return scene.Write( form );
}

/// A skin that moves a point that the mesh does not have. The parser crashes on it.
std::string MakeCrashingScene()
{
    FbxScene scene;
    const auto node = scene.AddNode( "crate", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( node, MakeBox( "crate", { 2, 2, 2 } ) );
    scene.AddSkin( shape, node, { { scene.AddNode( "bone", 0, {}, "LimbNode" ), { 99999 }, { 1 } } } );
    return scene.Write( FbxForm::Binary );
}

std::string MakeFlatCollision()
{
    FbxScene scene;
    scene.AddGeometry( scene.AddNode( "collision", 0, {}, "Mesh" ), MakeBox( "flat", { 2, 0, 0 } ) );
    return scene.Write( FbxForm::Binary );
}

} // namespace

TEST( Program, WithoutArgumentsTellsHowItIsCalled )
{
    const ConverterOutcome outcome = RunConverter( "" );
    EXPECT_EQ( outcome.status, 0 );
    EXPECT_THAT( outcome.output, HasSubstr( std::string( MeshKiln::Usage ) + "\n" ) );
}

TEST( Program, HelpExplainsTheSwitches )
{
    const ConverterOutcome outcome = RunConverter( "--help" );
    EXPECT_EQ( outcome.status, 0 );
    EXPECT_THAT( outcome.output, HasSubstr( MeshKiln::Usage ) );
    EXPECT_THAT( outcome.output, testing::ContainsRegex( "create_blueprint +has ShapeDesk .* \\(0\\)" ) );
}

TEST( Program, ConvertsWhoeverReadsItsOutput )
{
    const TemporaryFolder folder;
    WriteWholeFile( folder / "crate.fbx", MakeScene() );
    for ( const char* output : { ">&-; true", "| true" } )
    {
        const std::string errors = folder / "errors";
        RunConverter( "'" + folder / "crate.fbx" + "' 2>'" + errors + "' " + output );
        EXPECT_EQ( ReadWholeFile( errors ), "" ) << output;
        EXPECT_TRUE( std::filesystem::remove( folder / "crate.mesh" ) ) << output;
    }
}

TEST( Program, BrokenFilesEndInASentenceAndLeaveOldFilesAlone )
{
    const std::string binary = MakeScene(), text = MakeScene( FbxForm::Text );
    std::vector<std::pair<std::string, std::string>> cases{
        { "", "it is empty" },
        { "hello", "no FBX scene" },
        { "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n", "no FBX scene" },
        { std::string( 5000, '\0' ), "no FBX scene" },
        { ReadWholeFile( "/proc/self/exe" ).substr( 0, 100000 ), "no FBX scene" },
        { FbxScene().Write( FbxForm::Binary ), "it has no triangles" },
        { MakeCrashingScene(), "it is damaged" },
        { MakeFlatCollision(), "it has no triangles with an area" },
    };
    for ( const int part : { 5, 20, 35, 50, 65, 80 } )
    {
        cases.push_back( { binary.substr( 0, binary.size() * part / 100 ), "it is damaged" } );
        cases.push_back( { text.substr( 0, text.size() * part / 100 ), "cannot be converted" } );
    }

    TemporaryFolder folder;
    const std::string input = folder / "a model.fbx", old = folder / "a model.mesh";
    std::ofstream( old ) << "old";
    for ( const auto& [content, expected] : cases )
    {
        std::ofstream( input, std::ios::binary ) << content;
        const ConverterOutcome outcome = RunConverter( "'" + input + "'" );
        EXPECT_EQ( outcome.status, 1 ) << outcome.output;
        EXPECT_THAT( outcome.output, HasSubstr( "\"" + input + "\" cannot be converted: " ) );
        EXPECT_THAT( outcome.output, HasSubstr( expected ) );
        EXPECT_EQ( ReadWholeFile( old ), "old" );
        EXPECT_EQ( std::distance( std::filesystem::directory_iterator( folder / "" ), {} ), 2 );
    }
}

TEST( Program, WhatCannotBeReadOrWrittenEndsInASentence )
{
    TemporaryFolder folder;
    const std::string input = folder / "model.fbx";
    std::ofstream( input, std::ios::binary ) << MakeScene();
    std::filesystem::create_directories( folder / "model.mesh/x" );
    std::filesystem::copy_file( input, folder / "scene.mesh" );
    const std::pair<std::string, const char*> cases[] = {
        { folder / "missing.fbx", "it cannot be read (No such file or directory)" },
        { folder / "", "it cannot be read (Is a directory)" },
        { input, "model.mesh\" cannot be written" },
        { folder / "scene.mesh", "it has the name of a file that it becomes" },
        { input + " 1 maybe", "\"maybe\" is neither 1 nor 0" },
        { input + " 1 1 1 0 0 0", "Too many arguments" },
        { input + " 0 1 0", "it has nothing of what was asked for" },
    };
    for ( const auto& [arguments, expected] : cases )
    {
        const ConverterOutcome outcome = RunConverter( arguments );
        EXPECT_EQ( outcome.status, 1 ) << outcome.output;
        EXPECT_THAT( outcome.output, HasSubstr( expected ) );
    }
    EXPECT_EQ( std::distance( std::filesystem::directory_iterator( folder / "" ), {} ), 3 );
    EXPECT_EQ( ReadWholeFile( folder / "scene.mesh" ), ReadWholeFile( input ) );
}

TEST( Program, StartsTheModelEditorWithEachMeshAsItIsNamed )
{
    namespace fs = std::filesystem;
    TemporaryFolder project;
    const std::string tool = project / "tools/bin/ShapeDesk.exe", program = project / "tools/bin/mesh_kiln";
    const std::string input = project / "a $(b) \"c\".fbx", result = project / "result";
    fs::create_directories( project / "tools/bin" );
    fs::copy_file( MESH_KILN, program );
    std::ofstream( input, std::ios::binary ) << MakeScene();

    ConverterOutcome outcome = RunConverter( "'" + input + "' 1 1 1 1", program );
    EXPECT_EQ( outcome.status, 1 );
    EXPECT_THAT( outcome.output, HasSubstr( "No blueprint was created" ) );

    // The real one is not part of this project. This one goes on until the program has ended.
    const std::string go = project / "go";
    std::ofstream( tool ) << "#!/bin/sh\nwhile [ ! -e '" + go +
                                 "' ]; do sleep 0.01; done\nprintf '%s' \"$*\" >'" + result + ".part'\nmv '" +
                                 result + ".part' '" + result + "'\n";
    fs::permissions( tool, fs::perms::owner_all );
    outcome = RunConverter( "'" + input + "' 1 1 1 1", program );
    EXPECT_EQ( outcome.status, 0 ) << outcome.output;
    std::ofstream( go ).close();
    for ( int i = 0; i < 500 && !fs::exists( result ); ++i )
        usleep( 10000 );
    EXPECT_EQ( ReadWholeFile( result ), "create_blueprint=" + ( project / "a $(b) \"c\".mesh" ) );
}

TEST( OutputFiles, WhatCannotBeWrittenLeavesTheOldFiles )
{
    TemporaryFolder folder;
    std::ofstream( folder / "a" ) << "old";
    const auto write = [&]( std::int64_t size )
    {
        Vorl::OutputFiles files;
        for ( const char* name : { "a", "b" } )
        {
            Vorl::MemoryStream content;
            content.Resize( name[0] == 'a' ? 10 : size );
            files.Add( folder / name, std::move( content ) );
        }
        files.Write();
    };
    // A limit to the size of files stands in for the disk; like that, it shows only when writing.
    const int status = MeshKiln::RunInSpareProcess(
        [&]() -> int
        {
            std::signal( SIGXFSZ, SIG_IGN );
            const rlimit limit{ 1000, 1000 };
            setrlimit( RLIMIT_FSIZE, &limit );
            try
            {
                write( 5000 );
            }
            catch ( const std::runtime_error& error )
            {
                std::_Exit( std::string( error.what() ).find( "b\" cannot be written (" ) != std::string::npos
                                ? 7
                                : 8 );
            }
            std::_Exit( 9 );
        } );
    EXPECT_EQ( status, 7 );
    EXPECT_EQ( ReadWholeFile( folder / "a" ), "old" );
    EXPECT_EQ( std::distance( std::filesystem::directory_iterator( folder / "" ), {} ), 1 );

    std::filesystem::create_directory( folder / "b" );
    EXPECT_THROW( write( 5000 ), std::runtime_error );
    EXPECT_EQ( ReadWholeFile( folder / "a" ), "old" );
    std::filesystem::remove( folder / "b" );

    write( 5000 );
    EXPECT_EQ( std::filesystem::file_size( folder / "a" ), 10u );
    EXPECT_EQ( std::filesystem::file_size( folder / "b" ), 5000u );
}

TEST( SpareProcess, TellsTheStatusOrTheSignal )
{
    EXPECT_EQ( MeshKiln::RunInSpareProcess( []() -> int { std::_Exit( 3 ); } ), 3 );
    EXPECT_EQ(
        MeshKiln::RunInSpareProcess( []() -> int { std::abort(); } ), MeshKiln::KilledStatus + SIGABRT );
}

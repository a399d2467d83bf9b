#pragma once

#include <filesystem>
#include <fstream>
#include <thread>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/data/PTree.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/GuiResources.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;
using Math::Vector2;

/// Key-value text in which ";" stands for a line break, and braces need no lines of their own.
inline std::string Unfold( std::string_view text )
{
    std::string lines;
    bool isQuoted = false;
    for ( const char c : text )
    {
        isQuoted ^= c == '"';
        if ( !isQuoted && ( c == '{' || c == '}' ) )
            lines += { '\n', c, '\n' };
        else
            lines += c == ';' && !isQuoted ? '\n' : c;
    }
    return lines + "\n";
}

/// A manager with a view of 1280 x 720, over the samples and a folder of its own. The resource manager is the
/// process's: each test needs file names of its own.
struct GuiTest : testing::Test
{
    GuiTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( SAMPLES ) },
                                             { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &vfs );
        gui.GetMedia().findPicture = []( IdString material ) -> Optional<GuiPicture>
        {
            if ( material == IdString( "missing" ) )
                return std::nullopt;
            return GuiPicture{ { 40, 20 }, 3 };
        };
    }

    ~GuiTest() override { ResourceManager::Instance()->Shutdown(); }

    /// Returns when the resource manager knows of a new file.
    void Write( const char* path, const std::string& content )
    {
        std::ofstream( folder / ".saved" ) << content;
        std::filesystem::rename( folder / ".saved", folder / path );
        for ( VfsDirView files; !files.Find( path ); )
            vfs.AddAndWait( VfsDirViewRequest{ &files } );
    }

    /// The text of a GUI file of 1280 x 720 with these items, and further keys of its own.
    static std::string MakeFile( const std::string& items, const std::string& keys = "" )
    {
        return Unfold( "GUI { id test; width 1280; height 720; " + keys + "; layout {" + items + "} }" );
    }

    GuiRootGroup& Open( const std::string& items, const std::string& keys = "" )
    {
        const auto def = ReadGuiFile( MakeFile( items, keys ) );
        if ( !def )
            throw std::runtime_error( "the screen of the test is broken" );
        return gui.GetScene().AddScreen( def, "test", model );
    }

    SharedPtr<const GuiDrawList> Frame( float seconds = 0 )
    {
        gui.Update( seconds );
        return gui.GetDrawList();
    }

    /// What an item has in the last draw list.
    std::vector<GuiDrawRun> GetRuns( const GuiItem* item )
    {
        std::vector<GuiDrawRun> runs;
        std::ranges::copy_if( gui.GetDrawList()->runs, std::back_inserter( runs ),
            [&]( const GuiDrawRun& run ) { return run.item == item->GetSerial(); } );
        return runs;
    }

    std::vector<GuiVertex> GetCorners( const GuiItem* item )
    {
        const auto list = gui.GetDrawList();
        std::vector<GuiVertex> corners;
        for ( const GuiDrawRun& run : GetRuns( item ) )
            for ( std::uint32_t i = 0; i < run.indexCount; ++i )
                corners.push_back( list->vertices[list->indices[run.firstIndex + i]] );
        return corners;
    }

    /// Left, top, right and bottom in whole pixels.
    using Box = std::array<long, 4>;

    static Box Round( const Math::Aabb2& box )
    {
        return { std::lround( box.min.x ), std::lround( box.min.y ), std::lround( box.max.x ),
            std::lround( box.max.y ) };
    }

    Box GetDrawnBox( const GuiItem* item )
    {
        Math::Aabb2 box;
        for ( const GuiVertex& corner : GetCorners( item ) )
            box = Unite( box, { corner.position, corner.position } );
        return Round( box );
    }

    /// A pixel as a point of the pointer.
    Vector2 At( float x, float y ) { return gui.GetScene().GetViewData().ToPoint( { x, y } ); }

    /// Whether it comes true within some seconds.
    static bool Eventually( const std::function<bool()>& condition )
    {
        for ( int tries = 0; tries < 10'000; ++tries )
        {
            if ( condition() )
                return true;
            std::this_thread::sleep_for( std::chrono::milliseconds( 1 ) );
        }
        return false;
    }

    ReportRecorder reports;
    TemporaryFolder folder;
    Vfs vfs;
    const SharedPtr<GuiModel> model = MakeShared<GuiModel>();
    GuiManager gui;
};

#pragma once

#include <filesystem>

#include <gmock/gmock.h>

#include <support/Eventually.h>
#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/Unfold.h>
#include <support/WholeFiles.h>
#include <vorl/data/PTree.h>
#include <vorl/data/PTreeReaderKvp.h>
#include <vorl/gui/GuiManager.h>
#include <vorl/gui/definition/GuiResources.h>
#include <vorl/gui/item/GuiTextLine.h>
#include <vorl/reflection/TypeBuilder.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;
using Math::Vector2;

/// A manager with a view of 1280 x 720, over samples/gui and a folder of its own. The resource manager is the
/// process's: each test needs file names of its own.
struct GuiTest : testing::Test
{
    GuiTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "gui", MakeShared<DiskArchive>( SAMPLES "gui" ) },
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
        WriteWholeFile( folder / path, content );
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

    ReportRecorder reports;
    TemporaryFolder folder;
    Vfs vfs;
    const SharedPtr<GuiModel> model = MakeShared<GuiModel>();
    GuiManager gui;
};

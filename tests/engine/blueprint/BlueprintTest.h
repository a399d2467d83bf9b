#pragma once

#include <filesystem>

#include <gmock/gmock.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <support/WholeFiles.h>
#include <vorl/blueprint/BlueprintComponent.h>
#include <vorl/blueprint/Spawning.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/vfs/DiskArchive.h>
#include <vorl/vfs/Vfs.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

struct Points
{
    int points = 100;

    static void Describe( TypeBuilder<Points>& type ) { type.Field( "points", &Points::points ); }
};

struct LabelComponent
{
    UtfString text = "a text too long to be kept inside the string itself";

    static void Describe( TypeBuilder<LabelComponent>& type ) { type.Field( "text", &LabelComponent::text ); }
};

struct Armor
{
    static void Describe( TypeBuilder<Armor>& ) {}
};

struct NoComponent
{
    explicit NoComponent( int ) {}

    static void Describe( TypeBuilder<NoComponent>& ) {}
};

inline const bool g_testTypesFiled =
    FileTypes<Armor, NoComponent>() && FileComponents<LabelComponent, Points>();

/// A folder with blueprint files and the resource manager that knows them. The manager is the process's own:
/// each test needs names of its own.
struct BlueprintTest : testing::Test
{
    BlueprintTest()
    {
        GetTypeRegistrar().RunAll( GetTypeRegistry() );
        vfs.AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder / "" ) } } } );
        ResourceManager::Instance()->Initialize( &vfs );
    }

    ~BlueprintTest() override { ResourceManager::Instance()->Shutdown(); }

    /// Writes a file and waits until it is known to all: whoever loads it sooner may have it read twice.
    template<class ResourceType = EntityBlueprint>
    void Write( const std::string& name, const std::string& text, const char* extension = ".blueprint" )
    {
        const std::uint32_t changes = ResourceManager::GetChangeCount();
        WriteWholeFile( folder / ( name + extension ), text );
        while (
            ResourceManager::GetChangeCount() == changes ||
            !ResourceManager::Instance()->FindResource( StringHash( name ), GetTypeHash<ResourceType>() ) )
            std::this_thread::yield();
    }

    TemporaryFolder folder;
    ReportRecorder reports;
    Vfs vfs;
};

} // namespace Vorl

#include <engine/resource/Note.h>

#include <cstdlib>

#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <support/TemporaryFolder.h>
#include <vorl/application/ApplicationAbstract.h>
#include <vorl/vfs/Vfs.h>

using namespace Vorl;

/// A program that has the resource manager started, uses it, and ends with a request still open.
struct ResourceProgram final : ApplicationAbstract
{
    explicit ResourceProgram( SharedPtr<Resource>& lastWanted )
        : ApplicationAbstract( { "ResourceModuleTest" } )
        , lastWanted( lastWanted )
    {
    }

    void PreRun() override
    {
        EXPECT_TRUE( GetVfs() );
        StartModule( ApplicationPlace::Resources );
        EXPECT_TRUE( ResourceManager::Instance()->Load<Note>( "made" ) );
        lastWanted = ResourceManager::Instance()->LoadResource( "another", GetTypeHash<Note>(), false );
        RequestExit();
    }

    SharedPtr<Resource>& lastWanted;
};

TEST( ResourceModule, WorksFromTheProgramsStartToItsEnd )
{
    const ReportRecorder reports;
    const TemporaryFolder home;
    setenv( "HOME", ( home / "" ).c_str(), true );
    for ( int run = 0; run < 2; ++run )
    {
        SharedPtr<Resource> lastWanted;
        EXPECT_EQ( RunApplication( MakeUnique<ResourceProgram>( lastWanted ), {} ), 0 );
        EXPECT_TRUE( lastWanted->IsLoaded() );
        EXPECT_EQ( lastWanted.use_count(), 1 );
        EXPECT_EQ( GetVfs(), nullptr );
    }
}

#pragma once

#include <cstdlib>
#include <functional>

#include <gtest/gtest.h>

#include <support/TemporaryFolder.h>
#include <vorl/application/ApplicationWin32.h>

/// An application whose parts are functions of the test.
struct TestApplication : Vorl::ApplicationWin32
{
    TestApplication()
        : ApplicationWin32( { "TestApplication", "7" } )
    {
    }

    /// Runs it in a user's home of its own.
    static int Execute(
        std::function<void( TestApplication& )> preRun, std::function<void( TestApplication& )> frame )
    {
        auto application = Vorl::MakeUnique<TestApplication>();
        application->preRun = std::move( preRun );
        application->frame = std::move( frame );
        return RunApplication( std::move( application ), {} );
    }

    using ApplicationWin32::CreateAppWindow;

    void PreRun() override
    {
        if ( preRun )
            preRun( *this );
    }

    void OnFrame( float ) override
    {
        if ( frame )
            frame( *this );
    }

    std::function<void( TestApplication& )> preRun;
    std::function<void( TestApplication& )> frame;
};

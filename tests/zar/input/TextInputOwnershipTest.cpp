#include <string>

#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/input/TextInputOwnership.h>

using namespace Vorl;

TEST( TextInputOwnership, HasOneOwnerAtATime )
{
    struct : TextInputOwnership::Listener
    {
        void OnTextInputAcquired( GuiTextEditNode* ) override { events += "acquired "; }

        void OnTextInputUpdate( float, GuiTextEditNode* ) override { events += "update "; }

        void OnTextInputReleased() override { events += "released "; }

        std::string events;
    } listener;

    TextInputOwnership ownership;
    ownership.AddListener( &listener );
    char places[2];
    auto* first = reinterpret_cast<GuiTextEditNode*>( &places[0] );
    auto* second = reinterpret_cast<GuiTextEditNode*>( &places[1] );

    EXPECT_EQ( ownership.Acquire( first ), first );
    EXPECT_EQ( ownership.Acquire( first ), nullptr );
    EXPECT_EQ( ownership.Acquire( second ), nullptr );
    ownership.Update( 0, second );
    ownership.Release( second );
    ownership.Update( 0, first );
    ownership.Release( first );
    ownership.Release( first );
    EXPECT_EQ( listener.events, "acquired update released " );

    ReportRecorder reports;
    EXPECT_EQ( ownership.Acquire( nullptr ), nullptr );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "editNode" } );
    EXPECT_EQ( ownership.Acquire( second ), second );
}

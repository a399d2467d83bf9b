#include <string>
#include <vector>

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

TEST( TextInputOwnership, ListenersCanBringFurtherOnes )
{
    struct Listener : TextInputOwnership::Listener
    {
        explicit Listener( TextInputOwnership& ownership )
            : ownership( ownership )
        {
        }

        void OnTextInputAcquired( GuiTextEditNode* ) override
        {
            isTold = true;
            if ( next )
                ownership.AddListener( std::exchange( next, nullptr ) );
        }

        void OnTextInputUpdate( float, GuiTextEditNode* ) override {}

        void OnTextInputReleased() override {}

        TextInputOwnership& ownership;
        Listener* next = nullptr;
        bool isTold = false;
    };

    TextInputOwnership ownership;
    std::vector<Listener> listeners( 20, Listener( ownership ) );
    for ( std::size_t index = 1; index < listeners.size(); ++index )
        listeners[index - 1].next = &listeners[index];
    ownership.AddListener( &listeners.front() );
    char place;
    const auto field = reinterpret_cast<GuiTextEditNode*>( &place );
    for ( const Listener& listener : listeners )
    {
        EXPECT_FALSE( listener.isTold );
        ownership.Acquire( field );
        EXPECT_TRUE( listener.isTold );
        ownership.Release( field );
    }
}

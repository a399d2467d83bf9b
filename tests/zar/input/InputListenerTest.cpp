#include <gtest/gtest.h>
#include <support/ReportRecorder.h>

#include <vorl/input/InputContext.h>

using namespace Vorl;

namespace
{

/// Notes the keys that it hears of.
struct Ear final : InputListener
{
    using InputListener::InputListener;

    void OnKeyDown( const ControllerId&, std::uint32_t key ) override
    {
        keys.push_back( key );
        if ( key == leaveAt )
            InputContext::Instance()->RemoveInputListener( this );
    }

    void OnKeyUp( const ControllerId&, std::uint32_t key ) override { released.push_back( key ); }

    void OnStick( const ControllerId&, std::uint32_t, float x, float ) override { stick = x; }

    void OnText( const UtfString& first, const UtfString& ) override { text = first.View(); }

    void OnMouseMove( float x, float, float dx, float ) override
    {
        place = x;
        way += dx;
    }

    std::vector<std::uint32_t> keys, released;
    float stick = 0, place = 0, way = 0;
    std::uint32_t leaveAt = 0;
    std::string text;
};

const ControllerId cKeyboard{ INPUT_DEVICE_KEYBOARD };

} // namespace

TEST( InputListener, GetsACopyOfEveryEventWhenItsOwnerIsReady )
{
    InputContext context;
    Ear ears[2];
    for ( Ear& ear : ears )
        context.AddInputListener( &ear );
    context.Dispatch( KeyDownEvent{ cKeyboard, 65 } );
    context.Dispatch( BeforeTextEvent{} );
    context.Dispatch( TextEvent{ "a", "a" } );
    for ( Ear& ear : ears )
    {
        EXPECT_TRUE( ear.keys.empty() );
        ear.ProcessEvents( 0 );
        ear.ProcessEvents( 0 );
        EXPECT_EQ( ear.keys, std::vector<std::uint32_t>{ 65 } );
        EXPECT_EQ( ear.text, "a" );
    }
}

TEST( InputListener, AFullQueueKeepsTheOldestAndTheNewest )
{
    ReportRecorder reports;
    InputContext context;
    Ear ear( 3 );
    context.AddInputListener( &ear );
    for ( std::uint32_t key = 1; key <= 5; ++key )
        context.Dispatch( KeyDownEvent{ cKeyboard, key } );
    ear.ProcessEvents( 0 );
    EXPECT_EQ( ear.keys, ( std::vector<std::uint32_t>{ 1, 2, 5 } ) );
    const std::string overflow = "#InputListener overflow: (anonymous namespace)::Ear";
    EXPECT_EQ( reports.TakeLines(), ( Texts{ overflow, overflow } ) );
}

TEST( InputListener, AQuickMouseCostsNoKeyInAPause )
{
    ReportRecorder reports;
    InputContext context;
    Ear ear( 6 );
    context.AddInputListener( &ear );
    float place = 0;
    for ( std::uint32_t key = 1; key <= 3; ++key )
    {
        for ( int step = 0; step < 8; ++step )
            context.Dispatch( MouseMoveEvent{ place += 1, 0, 1, 0 } );
        context.Dispatch( KeyDownEvent{ cKeyboard, key } );
    }
    ear.ProcessEvents( 0 );
    EXPECT_EQ( ear.keys, ( std::vector<std::uint32_t>{ 1, 2, 3 } ) );
    EXPECT_EQ( std::pair( ear.place, ear.way ), std::pair( place, place ) );
    EXPECT_EQ( reports.TakeLines(), Texts{} );
}

TEST( InputListener, AFullQueueLeavesNothingHeld )
{
    ReportRecorder reports;
    InputContext context;
    Ear ear( 4 );
    context.AddInputListener( &ear );
    for ( const float x : { 1.0f, 0.9f, 0.8f, 0.5f, 0.01f } )
        context.Dispatch( StickEvent{ { INPUT_DEVICE_KEYBOARD, 1 }, 0, x, 0 } );
    context.Dispatch( KeyUpEvent{ cKeyboard, 65 } );
    for ( int count = 0; count < 10; ++count )
    {
        context.Dispatch( KeyDownEvent{ cKeyboard, 66 } );
        context.Dispatch( KeyUpEvent{ cKeyboard, 66 } );
        context.Dispatch( MouseMoveEvent{} );
    }
    ear.ProcessEvents( 0 );
    EXPECT_EQ( ear.released, ( std::vector<std::uint32_t>{ 65, 66 } ) );
    EXPECT_EQ( ear.stick, 0.01f );
}

TEST( InputListener, CanLeaveFromItsHandler )
{
    InputContext context;
    Ear ear;
    ear.leaveAt = 2;
    context.AddInputListener( &ear );
    for ( std::uint32_t key = 1; key <= 3; ++key )
        context.Dispatch( KeyDownEvent{ cKeyboard, key } );
    ear.ProcessEvents( 0 );
    context.Dispatch( KeyDownEvent{ cKeyboard, 4 } );
    ear.ProcessEvents( 0 );
    EXPECT_EQ( ear.keys, ( std::vector<std::uint32_t>{ 1, 2 } ) );
}

TEST( InputContext, RefusesAListenerTwice )
{
    ReportRecorder reports;
    InputContext context;
    Ear ear;
    context.AddInputListener( &ear );
    EXPECT_THROW( context.AddInputListener( &ear ), AbortReported );
}

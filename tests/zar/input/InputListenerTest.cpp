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

    void OnText( const UtfString& first, const UtfString& ) override { text = first.View(); }

    std::vector<std::uint32_t> keys;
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

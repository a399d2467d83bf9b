#include <vorl/action/CompositeActions.h>

#include <gmock/gmock.h>
#include <support/ReportRecorder.h>

#include <vorl/action/ActionMapper.h>
#include <vorl/reflection/TypeBuilder.h>

using namespace Vorl;

namespace
{

using Values = std::vector<float>;

struct CompositeActionsTest : testing::Test
{
    CompositeActionsTest() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    /// The results of frames of half a second, in which the actions "a" and "b" have these values.
    static Values Run( const CompositeAction& composite, const Values& a, const Values& b = {} )
    {
        ActionMapper mapper;
        mapper.AddKeyAction( "b", 'B' );
        EXPECT_TRUE( mapper.AddCompositeAction( "result", composite ) );
        Values results;
        for ( std::size_t frame = 0; frame < a.size(); ++frame )
        {
            mapper.BeginFrame();
            mapper.SetValue( "a", a[frame] );
            mapper.SetValue( "b", b.empty() ? 0 : b[frame] );
            mapper.ComputeValues( 0.5f );
            results.push_back( mapper.GetValue( "result" ) );
        }
        return results;
    }

    ReportRecorder reports;
};

template<class Composite, class Value>
Composite With( Composite composite, Value Composite::*member, std::type_identity_t<Value> value )
{
    composite.*member = value;
    return composite;
}

} // namespace

TEST_F( CompositeActionsTest, CombineValues )
{
    const Values a{ 0.75f, -1, 0, 0.5f }, b{ -0.25f, 1, 0, 1 };
    EXPECT_EQ( Run( CompositeAbsMaxAction( { "a", "b" } ), a, b ), ( Values{ 0.75f, -1, 0, 1 } ) );
    EXPECT_EQ( Run( CompositeAbsMaxAction(), { 1 } ), Values{ 0 } );
    EXPECT_EQ( Run( CompositeAndAction( { "a", "b" } ), a, b ), ( Values{ -0.1875f, -1, 0, 0.5f } ) );
    EXPECT_EQ( Run( CompositeOrAction( { "a", "b" } ), a, b ), ( Values{ 0.5f, 0, 0, 1 } ) );
    EXPECT_EQ( Run( With( CompositeBinaryAction( "a" ), &CompositeBinaryAction::threshold, 0.5f ), a ),
        ( Values{ 1, 0, 0, 0 } ) );
    EXPECT_EQ( Run( CompositeCompareAction( "a" ), a ), ( Values{ 1, -1, 0, 1 } ) );
    EXPECT_EQ( Run( CompositeEqualAction( "a" ), a ), ( Values{ 0, 0, 1, 0 } ) );
    EXPECT_EQ( Run( CompositeNegateAction( "a" ), a ), ( Values{ -0.75f, 1, 0, -0.5f } ) );
    EXPECT_EQ( Run( CompositeNegateAction( "b" ), a, b ), ( Values{ 1.25f, 0, 1, 0 } ) );
    EXPECT_EQ( Run( CompositeSelectAction( { "a", "b" } ), { 0, 1, 1, 0, 0 }, { 1, 1, 1, 1, 0 } ),
        ( Values{ 1, 0, 0, 1, -1 } ) );
}

TEST_F( CompositeActionsTest, FollowTime )
{
    const auto ramp = With( CompositeProgresiveAction( "a" ), &CompositeProgresiveAction::timeLimit, 0.8f );
    EXPECT_EQ( Run( ramp, { 1, 1, 1, 1, 1, 1, 0 } ), ( Values{ 0, 0.625f, 1, 0, 0, 0.625f, 0 } ) );
    EXPECT_EQ( Run( CompositeProgresiveAction( "a" ), { 1, 1, 0 } ), ( Values{ 1, 1, 0 } ) );

    CompositeTapsAction taps( "a" );
    taps.timeLimit = 2.2f;
    taps.requiredTapCount = 2;
    EXPECT_EQ( Run( taps, { 1, 0, 1, 0, 1, 1 } ), ( Values{ 0, 0, 0, 0, 1, 0 } ) );
    EXPECT_EQ( Run( taps, { 1, 0, 1, 0, 0, 1 } ), Values( 6 ) ) << "too late";
    EXPECT_EQ( Run( taps, { 1, 0, 1, 0, -1, 0 } ), Values( 6 ) ) << "the other way";

    // A push of a stick, and a trembling finger, are one press.
    EXPECT_EQ( Run( taps, { 0.3f, 0.6f, 0.9f, 0.1f, 0.5f } ), Values( 5 ) );
    EXPECT_EQ( Run( taps, { 0.3f, 0.1f, 0.6f, 0, 0.5f } ), ( Values{ 0, 0, 0, 0, 0.5f } ) );
    EXPECT_EQ( Run( ramp, { 0.1f, 0.5f, 0.9f, 0.8f, 0.1f } ), ( Values{ 0, 0, 0.625f, 1, 0 } ) );
}

TEST_F( CompositeActionsTest, RunAfterThoseTheyReadAndBelongToOneMapper )
{
    ActionMapper mapper;
    mapper.AddCompositeAction( "last", CompositeAndAction( { "ring_b", "first" } ) );
    mapper.AddCompositeAction( "ring_a", CompositeOrAction( { "ring_b", "first" } ) );
    mapper.AddCompositeAction( "ring_b", CompositeOrAction( { "ring_a" } ) );
    mapper.AddCompositeAction( "first", CompositeEqualAction( "nothing" ) );
    mapper.ComputeValues( 0 );
    EXPECT_EQ( mapper.GetValue( "last" ), 1 );
    mapper.ComputeValues( 0 );
    EXPECT_EQ(
        reports.TakeAssertions(), Texts{ "Composite actions read each other in a ring: `ring_a` `ring_b`" } );

    const ActionMapper copy = mapper;
    EXPECT_NE( copy.m_composites[0].compositeAction, mapper.m_composites[0].compositeAction );
    EXPECT_EQ(
        copy.m_composites[0].compositeAction->GetInputActions(), ( Vector<UtfString>{ "ring_b", "first" } ) );
}

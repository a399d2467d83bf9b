#include <vorl/reflection/TypeBuilder.h>

#include <functional>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>

using namespace Vorl;

namespace
{

template<class T>
struct TwoFields
{
    static void Describe( TypeBuilder<T>& type )
    {
        type.Field( "first", &T::first );
        type.Field( "second", &T::second );
    }
};

struct Descending : TwoFields<Descending>
{
    double first;
    int second;
};

struct Ascending : TwoFields<Ascending>
{
    char first;
    int second;
};

struct Hole : TwoFields<Hole>
{
    char first;
    double second;
    char third;
};

struct Virtual
    : SelfAware<Virtual>
    , TwoFields<Virtual>
{
    int first;
    char second;
};

struct InTailPadding : SelfAware<InTailPadding, Virtual>
{
    char third;

    static void Describe( TypeBuilder<InTailPadding>& type )
    {
        type.Base<Virtual>();
        type.Field( "third", &InTailPadding::third );
    }
};

struct Empty
{
    static void Describe( auto& ) {}
};

struct Loop : TwoFields<Loop>
{
    SharedPtr<Loop> first;
    Loop* second;
};

struct Running
{
    int stored;
    struct OnlyDeclared* actor;
    std::function<void()> callback;

    static void Describe( TypeBuilder<Running>& type )
    {
        type.Field( "stored", &Running::stored );
        type.RestIsRunTime();
    }
};

} // namespace

TEST( Layout, IsCompleteWhenTheFieldsFillTheType )
{
    ReportRecorder reports;
    TypeRegistry registry;
    const auto isComplete = [&]<class T>( std::type_identity<T> )
    {
        RegisterType<T>( registry );
        return registry.GetType<T>()->IsLayoutOptimal( true );
    };
    EXPECT_TRUE( isComplete( std::type_identity<Descending>() ) );
    EXPECT_EQ( reports.TakeLines(), Texts{} );
    EXPECT_TRUE( isComplete( std::type_identity<Ascending>() ) );
    EXPECT_EQ(
        reports.TakeLines(), Texts{ "Reorder field Ascending::second to achive optimal structure size." } );
    EXPECT_FALSE( isComplete( std::type_identity<Hole>() ) );
    EXPECT_TRUE( isComplete( std::type_identity<Virtual>() ) );
    EXPECT_TRUE( isComplete( std::type_identity<InTailPadding>() ) );
    EXPECT_TRUE( isComplete( std::type_identity<Empty>() ) );
    EXPECT_TRUE( isComplete( std::type_identity<Loop>() ) );

    EXPECT_TRUE( isComplete( std::type_identity<Running>() ) );

    registry.EditType<Hole>().AddFlags( TF_NO_LAYOUT_CHECK );
    EXPECT_TRUE( registry.GetType<Hole>()->IsLayoutOptimal( false ) );
}

#include <vorl/reflection/TypeBuilder.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeInstance.h>

using namespace Vorl;

namespace
{

struct Plain
{
    int id = 1;
    float weight = 2;

    static void Describe( TypeBuilder<Plain>& type )
    {
        type.Field( "id", &Plain::id );
        type.Field( "weight", &Plain::weight );
    }
};

/// Its reflected base does not stand at its start.
struct Derived
    : SelfAware<Derived>
    , Plain
{
    int id = 3;
    UniquePtr<Plain> owned = MakeUnique<Plain>();
    SharedPtr<Plain> shared;

    static void Describe( TypeBuilder<Derived>& type )
    {
        type.Base<Plain>();
        type.Field( "id", &Derived::id );
        type.Field( "owned", &Derived::owned );
        type.Field( "shared", &Derived::shared );
    }
};

struct Shape : SelfAware<Shape>
{
    static void Describe( auto& ) {}
};

struct Circle : SelfAware<Circle, Shape>
{
    float radius = 1;

    static void Describe( TypeBuilder<Circle>& type )
    {
        type.Base<Shape>();
        type.Field( "radius", &Circle::radius );
    }
};

struct Owner
{
    SharedPtr<Shape> shape;

    static void Describe( TypeBuilder<Owner>& type ) { type.Field( "shape", &Owner::shape ); }
};

struct Friend
{
    int id = 1;
    Friend* best = nullptr;

    static void Describe( TypeBuilder<Friend>& type )
    {
        type.Field( "id", &Friend::id );
        type.Field( "best", &Friend::best );
    }
};

class Fields : public testing::Test
{
protected:
    ReportRecorder m_reports;
    TypeRegistry m_registry;

    template<class T>
    Type& Register()
    {
        RegisterType<T>( m_registry );
        return m_registry.EditType<T>();
    }

    template<class T>
    T* FindValue( TypeInstance object, const char* field )
    {
        const Optional<TypeInstance> found = object.GetField( field );
        return found ? static_cast<T*>( found->value ) : nullptr;
    }
};

} // namespace

TEST_F( Fields, AreFoundByNameFromTheTypeToItsBases )
{
    Register<Plain>();
    const Type& type = Register<Derived>();
    Derived object;
    const TypeInstance instance{ &type, &object };
    EXPECT_EQ( FindValue<int>( instance, "id" ), &object.id );
    EXPECT_EQ( FindValue<float>( instance, "weight" ), &object.weight );
    EXPECT_EQ( FindValue<Plain>( instance, "owned" ), object.owned.get() );
    EXPECT_FALSE( instance.GetField( "Weight" ) );

    const Optional<TypeInstance> null = instance.GetField( "shared" );
    ASSERT_TRUE( null );
    EXPECT_EQ( null->value, nullptr );
    EXPECT_FALSE( null->GetField( "id" ) );
}

TEST_F( Fields, OfOneKeyAreReportedAndBothKept )
{
    Type& type = m_registry.EditType<Plain>();
    const Type* number = m_registry.GetType<int>();
    type.AddField( "level", number, 0 );
    type.AddField( "color_damage", number, 4 ).AddAttribute<ReadOnlyAttribute>();
    EXPECT_EQ(
        m_reports.TakeAssertions(), Texts{ "ERROR: fields `color_damage` and `level` of type `Plain` have "
                                           "the same key; rename one of them" } );
    EXPECT_EQ( type.FindField( "level" )->GetOffset(), 0 );
    EXPECT_FALSE( type.FindField( "level" )->FindAttribute<ReadOnlyAttribute>() );
    EXPECT_EQ( type.FindField( "color_damage" )->GetOffset(), 4 );
}

TEST_F( Fields, AddedWronglyAreReported )
{
    Type& type = m_registry.EditType<Plain>();
    const Type* number = m_registry.GetType<int>();
    type.AddField( "x", number, 0 );
    EXPECT_EQ( type.AddField( "x", number, 4 ).GetOffset(), 0 );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{} );
    type.AddField( "y", number, 0 );
    EXPECT_EQ(
        m_reports.TakeAssertions(), Texts{ "ERROR: trying to add field with name: `y` but there is already "
                                           "field with same offset added: `x`" } );
    m_registry.FinishTypeRegistration( type );
    type.AddField( "z", number, 4 );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "Possible type collision detected: Plain" } );
    EXPECT_EQ( type.GetFields().size(), 3 );
}

TEST_F( Fields, OfATypeDescribedTwiceAreReportedAndStay )
{
    Register<Plain>();
    RegisterType<Plain>( m_registry );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts( 2, "Possible type collision detected: Plain" ) );
    EXPECT_EQ( m_registry.GetType<Plain>()->GetFields().size(), 2 );
}

TEST_F( Fields, OfBasesThatWouldLoopAreRefused )
{
    const Type& derived = Register<Derived>();
    Type& base = Register<Plain>();
    base.SetBaseType( m_registry.EditType<Derived>(), nullptr );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "!baseType->HasBase( this )" } );
    EXPECT_FALSE( base.HasBase( &derived ) );
    EXPECT_TRUE( derived.HasBase( &base ) );
    EXPECT_TRUE( derived.HasBase( &derived ) );
    EXPECT_FALSE( derived.HasBase( nullptr ) );
    EXPECT_EQ( base.GetFlags() & TF_HAS_DERIVED, TF_HAS_DERIVED );
}

TEST_F( Fields, KeepAttributesInTheirOrder )
{
    Type& type = m_registry.EditType<Plain>();
    const Field& field =
        type.AddField( "x", m_registry.GetType<int>(), 0 )
            .AddAttribute<ItemsSourceAttribute>( ToTypeHash( "Texture" ) )
            .AddAttribute<HiddenFieldAttribute>()
            .AddAttribute<EnumAttribute>( Vector<EnumEntry>{ { "Linear", 0 }, { "Custom", 6 } } );
    ASSERT_EQ( field.GetAttributes().size(), 3 );
    EXPECT_EQ( field.FindAttribute<ItemsSourceAttribute>()->value, "-1723050604" );
    EXPECT_EQ( field.FindAttribute<VisibleIfEqualAttribute>()->value, AttributeValue( true ) );
    EXPECT_EQ( field.FindAttribute<EnumAttribute>()->value[1].value, AttributeValue( 6 ) );
    EXPECT_FALSE( field.FindAttribute<CategoryAttribute>() );
}

TEST_F( Fields, DecideWhetherObjectsAreEqual )
{
    Register<Plain>();
    const Type& type = Register<Derived>();
    const auto isEqualAfter = [&]( auto change )
    {
        Derived left;
        Derived right;
        change( left );
        return type.CompareValues( &left, &right ) == 0;
    };
    EXPECT_TRUE( isEqualAfter( []( Derived& ) {} ) );
    EXPECT_FALSE( isEqualAfter( []( Derived& object ) { object.id = 0; } ) );
    EXPECT_FALSE( isEqualAfter( []( Derived& object ) { object.weight = 0; } ) );
    EXPECT_FALSE( isEqualAfter( []( Derived& object ) { object.owned->id = 0; } ) );
    EXPECT_TRUE( isEqualAfter( []( Derived& object ) { object.owned = nullptr; } ) ) << "null on one side";
}

TEST_F( Fields, MayPointInCircles )
{
    const Type& type = Register<Friend>();
    Friend left[2];
    Friend right[2];
    for ( Friend* friends : { left, right } )
    {
        friends[0].best = &friends[1];
        friends[1].best = &friends[0];
    }
    EXPECT_EQ( type.CompareValues( left, right ), 0 );
    right[1].id = 2;
    EXPECT_NE( type.CompareValues( left, right ), 0 );
}

TEST_F( Fields, OfOtherClassesBehindABaseMakeObjectsDiffer )
{
    Register<Shape>();
    Register<Circle>();
    const Type& type = Register<Owner>();
    const auto compare = [&]( SharedPtr<Shape> left, SharedPtr<Shape> right )
    {
        const Owner owners[] = { { left }, { right } };
        return type.CompareValues( &owners[0], &owners[1] );
    };
    const SharedPtr<Circle> large = MakeShared<Circle>();
    large->radius = 2;
    EXPECT_EQ( compare( MakeShared<Circle>(), MakeShared<Circle>() ), 0 );
    EXPECT_NE( compare( MakeShared<Circle>(), large ), 0 );
    EXPECT_NE( compare( MakeShared<Circle>(), MakeShared<Shape>() ), 0 );
}

#include <vorl/reflection/ContainerTypes.h>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/TypeInstance.h>

using namespace Vorl;

static_assert( GetTypeHash<UnorderedMap<int, Vector<SharedPtr<UtfString>>>>() ==
               ToTypeHash( "UnorderedMap_intVector_String2" ) );
static_assert( GetTypeHash<SmallVector<float, 32>>() == ToTypeHash( "SmallVector_32float" ) );
static_assert( GetTypeHash<MapEntry<int, Deque<float>>>() == ToTypeHash( "Pair_int_Deque_float" ) );
static_assert( GetTypeHash<List<std::pair<int, float>>>() == ToTypeHash( "List_Pair_intfloat" ) );
static_assert( GetTypeHash<Variant<int, UniquePtr<int>>>() == ToTypeHash( "Variant_intint4" ) );

namespace
{

/// What the accessor of a container sees and does.
template<class Container>
class Containers : public testing::Test
{
protected:
    static constexpr bool cIsMap = requires { typename Container::mapped_type; };

    const Type& Element() const { return *m_accessor.GetValueType( &m_container ); }

    void Add( int number )
    {
        void* element = m_accessor.AddElement( &m_container, &Element() );
        *static_cast<int*>( element ) = number;
        if constexpr ( cIsMap )
            *static_cast<UtfString*>( TypeInstance{ &Element(), element }.GetField( "value" )->value ) =
                "a value of some length for " + std::to_string( number );
        m_accessor.InsertElement( &m_container, element, &Element() );
    }

    std::vector<int> Numbers()
    {
        std::vector<int> numbers;
        m_accessor.ForEachElement(
            &m_container, [&]( void* element ) { numbers.push_back( *static_cast<int*>( element ) ); } );
        return numbers;
    }

    ReportRecorder m_reports;
    TypeRegistry m_registry;
    const Type& m_type = *m_registry.GetType<Container>();
    const ContainerAccessor& m_accessor = *m_type.GetAccessor();
    Container m_container;
};

using AllContainers = testing::Types<Vector<int>, SmallVector<int, 2>, Deque<int>, List<int>, FlatSet<int>,
    UnorderedSet<int>, Map<int, UtfString>, FlatMap<int, UtfString>, UnorderedMap<int, UtfString>>;
TYPED_TEST_SUITE( Containers, AllContainers );

} // namespace

TYPED_TEST( Containers, AreFilledReadAndEmptiedByAddress )
{
    using testing::UnorderedElementsAre;
    for ( const int number : { 3, 1, 2 } )
        this->Add( number );
    EXPECT_THAT( this->Numbers(), UnorderedElementsAre( 1, 2, 3 ) );
    EXPECT_EQ( this->m_accessor.GetSize( &this->m_container ), 3 );
    const std::vector<int> numbers = this->Numbers();
    EXPECT_EQ( *static_cast<int*>( this->m_accessor.GetElement( &this->m_container, 1 ) ), numbers[1] );

    this->m_accessor.RemoveElement( &this->m_container, 1 );
    EXPECT_EQ( this->Numbers(), std::vector( { numbers[0], numbers[2] } ) );
    this->m_accessor.Clear( &this->m_container );
    EXPECT_EQ( this->m_accessor.GetSize( &this->m_container ), 0 );
}

TYPED_TEST( Containers, ReportWhatIsOutOfRangeAndStayAsTheyWere )
{
    this->Add( 1 );
    for ( const int index : { -1, 1 } )
    {
        EXPECT_THROW( this->m_accessor.GetElement( &this->m_container, index ), std::out_of_range );
        this->m_accessor.RemoveElement( &this->m_container, index );
    }
    EXPECT_EQ( this->m_reports.TakeAssertions().size(), 4 );
    EXPECT_EQ( this->m_accessor.GetSize( &this->m_container ), 1 );
}

TYPED_TEST( Containers, ReportElementsOfAnotherType )
{
    void* element =
        this->m_accessor.AddElement( &this->m_container, this->m_registry.template GetType<float>() );
    EXPECT_EQ( this->m_reports.TakeAssertions().size(), 1 );
    this->m_accessor.InsertElement( &this->m_container, element, &this->Element() );
    EXPECT_EQ( this->m_accessor.GetSize( &this->m_container ), 1 );
}

TEST( Pointers, StayWithTheirObjectsWhenAnotherIsRemoved )
{
    TypeRegistry registry;
    Vector<UniquePtr<int>> owners;
    for ( const int number : { 1, 2, 3 } )
        owners.push_back( MakeUnique<int>( number ) );
    const int* const last = owners.back().get();
    registry.GetType<decltype( owners )>()->GetAccessor()->RemoveElement( &owners, 1 );
    ASSERT_EQ( owners.size(), 2 );
    EXPECT_EQ( *owners[0], 1 );
    EXPECT_EQ( owners[1].get(), last );
}

TEST( Maps, KeepTheLastValueOfAKeyAndDescribeTheirEntries )
{
    TypeRegistry registry;
    GetTypeRegistrar().RunAll( registry );
    const ContainerAccessor& accessor = *registry.GetType<Map<UtfString, UtfString>>()->GetAccessor();
    const Type& entryType = *registry.FindTypeByName( "Pair_String_String" );
    EXPECT_EQ( accessor.GetValueType( nullptr ), &entryType );
    EXPECT_EQ( entryType.GetSize(), 2 * sizeof( UtfString ) );

    Map<UtfString, UtfString> map;
    for ( const char* text : { "first", "second" } )
    {
        void* entry = accessor.AddElement( &map, &entryType );
        for ( const char* field : { "key", "value" } )
            *static_cast<UtfString*>( TypeInstance{ &entryType, entry }.GetField( field )->value ) =
                UtfStringView( field[0] == 'k' ? "the same key" : text );
        EXPECT_EQ( map.count( UtfStringView( "the same key" ) ), text[0] == 's' );
        accessor.InsertElement( &map, entry, &entryType );
    }
    ASSERT_EQ( map.size(), 1 );
    EXPECT_EQ( map.begin()->second, "second" );

    // An entry can be copied by its type like any other value.
    alignas( UtfString ) char copy[sizeof( MapEntry<UtfString, UtfString> )];
    entryType.GetOperations().copyConstruct( copy, accessor.GetElement( &map, 0 ) );
    EXPECT_EQ( entryType.CompareValues( copy, accessor.GetElement( &map, 0 ) ), 0 );
    entryType.GetOperations().destroy( copy );
}

TEST( Variants, AreContainersOfTheValueTheyHold )
{
    ReportRecorder reports;
    TypeRegistry registry;
    using NumberOrText = Variant<int, UtfString>;
    const Type& type = *registry.GetType<NumberOrText>();
    const ContainerAccessor& accessor = *type.GetAccessor();

    NumberOrText value;
    EXPECT_EQ( accessor.GetSize( &value ), 0 );
    EXPECT_EQ( accessor.GetValueType( &value ), nullptr );
    void* text = accessor.AddElement( &value, registry.GetType<UtfString>() );
    EXPECT_EQ( text, &std::get<UtfString>( value ) );
    EXPECT_EQ( accessor.GetValueType( &value ), registry.GetType<UtfString>() );

    accessor.AddElement( &value, registry.GetType<float>() );
    EXPECT_EQ( reports.TakeAssertions(), Texts{ "idx" } );
    EXPECT_EQ( value, NumberOrText( 0 ) );

    type.GetOperations().construct( &value );
    EXPECT_EQ( value.index(), 1 ) << "made by reflection it holds its first type";
}

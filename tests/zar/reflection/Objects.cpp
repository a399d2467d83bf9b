#include <vorl/reflection/ReflectedPtr.h>

#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <support/ReportRecorder.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeInstanceHolder.h>

using namespace Vorl;

namespace
{

int s_living = 0;

struct Animal : SelfAware<Animal>
{
    Animal() { ++s_living; }

    Animal( const Animal& other )
        : name( other.name )
    {
        ++s_living;
    }

    ~Animal() override { --s_living; }

    virtual int CountLegs() const = 0;

    UtfString name = "an animal";

    static void Describe( TypeBuilder<Animal>& type ) { type.Field( "name", &Animal::name ); }
};

struct Tail
{
    virtual ~Tail() = default;
    float length = 1;
};

struct Dog
    : Tail
    , SelfAware<Dog, Animal>
{
    int CountLegs() const override { return 4; }

    static void Describe( TypeBuilder<Dog>& type ) { type.Base<Animal>(); }
};

struct Robot : SelfAware<Robot, Animal>
{
    int CountLegs() const override { return 2; }

    UniquePtr<int> serialNumber;

    static void Describe( TypeBuilder<Robot>& type ) { type.Base<Animal>(); }
};

struct Toy : SelfAware<Toy>
{
    explicit Toy( int price )
        : price( price )
    {
    }

    int price;
};

/// Has two SelfAwareType parts.
struct ToyDog : SelfAware<ToyDog, Dog, Toy>
{
    ToyDog()
        : SelfAware( 5 )
    {
    }

    static void Describe( TypeBuilder<ToyDog>& type ) { type.Base<Dog>(); }
};

struct Mongrel : Dog
{
};

static_assert( AnswersForItself<Dog> && AnswersForItself<ToyDog> && !AnswersForItself<Mongrel> );

const bool s_filed = FileTypes<Animal, Dog, Robot, ToyDog>();

class Objects : public testing::Test
{
protected:
    Objects() { GetTypeRegistrar().RunAll( GetTypeRegistry() ); }

    ~Objects() override { EXPECT_EQ( s_living, 0 ); }

    template<class T>
    static const Type& TypeOf()
    {
        return *GetTypeRegistry().GetType<T>();
    }

    ReportRecorder m_reports;
};

} // namespace

TEST_F( Objects, AreMadeByNameAndOwnedByTheirBase )
{
    const Type* type = GetTypeRegistry().FindTypeByName( "Dog" );
    ASSERT_TRUE( type );
    SharedPtr<Animal> animal;
    void* dog = CreateObject( *type ).release();
    const Type& base = TypeOf<Animal>();
    FieldTraits<SharedPtr<Animal>>::cHolding.own( &animal, type->ToBase( dog, base ) );
    EXPECT_EQ( animal->CountLegs(), 4 );
    EXPECT_EQ( animal->GetTypeHash(), type->GetHash() );

    const TypeInstance whole = TypeInstance{ &base, animal.get() }.GetWhole();
    EXPECT_EQ( whole.type, type );
    EXPECT_EQ( whole.value, dog );
}

TEST_F( Objects, AreCopiedAsTheirOwnClass )
{
    UniquePtr<Animal> dog = MakeUnique<Dog>();
    dog->name = "Argos";
    const UniquePtr<Animal> copy = CloneUnique( dog );
    EXPECT_EQ( copy->name, "Argos" );
    EXPECT_EQ( copy->CountLegs(), 4 );

    EXPECT_FALSE( CloneUnique( UniquePtr<Animal>() ) );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "src" } );
}

TEST_F( Objects, WithTwoBasesAreFoundAndCopiedThroughEither )
{
    const UniquePtr<Toy> toy = MakeUnique<ToyDog>();
    toy->price = 7;
    const TypeInstance whole = TypeInstance{ &TypeOf<Toy>(), toy.get() }.GetWhole();
    EXPECT_EQ( whole.type, &TypeOf<ToyDog>() );
    EXPECT_EQ( whole.value, static_cast<ToyDog*>( toy.get() ) );
    EXPECT_EQ( CloneUnique( toy )->price, 7 );
    EXPECT_EQ( CloneUnique( MakeUnique<ToyDog>() )->price, 5 );
    EXPECT_STREQ( CloneUnique( UniquePtr<Animal>( MakeUnique<ToyDog>() ) )->GetTypeName(), "ToyDog" );
}

TEST_F( Objects, AreNotCopiedAsTheBaseThatTheyPassFor )
{
    EXPECT_FALSE( CloneUnique( MakeUnique<Mongrel>() ) );
    EXPECT_THAT( m_reports.TakeAssertions(), testing::ElementsAre( testing::HasSubstr( "SelfAware" ) ) );
}

TEST_F( Objects, ThatCannotBeMadeOrCopiedEndTheRun )
{
    const auto report = []( auto call ) -> std::string
    {
        try
        {
            call();
        }
        catch ( const AbortReported& abort )
        {
            return abort.what();
        }
        return "";
    };
    const Robot robot;
    const Vector<UniquePtr<int>> owners;
    EXPECT_EQ( report( [&] { CreateObject( TypeOf<Animal>() ); } ),
        "ERROR:  ABSTRACT type: `Animal` is not DEFAULT constructible" );
    EXPECT_EQ( report( [&] { CloneObject( TypeOf<Robot>(), &robot ); } ),
        "ERROR:  type: `Robot` is not COPY constructible" );
    EXPECT_EQ( report( [&] { CloneObject( TypeOf<Vector<UniquePtr<int>>>(), &owners ); } ),
        "ERROR:  type: `Vector_int4` is not COPY constructible" );
}

TEST_F( Objects, AreReplacedByCopies )
{
    UtfString text = "a text that does not fit into the string itself";
    const UtfString other = "another one";
    CopyInto( &text, TypeOf<UtfString>(), &text );
    EXPECT_EQ( text, "a text that does not fit into the string itself" );
    CopyInto( &text, TypeOf<UtfString>(), &other );
    CopyInto( &text, TypeOf<UtfString>(), nullptr );
    EXPECT_EQ( text, other );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "src" } );
}

TEST_F( Objects, LiveInHoldersOfAnyType )
{
    const int five = 5;
    TypeInstanceHolder holder( ToTypeHash( "int" ), &five );
    TypeInstanceHolder copy = holder;
    EXPECT_EQ( copy, holder );
    *static_cast<int*>( copy.Get().value ) = 6;
    EXPECT_FALSE( copy == holder );
    EXPECT_EQ( *static_cast<int*>( holder.Get().value ), 5 );

    holder = TypeInstanceHolder( CreateObject( TypeOf<Dog>() ) );
    EXPECT_EQ( holder.GetHash(), ToTypeHash( "Dog" ) );
    EXPECT_EQ( TypeInstanceHolder().GetHash(), TypeHash( 0xFFFFFFFF ) );

    EXPECT_EQ( TypeInstanceHolder( ToTypeHash( "Unheard" ), &five ).Get().value, nullptr );
    EXPECT_EQ( m_reports.TakeAssertions(), Texts{ "type != nullptr" } );
}

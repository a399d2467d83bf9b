#pragma once

#include <vorl/entity/Ecs.h>
#include <vorl/entity/LinearEcs.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/TypeBuilder.h>

// Component types of different make for the tests of the stores.
namespace Vorl
{

struct Points
{
    int points = 100;

    static void Describe( TypeBuilder<Points>& type ) { type.Field( "points", &Points::points ); }
};

/// Owns memory, which is lost or freed twice when it is not moved and destroyed as it should be.
struct Label
{
    UtfString text = "a text too long to be kept inside the string itself";

    static void Describe( TypeBuilder<Label>& type ) { type.Field( "text", &Label::text ); }
};

/// Wants a place that the components before it do not end at.
struct alignas( 32 ) Aligned
{
    double value = 0.5;

    static void Describe( TypeBuilder<Aligned>& type ) { type.Field( "value", &Aligned::value ); }
};

/// Counts its values, those that were moved from included.
struct Counted
{
    Counted() { ++s_count; }

    Counted( const Counted& ) { ++s_count; }

    ~Counted() { --s_count; }

    static void Describe( TypeBuilder<Counted>& ) {}

    inline static int s_count = 0;
};

/// Takes another entity along.
struct Owner
{
    Owner() = default;

    Owner( Owner&& other )
        : store( std::exchange( other.store, nullptr ) )
        , owned( other.owned )
    {
    }

    ~Owner()
    {
        if ( store )
            store->RemoveEntity( owned );
    }

    static void Describe( TypeBuilder<Owner>& type ) { type.Flags( TF_NO_LAYOUT_CHECK ); }

    EcsBase* store = nullptr;
    Entity owned;
};

/// Cannot always be made.
struct Fragile
{
    Fragile()
    {
        if ( s_fails )
            throw std::runtime_error( "fragile" );
    }

    static void Describe( TypeBuilder<Fragile>& type ) { type.Flags( TF_NO_LAYOUT_CHECK ); }

    Label label;
    inline static bool s_fails = false;
};

struct Tag
{
    static void Describe( TypeBuilder<Tag>& ) {}
};

/// Is never stored.
struct Unsaved
{
    std::int8_t value = 7;

    static void Describe( TypeBuilder<Unsaved>& type ) { type.Flags( TF_NO_LAYOUT_CHECK ); }
};

/// Takes more than a page.
struct Huge
{
    char bytes[DefaultEcsGroup::cPageSize + 1];

    static void Describe( TypeBuilder<Huge>& ) {}
};

/// Describes the types once for the test program.
inline const bool g_testComponentsFiled =
    FileTypes<Points, Label, Aligned, Counted, Owner, Fragile, Tag, Unsaved, Huge>();

template<class Store>
void RegisterTestComponents( Store& store )
{
    GetTypeRegistrar().RunAll( GetTypeRegistry() );
    store.template RegisterComponent<Label>();
    store.template RegisterComponent<Points>();
    store.template RegisterComponent<Aligned>();
    store.template RegisterComponent<Counted>();
    store.template RegisterComponent<Tag>();
    store.template RegisterComponent<Unsaved>();
    store.template RegisterComponent<Owner>();
    store.template RegisterComponent<Fragile>();
}

} // namespace Vorl

#pragma once

#include <map>
#include <optional>

#include <gtest/gtest.h>

#include <engine/entity/TestComponents.h>
#include <support/ReportRecorder.h>
#include <vorl/io/MemoryStream.h>
#include <vorl/serialization/BinarySerializer.h>

// The fixture of the tests that run with both forms of store.
namespace Vorl
{

/// What an entity should have.
struct Expected
{
    std::optional<int> points;
    std::optional<UtfString> label;
    std::optional<double> aligned;
    bool tag = false;

    bool IsEmpty() const { return !points && !label && !aligned && !tag; }
};

using Model = std::map<Entity, Expected>;

template<class Component, class Value>
void ExpectComponent(
    const EcsBase& store, Entity ent, Value Component::*member, const std::optional<Value>& value )
{
    const Component* const component = store.GetComponent<Component>( ent );
    ASSERT_EQ( component != nullptr, value.has_value() );
    if ( component )
    {
        EXPECT_EQ( component->*member, *value );
        EXPECT_EQ( std::uintptr_t( component ) % alignof( Component ), 0u );
    }
}

inline void ExpectEntities( const EcsBase& store, const Model& model )
{
    Vector<Entity> live;
    store.CollectLiveEntities( live );
    std::size_t expectedCount = 0;
    for ( const auto& [ent, expected] : model )
    {
        expectedCount += !expected.IsEmpty();
        ExpectComponent( store, ent, &Points::points, expected.points );
        ExpectComponent( store, ent, &Label::text, expected.label );
        ExpectComponent( store, ent, &Aligned::value, expected.aligned );
        EXPECT_EQ( store.GetComponent<Tag>( ent ) != nullptr, expected.tag );
    }
    EXPECT_EQ( live.size(), expectedCount );
    EXPECT_TRUE( std::ranges::is_sorted( live, {}, &Entity::GetIndex ) );
}

template<class Store>
class EntityStore : public testing::Test
{
protected:
    EntityStore() { RegisterTestComponents( m_store ); }

    Entity MakeEntity( int points )
    {
        const Entity ent = m_store.CreateEntity();
        m_store.template CreateComponent<Points>( ent )->points = points;
        return ent;
    }

    /// The store as bytes.
    MemoryStream Save()
    {
        MemoryStream stream;
        BinarySerializer( stream, SerializationArchive::Mode::Writing ).SerializeValue( m_store );
        return stream;
    }

    static bool Load( MemoryStream& stream, Store& store )
    {
        stream.Seek( 0, SeekOrigin::Start );
        return BinarySerializer( stream, SerializationArchive::Mode::Reading ).SerializeValue( store );
    }

    ReportRecorder m_reports;
    Store m_store;
};

using Stores = testing::Types<Ecs, LinearEcs>;
TYPED_TEST_SUITE( EntityStore, Stores );

} // namespace Vorl

#include "Telling.h"

#include <algorithm>
#include <sstream>

#include <gtest/gtest.h>

#include <vorl/data/PTree.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/scene/MeshComponent.h>
#include <vorl/serialization/TextSerializer.h>
#include <vorl/world/SkeletonComponent.h>
#include <vorl/world/TransformComponent.h>
#include <vorl/world/World.h>

using namespace Vorl;

namespace
{

void AddLines( std::string& lines, const std::string& path, const PTree& tree )
{
    if ( !tree.HasChildren() || !tree.GetValue().empty() )
        lines.append( path ).append( "=" ).append( tree.GetValue().c_str() ).append( "\n" );
    for ( const auto& [name, child] : tree )
        AddLines( lines, path + "/" + name.c_str(), child );
}

/// By their paths, of which those that repeat are counted.
std::map<std::string, std::string> GetValues( const Telling& telling, const std::string& subject )
{
    std::map<std::string, std::string> values;
    std::map<std::string, int> counts;
    std::istringstream lines( telling.contains( subject ) ? telling.at( subject ) : "" );
    for ( std::string path; std::getline( lines, path, '=' ); )
    {
        const int count = counts[path]++;
        std::getline( lines, values[subject + path + ( count ? " " + std::to_string( count ) : "" )] );
    }
    return values;
}

std::string Name( Entity ent )
{
    return "entity " + std::to_string( ent.GetId() ) + "/";
}

void AddValue( Telling& telling, const std::string& path, const Type& type, const void* value )
{
    PTree tree;
    TextSerializer archive( tree, TextSerializer::Mode::Writing );
    EXPECT_TRUE( archive.SerializeNamedValue( type, "value", const_cast<void*>( value ) ) ) << path;
    AddLines( telling[path], "", tree.GetChildOrEmpty( "value" ) );
}

template<class T>
void AddValue( Telling& telling, const std::string& path, const T& value )
{
    AddValue( telling, path, *GetTypeRegistry().GetType<T>(), &value );
}

/// In a saved store each component follows its entity.
void AddStore( Telling& telling, const PTree& store )
{
    Entity owner;
    for ( const auto& [name, value] : store )
        if ( name == "Entity" )
            owner = Entity( value.Get( "id", 0u ) );
        else if ( owner.IsValid() )
            AddLines( telling[Name( std::exchange( owner, {} ) ) + name.c_str()], "", value );
    for ( const char* name : { "attach_order", "EntityManager" } )
        AddLines( telling[name], "", store.GetChild( name ) );
}

void AddWhatIsNotStored( Telling& telling, World& world, Entity ent )
{
    const std::string path = Name( ent );
    const ComponentMask components = world.GetEntitySignature( ent );
    world.GetStore().VisitComponentManagers(
        [&]( int id, const ComponentManagerBase& manager )
        {
            if ( components.Test( id ) )
                telling[path + "has"]
                    .append( "/" )
                    .append( manager.GetComponentType().GetName() )
                    .append( "=\n" );
        } );

    const auto [place, skeleton, mesh] =
        std::as_const( world ).GetComponents<TransformComponent, SkeletonComponent, MeshComponent>( ent );
    if ( place )
        AddValue( telling, path + "place", place->world );
    for ( int bone = 0; skeleton && bone < skeleton->GetSkeletonPoseCount(); ++bone )
        AddValue( telling, path + "bone " + std::to_string( bone ),
            skeleton->GetPose( SkeletonComponent::POSE_MODEL )[bone] );
    if ( mesh )
        for ( const char* name : { "cAlpha", "cDissolveAmount" } )
            for ( const float value : mesh->GetCustomParameters().Find( name ) )
                AddValue( telling, path + name, value );
}

/// Also those that a saved world leaves out.
template<class Bus>
void AddEvents( Telling& telling, const std::string& name, const Bus& bus )
{
    int count = 0;
    bus.VisitEvents(
        [&]( TypeHash id, const auto& address, const void* event, float delay )
        {
            const Type* const type = GetTypeRegistry().FindType( id );
            const std::string path = name + " " + std::to_string( count++ ) + "/" +
                                     ( type ? type->GetName() : std::to_string( std::uint32_t( id ) ) );
            AddValue( telling, path + "/delay", delay );
            if constexpr ( std::is_same_v<typename Bus::Address, Entity> )
                AddValue( telling, path + "/to", address );
            if ( type )
                AddValue( telling, path, *type, event );
        } );
}

} // namespace

Telling Tell( World& world )
{
    PTree saved;
    TextSerializer archive( saved, TextSerializer::Mode::Writing );
    EXPECT_TRUE( world.Save( archive ) );

    Telling telling;
    AddStore( telling, saved.GetChild( "entities" ) );
    for ( const auto& [key, system] : saved.GetChild( "systems" ) )
        AddLines( telling[system.GetValue( "name", "" ).c_str()], "", system.GetChild( "state" ) );

    Vector<Entity> entities;
    world.CollectLiveEntities( entities );
    for ( const Entity ent : entities )
        AddWhatIsNotStored( telling, world, ent );
    AddEvents( telling, "event", world.GetEventBus().m_systemBus );
    AddEvents( telling, "addressed event", world.GetEventBus().m_entityBus );
    return telling;
}

void Write( std::ostream& out, const Telling& telling )
{
    for ( const auto& [subject, lines] : telling )
        out << subject << '\0' << lines << '\0';
    out << '\0';
}

Telling ReadTelling( std::istream& in )
{
    Telling telling;
    for ( std::string subject; std::getline( in, subject, '\0' ) && !subject.empty(); )
        std::getline( in, telling[subject], '\0' );
    return telling;
}

std::vector<Difference> Compare( const Telling& first, const Telling& second )
{
    Telling unlike;
    std::ranges::set_symmetric_difference( first, second, std::inserter( unlike, unlike.end() ) );
    std::vector<Difference> differences;
    for ( const auto& [subject, lines] : unlike )
    {
        auto others = GetValues( second, subject );
        for ( const auto& [path, value] : GetValues( first, subject ) )
            if ( const auto other = others.extract( path ); !other || other.mapped() != value )
                differences.push_back( { path, value, other ? other.mapped() : cNoValue } );
        for ( const auto& [path, value] : others )
            differences.push_back( { path, cNoValue, value } );
    }
    return differences;
}

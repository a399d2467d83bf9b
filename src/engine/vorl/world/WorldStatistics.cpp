#include <vorl/world/WorldStatistics.h>

#include <algorithm>

#include <vorl/base/Map.h>
#include <vorl/base/StringFormat.h>
#include <vorl/reflection/Type.h>
#include <vorl/report/Message.h>
#include <vorl/world/World.h>

namespace Vorl
{

namespace
{

struct Line
{
    UtfString text;
    int count;
};

UtfString JoinByCount( Vector<Line> lines )
{
    std::ranges::sort( lines, std::greater(), &Line::count );
    UtfString text;
    for ( const Line& line : lines )
        text += line.text + StringFormat( "%d\n", line.count );
    return text;
}

} // namespace

UtfString DumpWorldStatistics( const World& world )
{
    Vector<Entity> entities;
    world.CollectLiveEntities( entities );
    Map<Vector<int>, int> signatures; // by the ids of their components
    for ( const Entity ent : entities )
    {
        Vector<int> ids;
        ForEachSetBit( world.GetEntitySignature( ent ), [&]( int id ) { ids.push_back( id ); } );
        ++signatures[ids];
    }

    const auto findType = [&store = const_cast<World&>( world ).GetStore()]( int id )
    { return GetTypeRegistry().FindType( store.GetTypeHashOfComponentId( id ) ); };

    Map<int, int> components;
    Vector<Line> signatureLines;
    for ( const auto& [signature, count] : signatures )
    {
        UtfString names;
        for ( const int id : signature )
        {
            components[id] += count;
            if ( const Type* type = findType( id ) )
                names += UtfString( type->GetName() ) + "|";
        }
        signatureLines.push_back( { names + " = ", count } );
    }

    Vector<Line> componentLines;
    for ( const auto& [id, count] : components )
        if ( const Type* type = findType( id ) )
            componentLines.push_back( { UtfString( type->GetName() ) + ": ", count } );
        else
        {
            if ( IsLoggingEnabled() )
                LogWithLocation( Message( "Missing reflection for component id: ", id ) );
            VORL_ASSERT( false );
        }

    return StringFormat( "Entities count: %d, Empty entities: %d\nSignatures: %d\n", int( entities.size() ),
               signatures[{}], int( signatureLines.size() ) ) +
           JoinByCount( signatureLines ) + StringFormat( "Components: %d\n", int( components.size() ) ) +
           JoinByCount( componentLines );
}

} // namespace Vorl

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/EventDispatchSystem.h>
#include <vorl/world/World.h>
#include <vorl/world/WorldListener.h>

// A saved world: the form in which it is saved, for bytes only, the order in which entities were attached, the store,
// the systems, each with its name and its state, and the waiting events.

namespace Vorl
{

namespace
{

using SystemPaths = Vector<std::pair<UtfString, System*>>;

/// To be raised when other bytes are saved. In the first form a size stood there, which was never so large.
constexpr std::uint32_t cForm = 0x80000002;

bool SerializeForm( SerializationArchive& archive )
{
    const auto serialize = [&]
    {
        std::uint32_t form = cForm;
        if ( !archive.IsText() && archive.Serialize( "form", form ) && form != cForm )
            archive.Fail( "this was saved by another version, whose saved worlds cannot be read" );
    };
    return archive.TrySerialize( serialize );
}

/// Writes or reads a block. One that is missing or broken ends what is around it, if that needs it.
bool SerializeBlock( SerializationArchive& archive, const char* name, const std::function<void()>& content,
    bool isNeeded = true )
{
    const auto serialize = [&]
    {
        if ( !archive.BeginValue( name ) )
            archive.Fail( UtfString( "no `" ) + name + "`" );
        content();
        archive.EndValue( name );
    };
    return archive.TrySerialize( serialize, isNeeded );
}

/// What a system keeps. False when not all of it could be read.
bool SerializeState( SerializationArchive& archive, const std::function<void()>& content )
{
    const SalvageScope state( archive, archive.IsLoading() );
    const auto serialize = [&]
    {
        const AskerScope system( archive );
        content();
    };
    return SerializeBlock(
               archive, "state", [&] { archive.SerializeChecked( serialize ); }, false ) &&
           state.IsWhole();
}

/// Whether the open value holds something that has not been read.
bool HasMore( SerializationArchive& archive )
{
    if ( archive.IsText() )
        return archive.NextChildName();
    const bool hasMore = archive.BeginValue( SerializationArchive::cInline );
    archive.EndValue( SerializationArchive::cInline );
    return hasMore;
}

/// Without the system that saves the events, which come when the others are done.
SystemPaths WithoutEvents( SystemPaths systems )
{
    systems.erase( systems.begin() );
    return systems;
}

bool SaveSystems( SerializationArchive& archive, SystemPaths systems )
{
    bool isWhole = true;
    const auto saveSystems = [&]
    {
        archive.SerializeElementCount( std::uint32_t( systems.size() ) );
        for ( auto& [name, system] : systems )
        {
            archive.BeginValue( "system" );
            archive.Serialize( "name", name );
            isWhole &= SerializeState( archive, [&, system = system] { system->Save( archive ); } );
            archive.EndValue( "system" );
        }
    };
    return SerializeBlock( archive, "systems", saveSystems ) && isWhole;
}

/// Systems of the same name are served in their order.
bool LoadSystems( SerializationArchive& archive, SystemPaths waiting )
{
    const auto loadState = [&]( const UtfString& name )
    {
        const auto owner = std::ranges::find( waiting, name, &SystemPaths::value_type::first );
        if ( owner != waiting.end() )
        {
            System& system = *owner->second;
            waiting.erase( owner );
            system.Load( archive );
        }
        else if ( HasMore( archive ) )
            Assert(
                Message( "The saved state of `", name.c_str(), "` is lost: this world has no such system" ) );
    };
    bool isWhole = true;
    const auto loadSystems = [&]
    {
        for ( std::uint32_t count = archive.SerializeElementCount( 0 ); count > 0; --count )
        {
            UtfString name;
            if ( !archive.BeginValue( "system" ) || !archive.Serialize( "name", name ) )
                archive.Fail( "no `system` with a `name`" );
            if ( !SerializeState( archive, [&] { loadState( name ); } ) )
            {
                isWhole = false; // what several lack for the same reason has been reported only once
                LogWithLocation( Message( "Not all that `", name.c_str(), "` has saved could be read" ) );
            }
            archive.EndValue( "system" );
        }
    };
    return SerializeBlock( archive, "systems", loadSystems ) && isWhole;
}

} // namespace

bool World::Save( SerializationArchive& archive )
{
    FlushCommandBuffers();
    Vector<Entity> attachOrder = m_hierarchy.GetAttachOrder();
    const auto saveEntities = [&]
    {
        archive.Serialize( "attach_order", attachOrder );
        m_store.Save( archive );
    };
    if ( !SerializeForm( archive ) || !SerializeBlock( archive, "entities", saveEntities ) )
        return false;
    const bool areSystemsSaved = SaveSystems( archive, WithoutEvents( GetSystemsByPath() ) );
    FlushCommandBuffers(); // for the events that systems have sent while they were saved
    return SerializeBlock( archive, "events", [&] { FindSystem<EventDispatchSystem>()->Save( archive ); } ) &&
           areSystemsSaved;
}

bool World::Load( SerializationArchive& archive )
{
    Clear();
    bool isWhole = true;
    if ( !SerializeForm( archive ) || !LoadEntities( archive, isWhole ) )
        return false;
    isWhole &= LoadSystems( archive, WithoutEvents( GetSystemsByPath() ) );
    return SerializeBlock( archive, "events", [&] { FindSystem<EventDispatchSystem>()->Load( archive ); } ) &&
           isWhole;
}

void World::Clear()
{
    // Those who hear of a removal may make new entities, at once or by a command.
    constexpr int cMaxRounds = 100;
    FlushCommandBuffers();
    for ( int round = 0; round < cMaxRounds && GetEntityCount() > 0; ++round )
    {
        Vector<Entity> entities;
        m_store.CollectAllEntities( entities );
        for ( const Entity ent : entities )
            RemoveEntity( ent );
        FlushCommandBuffers();
    }
    VORL_ASSERT( GetEntityCount() == 0 );
    ClearEventBuses( m_eventBuses );
    m_listeners.Call( &WorldListener::OnWorldCleared, *this );
}

bool World::LoadEntities( SerializationArchive& archive, bool& areWhole )
{
    Vector<Entity> attachOrder;
    const auto whenWhole = [&]
    {
        m_hierarchy.RestoreAttachOrder( attachOrder );
        UpdateWorldTransforms();
    };
    return SerializeBlock( archive, "entities",
        [&]
        {
            archive.Serialize( "attach_order", attachOrder );
            areWhole = m_store.Load( archive, whenWhole );
            UpdateWorldTransforms(); // skeletons are not stored: the bones have only come with the announcements
        } );
}

} // namespace Vorl

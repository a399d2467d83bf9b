#include <vorl/world/World.h>

namespace Vorl
{

System& World::AddSystem( UniquePtr<System> system, UtfStringView name )
{
    System& added = *system;
    const auto last = std::ranges::find(
        m_systems, m_lastAdded, []( const SystemEntry& entry ) { return entry.system.get(); } );
    SystemPlace place = added.GetSystemPlace();
    auto next = std::ranges::upper_bound( m_systems, place, {}, &SystemEntry::place );
    if ( place == SystemPlace::BehindLast && last != m_systems.end() )
    {
        place = last->place;
        next = last + 1;
    }
    m_systems.insert( next, { name.empty() ? added.GetName() : name, std::move( system ), place } );
    m_lastAdded = &added;
    InvalidateSchedule();
    added.SetWorld( *this );
    return added;
}

template<class Predicate>
static System* FindSubSystem( const System& parent, const Predicate& isWanted )
{
    for ( int i = 0; i < parent.GetSubSystemCount(); ++i )
    {
        System& system = parent.GetSubSystem( i );
        if ( System* const found = isWanted( system ) ? &system : FindSubSystem( system, isWanted ) )
            return found;
    }
    return nullptr;
}

System* World::FindSystem( UtfStringView name ) const
{
    const auto hasName = [&]( const System& system ) { return system.GetName() == name; };
    for ( const auto& [entryName, system, place] : m_systems )
        if ( System* const found = entryName == name ? system.get() : FindSubSystem( *system, hasName ) )
            return found;
    return nullptr;
}

System* World::FindSystemIf( bool ( *isWanted )( const System& system ) ) const
{
    for ( const auto& [name, system, place] : m_systems )
        if ( System* const found = isWanted( *system ) ? system.get() : FindSubSystem( *system, isWanted ) )
            return found;
    return nullptr;
}

static void AppendWithPaths(
    Vector<std::pair<UtfString, System*>>& all, System& system, const UtfString& path )
{
    all.emplace_back( path, &system );
    for ( int i = 0; i < system.GetSubSystemCount(); ++i )
        AppendWithPaths( all, system.GetSubSystem( i ), path + "/" + system.GetSubSystem( i ).GetName() );
}

Vector<std::pair<UtfString, System*>> World::GetSystemsByPath() const
{
    Vector<std::pair<UtfString, System*>> all;
    for ( const auto& [name, system, place] : m_systems )
        AppendWithPaths( all, *system, name );
    return all;
}

void World::FlushCommandBuffers()
{
    for ( const auto& [path, system] : GetSystemsByPath() )
        system->GetCommandBuffer().Flush( *this );
}

} // namespace Vorl

#include <vorl/entity/ComponentAccessChecker.h>

#include <vorl/config/ConfigVariable.h>
#include <vorl/entity/ComponentUser.h>
#include <vorl/entity/EcsBase.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

static ConfigVariable<bool> s_enableChecks( "enable_components_access_checker", 4, true );

constinit thread_local ComponentAccessChecker::Rights ComponentAccessChecker::t_rights;

void ComponentAccessChecker::BeginSystemAccess( const ComponentUser& system )
{
    LockGlobalReadWriteMask( system.GetReadWriteMask(), system );
    LockGlobalReadMask( system.GetReadMask() );
    if ( m_enabled )
        t_rights = { system.GetReadWriteMask(), system.GetReadMask(), &system };
}

void ComponentAccessChecker::EndSystemAccess( const ComponentUser& system )
{
    UnlockGlobalReadWriteMask( system.GetReadWriteMask() );
    UnlockGlobalReadMask( system.GetReadMask() );
    if ( m_enabled )
        t_rights = {};
}

void ComponentAccessChecker::LockGlobalReadWriteMask( const ComponentMask& mask, const ComponentUser& system )
{
    if ( !m_enabled )
        return;
    bool collides = false;
    for ( std::size_t i = 0; i < m_lockedGlobalReadWriteMask.size(); ++i )
        if ( const std::uint64_t word = mask.GetWords()[i] )
            collides |= ( m_lockedGlobalReadWriteMask[i].fetch_or( word ) & word ) != 0;

    const ComponentUser* owner = nullptr;
    ForEachSetBit( mask,
        [&]( int id )
        {
            const ComponentUser* const previous = m_writeOwners[id].exchange( &system );
            owner = owner ? owner : previous;
        } );
    if ( collides )
        Assert( Message( "Read/write component mask locking collision. Colliding systems :",
            owner ? owner->GetName() : "", " ", system.GetName() ) );
}

void ComponentAccessChecker::UnlockGlobalReadWriteMask( const ComponentMask& mask )
{
    if ( !m_enabled )
        return;
    const ComponentMask& readWriteCompMask = mask;
    ForEachSetBit( mask, [&]( int id ) { m_writeOwners[id] = nullptr; } );
    bool held = true;
    for ( std::size_t i = 0; i < m_lockedGlobalReadWriteMask.size(); ++i )
        if ( const std::uint64_t word = readWriteCompMask.GetWords()[i] )
            held &= ( m_lockedGlobalReadWriteMask[i].fetch_and( ~word ) & word ) == word;
    if ( !held )
        Assert( "( m_lockedGlobalReadWriteMask & readWriteCompMask ) == readWriteCompMask" );
}

void ComponentAccessChecker::LockGlobalReadMask( const ComponentMask& mask )
{
    if ( m_enabled )
        ForEachSetBit( mask, [&]( int id ) { ++m_readerCounts[id]; } );
}

void ComponentAccessChecker::UnlockGlobalReadMask( const ComponentMask& mask )
{
    if ( m_enabled )
        ForEachSetBit( mask, [&]( int id ) { --m_readerCounts[id]; } );
}

void ComponentAccessChecker::SetThreadLocalAccess( const ComponentMask& mask )
{
    if ( m_enabled )
        t_rights.readWrite = mask;
}

void ComponentAccessChecker::SetThreadLocalReadAccess( const ComponentMask& mask )
{
    if ( m_enabled )
        t_rights.read = mask;
}

ComponentMask ComponentAccessChecker::GetLockedForWriting() const
{
    ComponentMask::Words words;
    std::ranges::copy( m_lockedGlobalReadWriteMask, words.begin() );
    return ComponentMask( words );
}

void ComponentAccessChecker::CheckOne( int componentId, bool isWrite ) const
{
    const ComponentMask component = ComponentMask().Set( componentId );
    if ( isWrite )
        CheckWriteAccess( component );
    else
        CheckReadAccess( component );
}

void ComponentAccessChecker::CheckRead( const ComponentMask& mask ) const
{
    if ( m_isOpen || !s_enableChecks.Get() )
        return;
    if ( const ComponentMask missing = mask & ~( t_rights.readWrite | t_rights.read ); !missing.IsEmpty() )
        ReportMissing( "[ERROR] No access rights to read components (local lock) : ", mask, missing );
    ComponentMask missing = mask & ~GetLockedForWriting();
    ForEachSetBit( missing, [&]( int id ) { missing.Set( id, m_readerCounts[id] == 0 ); } );
    if ( !missing.IsEmpty() )
        ReportMissing( "[ERROR] No access rights to read components ( global lock ) : ", mask, missing );
}

void ComponentAccessChecker::CheckWrite( const ComponentMask& mask ) const
{
    if ( m_isOpen || !s_enableChecks.Get() )
        return;
    if ( const ComponentMask missing = mask & ~t_rights.readWrite; !missing.IsEmpty() )
        ReportMissing( "[ERROR] No access rights to read/write components ( local lock ): ", mask, missing );
    if ( const ComponentMask missing = mask & ~GetLockedForWriting(); !missing.IsEmpty() )
        ReportMissing(
            "[ERROR] No access rights to read/write components ( global lock ) : ", mask, missing );
}

void ComponentAccessChecker::TakeNew(
    ComponentMask& missing, const ComponentUser& system, const char* what, bool isAll ) const
{
    const std::lock_guard lock( m_mutex );
    ComponentMask& reported = m_reported[{ &system, what, isAll }];
    missing &= ~reported;
    reported |= missing;
}

void ComponentAccessChecker::ReportMissing(
    const char* what, const ComponentMask& requested, ComponentMask missing ) const
{
    if ( const ComponentUser* const system = t_rights.system )
    {
        TakeNew( missing, *system, what, requested.IsAll() );
        if ( missing.IsEmpty() )
            return;
        LogWithLocation(
            Message( "`", system->GetName(), "` uses components that it has not named in SetAccess" ) );
    }
    Message message( what );
    if ( requested.IsAll() )
        message.Append( "ALL" );
    else
        ForEachSetBit( missing,
            [&]( int id )
            {
                if ( const ComponentManagerBase* const manager = m_store.GetComponentManager( id ) )
                    message.Append( manager->GetComponentType().GetName(), "," );
            } );
    Assert( message );
}

} // namespace Vorl

#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <tuple>

#include <vorl/base/ComponentMask.h>
#include <vorl/base/Map.h>

namespace Vorl
{

class ComponentUser;
class EcsBase;

/// Finds systems that touch components which they have not claimed, or which another one is changing. It
/// reports and stops nobody; of a system, it reports each component once. A system claims its components before
/// it runs and gives them back afterwards; each access then asks whether the calling thread and the store's
/// claims allow it:
///
///     checker.BeginSystemAccess( system );
///     checker.CheckWriteAccess( ComponentMask().Set( id ) );
///     checker.EndSystemAccess( system );
///
/// All of it may be called from any thread and takes no lock. The variable `enable_components_access_checker`
/// switches the checks off; claims are kept up to date all the same.
class ComponentAccessChecker
{
public:
    /// The store tells the names of the components. A checker that is not enabled does nothing at all.
    explicit ComponentAccessChecker( const EcsBase& store, bool enabled = true )
        : m_store( store )
        , m_enabled( enabled )
    {
    }

    /// Report components that the calling thread may not read or not write.
    void CheckReadAccess( const ComponentMask& mask ) const
    {
        if ( m_enabled )
            CheckRead( mask );
    }

    void CheckWriteAccess( const ComponentMask& mask ) const
    {
        if ( m_enabled )
            CheckWrite( mask );
    }

    /// Checks the right to one component, at the cost of two bit tests when all is well.
    void CheckAccess( int componentId, bool isWrite ) const
    {
        const bool isGranted =
            ( t_rights.readWrite.Test( componentId ) || ( !isWrite && t_rights.read.Test( componentId ) ) ) &&
            ( IsLockedForWriting( componentId ) || ( !isWrite && m_readerCounts[componentId] > 0 ) );
        if ( !isGranted ) [[unlikely]]
            CheckOne( componentId, isWrite );
    }

    /// Claims the components of a system and gives the calling thread the rights to them.
    void BeginSystemAccess( const ComponentUser& system );
    void EndSystemAccess( const ComponentUser& system );

    /// Claims components for writing. That another system has some of them is reported; they change hands.
    void LockGlobalReadWriteMask( const ComponentMask& mask, const ComponentUser& system );
    void UnlockGlobalReadWriteMask( const ComponentMask& mask );

    /// Counts a reader of each component.
    void LockGlobalReadMask( const ComponentMask& mask );
    void UnlockGlobalReadMask( const ComponentMask& mask );

    /// What the calling thread may write and read, until it is set again. Nothing at first.
    void SetThreadLocalAccess( const ComponentMask& mask );
    void SetThreadLocalReadAccess( const ComponentMask& mask );

    struct Rights
    {
        ComponentMask readWrite;
        ComponentMask read;
        const ComponentUser* system = nullptr; ///< that reports name
    };

    /// Both at once, to lend them to a thread that helps this one.
    static Rights GetThreadRights() { return t_rights; }

    static void SetThreadRights( const Rights& rights ) { t_rights = rights; }

    /// While it is open, no thread needs rights of its own.
    void SetOpen( bool isOpen ) { m_isOpen = isOpen; }

private:
    /// What the system that a thread executes may do.
    [[gnu::tls_model( "initial-exec" )]] static constinit thread_local Rights t_rights;

    bool IsLockedForWriting( std::size_t componentId ) const
    {
        return m_lockedGlobalReadWriteMask[componentId / 64] >> componentId % 64 & 1;
    }

    void CheckOne( int componentId, bool isWrite ) const;
    void CheckRead( const ComponentMask& mask ) const;
    void CheckWrite( const ComponentMask& mask ) const;
    ComponentMask GetLockedForWriting() const;
    void ReportMissing( const char* what, const ComponentMask& requested, ComponentMask missing ) const;
    /// Leaves those that have not been reported of the system before.
    void TakeNew( ComponentMask& missing, const ComponentUser& system, const char* what, bool isAll ) const;

    const EcsBase& m_store;
    const bool m_enabled;
    std::atomic<bool> m_isOpen = false;
    std::array<std::atomic<std::uint64_t>, ComponentMask::cSize / 64> m_lockedGlobalReadWriteMask{};
    std::array<std::atomic<const ComponentUser*>, ComponentMask::cSize> m_writeOwners{};
    std::array<std::atomic<std::uint32_t>, ComponentMask::cSize> m_readerCounts{};
    mutable std::mutex m_mutex; ///< guards m_reported
    /// By system, by what was reported, and by whether that was the lack of all.
    mutable Map<std::tuple<const ComponentUser*, const char*, bool>, ComponentMask> m_reported;
};

} // namespace Vorl

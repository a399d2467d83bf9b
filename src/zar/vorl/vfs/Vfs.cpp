#include <vorl/vfs/Vfs.h>

#include <algorithm>

#include <vorl/io/MemoryStream.h>
#include <vorl/io/Path.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/platform/Thread.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{
constexpr int cReadsPerUpdate = 16; // the archives' turn comes after them

/// The sleeps between two looks at the archives get longer while nothing happens.
constexpr std::chrono::milliseconds cShortestSleep( 3 );
constexpr std::chrono::milliseconds cLongestSleep( 100 );

thread_local const Vfs* t_servedVfs = nullptr;

/// Counts a caller until it leaves.
class CallerScope
{
public:
    explicit CallerScope( std::atomic<int>& callers )
        : m_callers( callers )
    {
        ++m_callers;
    }

    ~CallerScope() { --m_callers; }

private:
    std::atomic<int>& m_callers;
};

ArrayView<char> ViewBuffer( void* buffer, std::size_t count )
{
    if ( count == std::size_t( -1 ) || ( !buffer && count != 0 ) )
        VORL_ABORT( "A read needs a buffer" );
    return { static_cast<char*>( buffer ), count };
}

/// The part of a stream that a read fills: from its position on, behind its end where need be.
class StreamSpace
{
public:
    explicit StreamSpace( MemoryStream* stream )
        : m_stream( stream )
        , m_start( stream->Tell() )
        , m_oldSize( stream->GetSize() )
    {
        const std::int64_t streamStartOffset = m_start;
        VORL_ASSERT( streamStartOffset == 0 );
    }

    /// Throws std::bad_alloc, and leaves the stream as it was, when there is no memory for so many bytes.
    ArrayView<char> Make( std::uint64_t count ) const
    {
        const ProfilerScope zone( "MemoryStreamResize" );
        SetEnd( count );
        return { m_stream->GetData() + m_start, count };
    }

    /// Lets the stream end behind so many bytes, or where it did before.
    void SetEnd( std::uint64_t count ) const
    {
        m_stream->Resize( std::max( m_oldSize, m_start + std::int64_t( count ) ) );
    }

private:
    MemoryStream* m_stream;
    std::int64_t m_start;
    std::int64_t m_oldSize;
};

/// What somebody gets who asks for a file that there is no memory for.
constexpr VfsReadResult cNoMemory{ { VfsState::Done, VfsError::ReadFailed } };

} // namespace

Vfs::Vfs()
    : m_directoryCache( m_mountStructure )
    , m_sleep( cShortestSleep )
{
    m_mountStructure.AddListener( &m_directoryCache );
    m_thread = std::thread( &Vfs::ThreadMain, this );
}

Vfs::~Vfs()
{
    m_queue.Close();
    m_thread.join();
    while ( m_callers != 0 )
        std::this_thread::yield();
    m_mountStructure.RemoveListener( &m_directoryCache );
}

void Vfs::ThreadMain()
{
    t_servedVfs = this;
    SetCurrentThreadName( "Vfs" );
    while ( !m_queue.IsClosed() )
        Update();
    m_isUpdating = true;
    while ( ServeNext( false ) != Outcome::Nothing )
        ;
    // Somebody may wait for a read that an archive is still at.
    for ( ; m_callers != 0; std::this_thread::yield() )
        UpdateArchives();
}

void Vfs::UpdateArchives()
{
    const ProfilerScope zone( "VisitArchives" );
    m_mountStructure.VisitArchives( []( VfsArchive& archive ) { archive.Update(); } );
}

bool Vfs::IsFileSystemThread() const
{
    return t_servedVfs == this;
}

bool Vfs::AddRequest( VfsRequest request, bool wait )
{
    const CallerScope caller( m_callers );
    std::visit(
        []<class Request>( Request& held )
        {
            if constexpr ( cIsVfsRead<Request> )
                ConvertToNativePathSeparators( held.path );
            if constexpr ( std::is_same_v<Request, VfsMountRequest> )
                for ( VfsMount& mount : held.mounts )
                    ConvertToNativePathSeparators( mount.path );
            if constexpr ( requires { held.callback; } )
                if ( !held.callback )
                    held.callback = []( const auto& ) {};
        },
        request );
    using Full = VfsRequestQueue::Full;
    return m_queue.Push( request, IsFileSystemThread() ? Full::Exceed : wait ? Full::Wait : Full::Refuse );
}

bool Vfs::Read( UtfStringView path, void* buffer, std::size_t count, VfsReadCallback callback,
    std::uint64_t offset, bool wait )
{
    return AddRequest(
        VfsReadRequest{ path, ViewBuffer( buffer, count ), offset, std::move( callback ) }, wait );
}

bool Vfs::ReadToMemoryStream(
    UtfStringView path, MemoryStream* stream, VfsReadCallback callback, std::uint64_t offset, bool wait )
{
    return AddRequest( VfsMemoryStreamReadRequest{ path, stream, offset, std::move( callback ) }, wait );
}

template<class Request>
VfsReadResult Vfs::ReadNow( Request request, const VfsArchive::Destination& destination )
{
    const CallerScope caller( m_callers );
    ConvertToNativePathSeparators( request.path );
    if ( !m_queue.HasMounts() )
        if ( const VfsReadResult result =
                 m_mountStructure.ReadNow( request.path, request.offset, destination );
             result.state == VfsState::Done && result.error != VfsError::NotFound )
            return result;
    return AddAndWait( std::move( request ) );
}

VfsReadResult Vfs::ReadAndWait( UtfStringView path, void* buffer, std::size_t count, std::uint64_t offset )
{
    const ArrayView<char> view = ViewBuffer( buffer, count );
    return ReadNow( VfsReadRequest{ path, view, offset }, [&]( std::uint64_t ) { return view; } );
}

VfsReadResult Vfs::RequestAndWait( UtfStringView path, MemoryStream* stream, std::uint64_t offset )
{
    Optional<StreamSpace> space;
    try
    {
        const VfsReadResult result = ReadNow( VfsMemoryStreamReadRequest{ path, stream, offset },
            [&]( std::uint64_t available ) { return space.emplace( stream ).Make( available ); } );
        if ( space )
            space->SetEnd( result.bytesRead );
        return result;
    }
    catch ( const std::bad_alloc& )
    {
        return cNoMemory;
    }
}

bool Vfs::AddListener( VfsListener* listener, VfsCallback callback )
{
    VORL_ASSERT( listener != nullptr );
    return AddRequest( VfsAddListenerRequest{ listener, std::move( callback ) } );
}

bool Vfs::RemoveListener( VfsListener* listener, VfsCallback callback )
{
    VORL_ASSERT( listener != nullptr );
    return AddRequest( VfsRemoveListenerRequest{ listener, std::move( callback ) } );
}

void Vfs::Update()
{
    const ProfilerFrameScope frame( "Vfs" );
    // Called by a listener or a completion function that waits for a read: then nothing but reads is served,
    // since the mounts and the listeners are in use.
    const bool isNested = std::exchange( m_isUpdating, true );
    UpdateArchives();
    Outcome outcome = Outcome::Nothing;
    bool isIdle = true;
    for ( int reads = 0; reads < cReadsPerUpdate; ++reads )
    {
        outcome = ServeNext( isNested );
        isIdle &= outcome == Outcome::Nothing || outcome == Outcome::Declined;
        if ( outcome == Outcome::Nothing || outcome == Outcome::Other )
            break;
    }
    if ( !isIdle )
        m_sleep = cShortestSleep;
    else if ( outcome == Outcome::Declined )
        std::this_thread::sleep_for( cShortestSleep / 3 );
    else
    {
        const ProfilerScope zone( "VfsSleep" );
        m_queue.WaitForRequest( isNested ? cShortestSleep : m_sleep, isNested );
        m_sleep = std::min( 2 * m_sleep, cLongestSleep );
    }
    m_isUpdating = isNested;
}

Vfs::Outcome Vfs::ServeNext( bool readsOnly )
{
    VfsRequest request;
    if ( !m_queue.Take( request, readsOnly ) )
        return Outcome::Nothing;
    return std::visit(
        [this]<class Request>( Request& held )
        {
            if constexpr ( cIsVfsRead<Request> )
                if ( m_queue.IsClosed() )
                {
                    held.callback( cVfsNotFound );
                    return Outcome::Read;
                }
            return Serve( held );
        },
        request );
}

template<class Request>
Vfs::Outcome Vfs::OfferAgain( Request& request )
{
    VfsRequest again( std::move( request ) );
    if ( !m_queue.Push( again, VfsRequestQueue::Full::Exceed ) )
        std::get<Request>( again ).callback( cVfsNotFound );
    return Outcome::Declined;
}

Vfs::Outcome Vfs::Serve( VfsReadRequest& request )
{
    const ProfilerScope zone( "RequestReadUpdate" );
    VfsArchive* archive = m_mountStructure.FindArchiveForPath( request.path );
    if ( !archive )
    {
        if ( IsLoggingEnabled() )
            LogWithLocation( Message( "No archive to handle request: ", request.path.View() ) );
        request.callback( cVfsNotFound );
        return Outcome::Read;
    }
    if ( !archive->Read( request.path, request.buffer, request.offset, request.callback ) )
        return OfferAgain( request );
    return Outcome::Read;
}

Vfs::Outcome Vfs::Serve( VfsMemoryStreamReadRequest& request )
{
    const ProfilerScope zone( "MemoryStreamRequestReadUpdate" );
    VfsArchive* archive;
    {
        const ProfilerScope zone( "FindArchiveForPath" );
        archive = m_mountStructure.FindArchiveForPath( request.path );
    }
    const VfsFileMetaData* fileMetaData = archive ? archive->GetFileTable()->Find( request.path ) : nullptr;
    if ( archive )
        VORL_ASSERT( fileMetaData );
    if ( !fileMetaData || fileMetaData->size < request.offset )
    {
        // Behind the end there is nothing to read, which is no error.
        request.callback( fileMetaData ? VfsReadResult{ { VfsState::Done } } : cVfsNotFound );
        return Outcome::Read;
    }
    const StreamSpace space( request.stream );
    const VfsReadCallback callback = [space, callback = request.callback]( const VfsReadResult& result )
    {
        space.SetEnd( result.bytesRead );
        callback( result );
    };
    ArrayView<char> room;
    try
    {
        room = space.Make( fileMetaData->size - request.offset );
    }
    catch ( const std::bad_alloc& )
    {
        request.callback( cNoMemory );
        return Outcome::Read;
    }
    if ( archive->Read( request.path, room, request.offset, callback ) )
        return Outcome::Read;
    space.SetEnd( 0 );
    return OfferAgain( request );
}

Vfs::Outcome Vfs::Serve( VfsMountRequest& request )
{
    m_mountStructure.Mount( request.mounts );
    m_queue.MountDone();
    request.callback( { VfsState::Done } );
    return Outcome::Other;
}

Vfs::Outcome Vfs::Serve( VfsDirViewRequest& request )
{
    const ProfilerScope zone( "DirViewRequest" );
    *request.target = m_mountStructure.GetListing();
    request.callback( {} );
    return Outcome::Other;
}

Vfs::Outcome Vfs::Serve( VfsAddListenerRequest& request )
{
    m_mountStructure.AddListener( request.listener );
    request.callback( {} );
    return Outcome::Other;
}

Vfs::Outcome Vfs::Serve( VfsRemoveListenerRequest& request )
{
    m_mountStructure.RemoveListener( request.listener );
    request.callback( {} );
    return Outcome::Other;
}

Vfs::VfsDirectoryStructureCache::VfsDirectoryStructureCache( const VfsMountStructure& structure )
    : m_structure( structure )
    , m_snapshot( MakeShared<VfsDirView>() )
{
}

SharedPtr<const VfsDirView> Vfs::VfsDirectoryStructureCache::GetSnapshot() const
{
    const std::lock_guard lock( m_mutex );
    return m_snapshot;
}

void Vfs::VfsDirectoryStructureCache::Refresh()
{
    SharedPtr<const VfsDirView> snapshot = MakeShared<VfsDirView>( m_structure.GetListing() );
    const std::lock_guard lock( m_mutex );
    m_snapshot.swap( snapshot );
}

} // namespace Vorl

#pragma once

#include <atomic>
#include <thread>

#include <vorl/vfs/VfsDirView.h>
#include <vorl/vfs/VfsMountStructure.h>
#include <vorl/vfs/VfsRequestQueue.h>

namespace Vorl
{

/// The virtual file system: all data files of the engine are read through it, from whatever archives are
/// mounted.
///
///     Vfs* vfs = GetVfs();
///     vfs->AddAndWait( VfsMountRequest{ .mounts = { { "", MakeShared<DiskArchive>( folder ) } } } );
///     MemoryStream file;
///     if ( vfs->RequestAndWait( "gui/menu.gui", &file ).error == VfsError::None )
///         ...
///
/// Any thread may call it. Requests are served by a thread of its own, which also calls the completion
/// functions and the listeners; paths may have either separator. A completion function or a listener may read
/// and wait for that; the other requests that it makes are served once it has returned.
class Vfs
{
public:
    Vfs();

    /// Reads that still wait are answered as not found, other requests are served.
    ~Vfs();

    Vfs( const Vfs& ) = delete;
    Vfs& operator=( const Vfs& ) = delete;

    /// Queues a request. False when the file system is ending, or when there is no room and `wait` is false.
    bool AddRequest( VfsRequest request, bool wait = true );

    /// Queues a request in place of whose callback the caller waits; answers what that would have been told. On
    /// the file system's thread only reads can be waited for, others are answered as open.
    template<class Request>
    auto AddAndWait( Request request )
    {
        using Result = std::conditional_t<cIsVfsRead<Request>, VfsReadResult, VfsResult>;

        struct Answer
        {
            Result result;
            std::atomic<bool> isThere = false;
        };

        // Shared, since the one who answers may still be at it when the one who waits is gone.
        const auto answer = MakeShared<Answer>();
        request.callback = [answer]( const Result& result )
        {
            answer->result = result;
            answer->isThere = true;
            answer->isThere.notify_all();
        };
        if ( !AddRequest( std::move( request ), true ) )
            return Result( cVfsNotFound );
        if ( !IsFileSystemThread() )
            answer->isThere.wait( false );
        else if ( cIsVfsRead<Request> )
            while ( !answer->isThere )
                Update();
        return answer->isThere ? answer->result : Result();
    }

    bool Read( UtfStringView path, void* buffer, std::size_t count, VfsReadCallback callback,
        std::uint64_t offset = 0, bool wait = true );
    bool ReadToMemoryStream( UtfStringView path, MemoryStream* stream, VfsReadCallback callback,
        std::uint64_t offset = 0, bool wait = true );

    /// Reads and returns when that is done. Where the archive allows it, the caller reads by itself.
    VfsReadResult ReadAndWait(
        UtfStringView path, void* buffer, std::size_t count, std::uint64_t offset = 0 );

    /// ReadAndWait for a whole file, or the rest of it from an offset.
    VfsReadResult RequestAndWait( UtfStringView path, MemoryStream* stream, std::uint64_t offset = 0 );

    bool AddListener( VfsListener* listener, VfsCallback callback = {} );

    /// The listener may be called until the callback is.
    bool RemoveListener( VfsListener* listener, VfsCallback callback = {} );

    /// The present listing of all files. It never changes; a later call gives a later one.
    SharedPtr<const VfsDirView> GetDirectoryStructure() const { return m_directoryCache.GetSnapshot(); }

    bool IsFileSystemThread() const;

    /// Serves waiting requests, or sleeps a little where there are none. Only for the file system's thread,
    /// while it waits for something that needs files.
    void Update();

private:
    /// Keeps the listing for other threads.
    class VfsDirectoryStructureCache final : public VfsListener
    {
    public:
        explicit VfsDirectoryStructureCache( const VfsMountStructure& structure );

        SharedPtr<const VfsDirView> GetSnapshot() const;

        void OnFilesRemoved( VfsNames ) override { Refresh(); }

        void OnFilesAdded( VfsNames, VfsRecords ) override { Refresh(); }

        void OnFilesModified( VfsNames, VfsRecords ) override { Refresh(); }

    private:
        void Refresh();

        const VfsMountStructure& m_structure;
        mutable std::mutex m_mutex;
        SharedPtr<const VfsDirView> m_snapshot;
    };

    enum class Outcome
    {
        Nothing, ///< there was no request
        Read,
        Declined, ///< a read that the archive has no room for; it waits again
        Other
    };

    void ThreadMain();
    void UpdateArchives();
    Outcome ServeNext( bool readsOnly );
    Outcome Serve( VfsReadRequest& request );
    Outcome Serve( VfsMemoryStreamReadRequest& request );
    Outcome Serve( VfsMountRequest& request );
    Outcome Serve( VfsDirViewRequest& request );
    Outcome Serve( VfsAddListenerRequest& request );
    Outcome Serve( VfsRemoveListenerRequest& request );

    Outcome Serve( std::monostate& ) { return Outcome::Other; }

    template<class Request>
    Outcome OfferAgain( Request& request );

    /// Reads on the calling thread, through the queue where that cannot be.
    template<class Request>
    VfsReadResult ReadNow( Request request, const VfsArchive::Destination& destination );

    VfsRequestQueue m_queue;
    VfsMountStructure m_mountStructure;
    VfsDirectoryStructureCache m_directoryCache;
    std::atomic<int> m_callers = 0; ///< threads inside AddRequest or a waiting read
    // Of the file system's thread.
    bool m_isUpdating = false;
    std::chrono::milliseconds m_sleep;

    std::thread m_thread;
};

/// The application's file system; null before the application is constructed and after it is gone.
Vfs* GetVfs();

} // namespace Vorl

#include <contrib/ogre/d3d12/D3D12CrashDump.h>

#include <mutex>

#include <platform/com/WideText.h>
#include <vorl/application/CrashHandler.h>
#include <vorl/base/StringFormat.h>
#include <vorl/base/Vector.h>
#include <vorl/io/NativeFilePosix.h>
#include <vorl/io/Path.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Ogre
{
namespace
{

using Vorl::LogWithLocation;
using Vorl::Message;
using Vorl::StringFormat;

constexpr const char* cUnknown = "UNKNOWN";

constexpr const char* cOperationNames[] = { "SETMARKER", "BEGINEVENT", "ENDEVENT", "DRAWINSTANCED",
    "DRAWINDEXEDINSTANCED", "EXECUTEINDIRECT", "DISPATCH", "COPYBUFFERREGION", "COPYTEXTUREREGION",
    "COPYRESOURCE", "COPYTILES", "RESOLVESUBRESOURCE", "CLEARRENDERTARGETVIEW", "CLEARUNORDEREDACCESSVIEW",
    "CLEARDEPTHSTENCILVIEW", "RESOURCEBARRIER", "EXECUTEBUNDLE", "PRESENT", "RESOLVEQUERYDATA",
    "BEGINSUBMISSION", "ENDSUBMISSION", "DECODEFRAME", "PROCESSFRAMES", "ATOMICCOPYBUFFERUINT",
    "ATOMICCOPYBUFFERUINT64", "RESOLVESUBRESOURCEREGION", "WRITEBUFFERIMMEDIATE", "DECODEFRAME1",
    "SETPROTECTEDRESOURCESESSION", "DECODEFRAME2", "PROCESSFRAMES1", "BUILDRAYTRACINGACCELERATIONSTRUCTURE",
    "EMITRAYTRACINGACCELERATIONSTRUCTUREPOSTBUILDINFO", "COPYRAYTRACINGACCELERATIONSTRUCTURE", "DISPATCHRAYS",
    "INITIALIZEMETACOMMAND", "EXECUTEMETACOMMAND", "ESTIMATEMOTION", "RESOLVEMOTIONVECTORHEAP",
    "SETPIPELINESTATE1", "INITIALIZEEXTENSIONCOMMAND", "EXECUTEEXTENSIONCOMMAND" };

/// From D3D12_DRED_ALLOCATION_TYPE_COMMAND_QUEUE on.
constexpr const char* cAllocationTypeNames[] = { "COMMAND_QUEUE", "COMMAND_ALLOCATOR", "PIPELINE_STATE",
    "COMMAND_LIST", "FENCE", "DESCRIPTOR_HEAP", "HEAP", cUnknown, "QUERY_HEAP", "COMMAND_SIGNATURE",
    "PIPELINE_LIBRARY", "VIDEO_DECODER", cUnknown, "VIDEO_PROCESSOR", cUnknown, "RESOURCE", "PASS",
    "CRYPTOSESSION", "CRYPTOSESSIONPOLICY", "PROTECTEDRESOURCESESSION", "VIDEO_DECODER_HEAP", "COMMAND_POOL",
    "COMMAND_RECORDER", "STATE_OBJECT", "METACOMMAND", "SCHEDULINGGROUP", "VIDEO_MOTION_ESTIMATOR",
    "VIDEO_MOTION_VECTOR_HEAP", "VIDEO_EXTENSION_COMMAND" };

std::string getName( const wchar_t* name )
{
    return Com::ToUtf8( name ? name : L"unknown" );
}

void logAllocations( const char* heading, const D3D12_DRED_ALLOCATION_NODE* node )
{
    LogWithLocation( heading );
    for ( ; node; node = node->pNext )
        LogWithLocation( Message( "alloc type ", getDredAllocationTypeName( node->AllocationType ),
            " name: ", getName( node->ObjectNameW ) ) );
}

void logBreadcrumbs( const D3D12_AUTO_BREADCRUMB_NODE& node )
{
    const UINT32 completed = node.pLastBreadcrumbValue ? *node.pLastBreadcrumbValue : 0;
    LogWithLocation( Message( "command queue : ", getName( node.pCommandQueueDebugNameW ), " ",
        static_cast<const void*>( node.pCommandQueue ) ) );
    LogWithLocation( Message( "command list : ", getName( node.pCommandListDebugNameW ), " ",
        static_cast<const void*>( node.pCommandList ),
        StringFormat( " (%x/%x)", completed, node.BreadcrumbCount ).c_str() ) );
    LogWithLocation( "command history" );
    for ( UINT32 step = 0; step < std::min( completed, node.BreadcrumbCount ); ++step )
        LogWithLocation( getBreadcrumbOpName( node.pCommandHistory[step] ) );
}

} // namespace

const char* getBreadcrumbOpName( D3D12_AUTO_BREADCRUMB_OP operation )
{
    return UINT( operation ) < std::size( cOperationNames ) ? cOperationNames[operation] : cUnknown;
}

const char* getDredAllocationTypeName( D3D12_DRED_ALLOCATION_TYPE type )
{
    const UINT index = UINT( type ) - D3D12_DRED_ALLOCATION_TYPE_COMMAND_QUEUE;
    return index < std::size( cAllocationTypeNames ) ? cAllocationTypeNames[index] : cUnknown;
}

void dumpDebugMessages( ID3D12Device& device )
{
    ComPtr<ID3D12InfoQueue> queue;
    if ( FAILED( device.QueryInterface( IID_PPV_ARGS( &queue ) ) ) )
        return;
    for ( UINT64 index = 0, count = queue->GetNumStoredMessages(); index < count; ++index )
    {
        SIZE_T size = 0;
        queue->GetMessage( index, nullptr, &size );
        Vorl::Vector<D3D12_MESSAGE> room( size / sizeof( D3D12_MESSAGE ) + 1 );
        if ( size != 0 && SUCCEEDED( queue->GetMessage( index, room.data(), &size ) ) )
            LogWithLocation( room[0].pDescription );
    }
}

void dumpDeviceRemovedData( ID3D12Device& device )
{
    ComPtr<ID3D12DeviceRemovedExtendedData> data;
    if ( FAILED( device.QueryInterface( IID_PPV_ARGS( &data ) ) ) )
        return;

    if ( D3D12_DRED_AUTO_BREADCRUMBS_OUTPUT breadcrumbs;
         SUCCEEDED( data->GetAutoBreadcrumbsOutput( &breadcrumbs ) ) )
        for ( const D3D12_AUTO_BREADCRUMB_NODE* node = breadcrumbs.pHeadAutoBreadcrumbNode; node;
              node = node->pNext )
            logBreadcrumbs( *node );

    if ( D3D12_DRED_PAGE_FAULT_OUTPUT fault; SUCCEEDED( data->GetPageFaultAllocationOutput( &fault ) ) )
    {
        LogWithLocation( StringFormat(
            "page fault virtual address : %llx", static_cast<unsigned long long>( fault.PageFaultVA ) )
                             .c_str() );
        logAllocations( "allocated objects", fault.pHeadExistingAllocationNode );
        logAllocations( "freed objects", fault.pHeadRecentFreedAllocationNode );
    }
}

void onGpuCrashDump( const void* dump, UINT32 size, void* )
{
    static std::mutex s_mutex;
    const std::lock_guard lock( s_mutex );
    LogWithLocation( "Nsight Aftermath Dump Callback" );

    const Vorl::UtfString report = Vorl::ToNativePath( Vorl::GetCrashDumpPath() );
    Vorl::UtfString path = Vorl::GetDirectory( report );
    Vorl::CreateDirectories( path );
    Vorl::AppendPath( path, Vorl::GetFileNameWithoutExtension( report ) + ".nv-gpudmp" );
    Vorl::NativeFilePosix file;
    if ( file.Open( path, Vorl::FileMode::Create ) == 1 && file.Write( dump, size ) == size &&
         file.Close() == 1 )
        LogWithLocation( "Nsight Aftermath Dump Created" );
}

} // namespace Ogre

#pragma once

#include <vorl/base/Variant.h>
#include <vorl/vfs/VfsArchive.h>

namespace Vorl
{

class MemoryStream;
class VfsDirView;

/// Reads a range of a file into a buffer.
struct VfsReadRequest
{
    UtfString path;
    ArrayView<char> buffer;
    std::uint64_t offset = 0;
    VfsReadCallback callback = {};
};

/// Mounts archives, and tells the listeners what that has changed.
struct VfsMountRequest
{
    VfsCallback callback = {};
    Vector<VfsMount> mounts;
};

/// Copies the listing of all files.
struct VfsDirViewRequest
{
    VfsDirView* target = nullptr;
    VfsCallback callback = {};
};

struct VfsAddListenerRequest
{
    VfsListener* listener = nullptr;
    VfsCallback callback = {};
};

struct VfsRemoveListenerRequest
{
    VfsListener* listener = nullptr;
    VfsCallback callback = {};
};

/// Reads a file from an offset to its end into a stream, which grows as needed. The bytes stand from the
/// stream's position on, and the position stays.
struct VfsMemoryStreamReadRequest
{
    UtfString path;
    MemoryStream* stream = nullptr;
    std::uint64_t offset = 0;
    VfsReadCallback callback = {};
};

/// What can be asked of the file system. The callback may be empty.
using VfsRequest = Variant<VfsReadRequest, VfsMountRequest, VfsDirViewRequest, VfsAddListenerRequest,
    VfsRemoveListenerRequest, VfsMemoryStreamReadRequest>;

/// Reads change nothing, so that they can be done out of their order.
template<class Request>
inline constexpr bool cIsVfsRead = requires
{
    Request::offset;
};

} // namespace Vorl

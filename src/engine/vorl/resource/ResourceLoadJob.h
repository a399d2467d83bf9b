#pragma once

#include <vorl/resource/Resource.h>

namespace Vorl
{

class ResourcePlugin;

/// A resource on its way through the ResourceLoadWorker. What stands first belongs to the thread that is at it, the
/// rest to the ResourceLoadQueue and the lock around that.
struct ResourceLoadJob
{
    SharedPtr<Resource> resource;
    ResourcePlugin* plugin;
    UtfString path; ///< of its file, if it has one
    bool hasFile = false;
    SharedPtr<Resource> replaced; ///< the loaded resource whose place it takes
    bool isPrepared = false;
    bool hasFailed = false;
    std::size_t ownDependencies = 0;       ///< how many were named before it was prepared
    std::size_t requestedDependencies = 0; ///< how many have been asked for

    enum class Stage
    {
        Ready,     ///< a thread can take it
        Running,   ///< a thread has it
        Parked,    ///< the end of its last dependency makes it ready
        Suspended, ///< its plug-in waits for another resource
    };

    Stage stage = Stage::Ready;
    bool isOutdated = false; ///< its file has changed meanwhile
    Vector<ResourceLoadJob*> needed;
    Vector<ResourceLoadJob*> dependents;
    ResourceLoadJob* guest =
        nullptr; ///< what its thread does while it is suspended; that has to return first
    SharedPtr<Resource> failedDependency;
    SharedPtr<Resource> circularDependency; ///< it needs this resource itself
    std::uint64_t search = 0;               ///< the last one that has come by

    /// What the plug-in has in its table, by which the job is found.
    const Resource* GetKnown() const { return ( replaced ? replaced : resource ).get(); }
};

} // namespace Vorl

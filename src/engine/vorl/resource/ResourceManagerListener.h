#pragma once

#include <vorl/memory/SharedPtr.h>

namespace Vorl
{

class Resource;

/// Is told what becomes of the resources of a type, on the threads that load them.
class ResourceManagerListener
{
public:
    virtual ~ResourceManagerListener() = default;

    virtual void OnResourceLoaded( const SharedPtr<Resource>& ) {}

    /// The file of a loaded resource has changed: the manager now has another one of that name. Whoever uses
    /// the old one can go on with it.
    virtual void OnResourceReplaced( const SharedPtr<Resource>&, const SharedPtr<Resource>& ) {}

    virtual void OnResourceFailed( const SharedPtr<Resource>& ) {}
};

} // namespace Vorl

#pragma once

#include <mutex>

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/resource/ResourceManagerListener.h>

namespace Vorl
{

/// Hears, on whichever thread, which collision meshes have been loaded anew, until PhysicsSystem makes the bodies of
/// those anew.
class MeshReplacements final : private ResourceManagerListener
{
public:
    MeshReplacements();
    MeshReplacements( const MeshReplacements& ) = delete;
    ~MeshReplacements() override;

    /// The names since the last call.
    Vector<IdString> Take();

private:
    void OnResourceReplaced( const SharedPtr<Resource>& old, const SharedPtr<Resource>& fresh ) override;

    std::mutex m_mutex; ///< guards the names
    Vector<IdString> m_names;
};

} // namespace Vorl

#pragma once

#include <mutex>

#include <vorl/base/Vector.h>
#include <vorl/reflection/TypeHash.h>
#include <vorl/resource/ResourceManagerListener.h>

namespace Vorl
{

class GraphicsScene;
class World;

/// Hears, on whichever thread, of the materials and of the resources that a scene's kinds are made of: which have been
/// replaced, and which have come after they were missed. It tells the kinds in the world's update.
class ResourceReplacements final : private ResourceManagerListener
{
public:
    explicit ResourceReplacements( GraphicsScene& scene );
    ~ResourceReplacements() override;

    /// The old resources stay with the current logic state, as the states before it may still be drawn with them.
    void Apply( World& world );

private:
    struct Replacement
    {
        SharedPtr<Resource> old; ///< null for one that was missed
        SharedPtr<Resource> fresh;
    };

    void OnResourceLoaded( const SharedPtr<Resource>& fresh ) override;
    void OnResourceReplaced( const SharedPtr<Resource>& old, const SharedPtr<Resource>& fresh ) override;

    GraphicsScene& m_scene;
    Vector<TypeHash> m_types;
    std::mutex m_mutex; ///< guards the queue
    Vector<Replacement> m_queue;
};

} // namespace Vorl

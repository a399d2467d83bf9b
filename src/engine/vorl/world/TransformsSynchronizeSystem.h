#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

struct ParentComponent;
struct TransformComponent;

/// Computes the world transforms of all entities, each once and after that of its parent.
class TransformsSynchronizeSystem final : public SelfAware<TransformsSynchronizeSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Transforms; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;

private:
    struct Child
    {
        Entity ent;
        const TransformComponent* transform;
        const ParentComponent* link;
    };

    using Children = Vector<Child>;

    /// Those that hang under nothing; notes down the others.
    void UpdateRoots();
    void UpdateChildren();
    void UpdateChildren( const Children& children );

    Vector<Vector<Children>> m_levels; ///< by how many entities they hang under, as several threads found them
};

} // namespace Vorl

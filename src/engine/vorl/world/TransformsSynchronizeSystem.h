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
    /// By how many entities they hang under, as several threads found them.
    using Levels = Vector<Vector<Children>>;

    /// Those that hang under nothing; returns the others.
    Levels UpdateRoots();
    void UpdateChildren( const Children& children );
};

} // namespace Vorl

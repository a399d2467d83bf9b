#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Systems that run one after the other, in the order in which they were added. The group itself does
/// nothing; whoever runs after it runs after all of them.
class GroupSystem : public SelfAware<GroupSystem, System>
{
public:
    GroupSystem() { SetAccess( {}, {} ); }

    /// The first of its systems runs after those given, but not after the ones that the group names.
    void CollectDependencies( SystemScheduler& scheduler, Vector<System*> after ) override;
    void Execute( float deltaTime, SystemExecutor& executor ) final;
    void Shutdown() override;

    static void Describe( TypeBuilder<GroupSystem>& type );
};

} // namespace Vorl

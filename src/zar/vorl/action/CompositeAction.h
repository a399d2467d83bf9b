#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/base/Vector.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class ActionMapper;

template<class T>
class TypeBuilder;

/// Computes an action from others of the same mapper; CompositeActions.h has the kinds. In each frame it is
/// updated and then evaluated, after the composites whose results it reads.
class CompositeAction : public SelfAware<CompositeAction>
{
public:
    /// Sets the action of that name in the mapper, where it also finds its own last result.
    virtual bool Evaluate( UtfStringView /*name*/, ActionMapper& /*mapper*/ ) { return false; }

    virtual void Update( float /*seconds*/ ) {}

    /// The actions that it reads.
    virtual Vector<UtfString> GetInputActions() const { return {}; }

    static void Describe( TypeBuilder<CompositeAction>& ) {}
};

} // namespace Vorl

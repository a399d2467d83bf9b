#pragma once

#include <vorl/entity/Entity.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class World;

/// Changes one value of its entity over time. A blueprint lists some in an AffectorDesc, and AffectorSystem calls
/// them until they are completed. The kinds are in LightAffectors.h and ShapeAffectors.h.
class AffectorLambda : public SelfAware<AffectorLambda>
{
public:
    /// One step. Many entities take theirs at once: it writes only its own entity.
    virtual void Update( World& /*world*/, Entity /*ent*/, float /*dt*/ ) {}

    virtual bool IsCompleted() const { return m_completed; }

    /// For good.
    void Complete() { m_completed = true; }

    static void Describe( TypeBuilder<AffectorLambda>& type );

private:
    bool m_completed = false;
};

/// A copy of the same kind; null, with a report, for a kind that is not filed.
UniquePtr<AffectorLambda> CopyAffectorLambda( const AffectorLambda& source );

} // namespace Vorl

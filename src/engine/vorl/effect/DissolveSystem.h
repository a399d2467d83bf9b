#pragma once

#include <vorl/component/FadeRequests.h>
#include <vorl/effect/DissolveComponent.h>
#include <vorl/effect/EventObserver.h>
#include <vorl/world/System.h>

namespace Vorl
{

using FadeObserver = EventObserver<FadeEntityInRequest, FadeEntityOutRequest>;
VORL_TYPE_NAME( FadeObserver, "EventObserver_FadeEntityInRequestFadeEntityOutRequest" );

/// Fades meshes in and out by their shader parameter "cDissolveAmount", as the logic clock goes on:
///
///     world.SendEvent( FadeEntityOutRequest{ { wreck }, 2.0f } );
///
/// It hears the two fade requests on the system bus. Of several for one entity the last counts; one for an
/// entity without a mesh is dropped.
class DissolveSystem final : public SelfAware<DissolveSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Dissolving; }

    void Init( World& world ) override;
    void Update( float deltaTime ) override;
    void Load( SerializationArchive& archive ) override;
    void Save( SerializationArchive& archive ) override;

    static void Describe( TypeBuilder<DissolveSystem>& type );

private:
    void HandleFadeRequest( DissolveDirection direction, Entity ent, float duration );

    FadeObserver m_events;
};

} // namespace Vorl

#include <vorl/effect/EffectSystem.h>
#include <vorl/reflection/ContainerTypes.h>

// How EffectSystem and its requests are stored.

namespace Vorl
{

void EffectSystem::SpawnOrAttachEffectRequest::Describe( TypeBuilder<SpawnOrAttachEffectRequest>& type )
{
    type.FieldAs<std::int32_t>( "type", &SpawnOrAttachEffectRequest::type );
    type.Field( "delay", &SpawnOrAttachEffectRequest::delay );
    type.Field( "transform", &SpawnOrAttachEffectRequest::transform );
    type.Field( "blueprint", &SpawnOrAttachEffectRequest::blueprint );
    type.Field( "attachment", &SpawnOrAttachEffectRequest::attachment );
    type.Field( "group", &SpawnOrAttachEffectRequest::group );
    type.Field( "parent", &SpawnOrAttachEffectRequest::parent );
    type.RestIsRunTime();
}

void EffectSystem::RemoveOrDetachEffectRequest::Describe( TypeBuilder<RemoveOrDetachEffectRequest>& type )
{
    type.FieldAs<std::int32_t>( "type", &RemoveOrDetachEffectRequest::type );
    type.Field( "parent", &RemoveOrDetachEffectRequest::parent );
    type.Field( "blueprint", &RemoveOrDetachEffectRequest::blueprint );
    type.Field( "attachment", &RemoveOrDetachEffectRequest::attachment );
}

void EffectSystem::EffectGroupRequest::Describe( TypeBuilder<EffectGroupRequest>& type )
{
    type.Field( "transform", &EffectGroupRequest::transform );
    type.FieldAs<std::int32_t>( "type", &EffectGroupRequest::type );
    type.Field( "delay", &EffectGroupRequest::delay );
    type.Field( "entity", &EffectGroupRequest::entity );
    type.Field( "group", &EffectGroupRequest::group );
    type.Field( "blueprint", &EffectGroupRequest::blueprint );
    type.Field( "attachment", &EffectGroupRequest::attachment );
}

void EffectSystem::EffectCleanUpRequest::Describe( TypeBuilder<EffectCleanUpRequest>& type )
{
    type.Field( "parent", &EffectCleanUpRequest::parent );
    type.Field( "effect", &EffectCleanUpRequest::effect );
}

void EffectSystem::Describe( TypeBuilder<EffectSystem>& type )
{
    type.Base<System>();
    type.Field( "spawn_or_attach_effect_req_vec", &EffectSystem::m_spawnRequests );
    type.Field( "remove_or_detach_effect_req_vec", &EffectSystem::m_removeRequests );
    type.Field( "effect_group_req_vec", &EffectSystem::m_groupRequests );
    type.Field( "effect_group_delayed_req_vec", &EffectSystem::m_delayedGroupRequests );
    type.Field( "effect_component_remove_observer", &EffectSystem::m_goneEffects );
    type.Field( "effect_clean_up_request_vec", &EffectSystem::m_cleanUpRequests );
    type.Field( "random", &EffectSystem::m_random );
}

static const bool s_filed = FileTypes<EffectSystem, EffectSystem::SpawnOrAttachEffectRequest,
    EffectSystem::RemoveOrDetachEffectRequest, EffectSystem::EffectGroupRequest,
    EffectSystem::EffectCleanUpRequest>();

} // namespace Vorl

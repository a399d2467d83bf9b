#include <vorl/sound/SoundComponents.h>

#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static const bool s_filed = FileComponents<SoundComponent, EarsComponent, IsAudibleComponent>() &&
                            FileTypes<CreateSynthesizerCmd, UpdateSynthesizerParamCmd>() &&
                            FileEvents<CreateSynthesizerCmd, UpdateSynthesizerParamCmd>();

void SoundComponent::Describe( TypeBuilder<SoundComponent>& type )
{
    type.Field( "name", &SoundComponent::name );
    type.Field( "start_name", &SoundComponent::start_name );
    type.Field( "end_name", &SoundComponent::end_name );
    type.Field( "start_time", &SoundComponent::start_time );
    type.Field( "synth_model", &SoundComponent::synth_model ).Flags( FF_RUN_TIME );
    type.Field( "is_spacial", &SoundComponent::is_spacial );
    type.RestIsRunTime();
}

void EarsComponent::Describe( TypeBuilder<EarsComponent>& type )
{
    type.Field( "lastPos", &EarsComponent::lastPos );
    type.Field( "active", &EarsComponent::active );
    type.Field( "alwaysForward", &EarsComponent::alwaysForward );
}

void CreateSynthesizerCmd::Describe( TypeBuilder<CreateSynthesizerCmd>& type )
{
    type.Field( "sound", &CreateSynthesizerCmd::sound );
    type.Field( "buffer_callback", &CreateSynthesizerCmd::buffer_callback );
}

void UpdateSynthesizerParamCmd::Describe( TypeBuilder<UpdateSynthesizerParamCmd>& type )
{
    type.Field( "sound", &UpdateSynthesizerParamCmd::sound );
    type.Field( "param", &UpdateSynthesizerParamCmd::param );
    type.Field( "fvalue", &UpdateSynthesizerParamCmd::fvalue );
}

} // namespace Vorl

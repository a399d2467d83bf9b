#include <vorl/sound/SoundComponents.h>

#include <vorl/event/EntityEventQueueRegistry.h>
#include <vorl/reflection/Explain.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

static const bool s_filed = FileComponents<SoundComponent, EarsComponent, IsAudibleComponent>() &&
                            FileTypes<CreateSynthesizerCmd, UpdateSynthesizerParamCmd>() &&
                            FileEvents<CreateSynthesizerCmd, UpdateSynthesizerParamCmd>();

void SoundComponent::Describe( TypeBuilder<SoundComponent>& type )
{
    Explain( type, "Each of the three names is that of a `.sound` or `.sound_group` file." );
    type.Field( "name", &SoundComponent::name )
        .Attribute<DescriptionAttribute>( "plays as long as the entity is there" );
    type.Field( "start_name", &SoundComponent::start_name )
        .Attribute<DescriptionAttribute>( "plays once when it appears" );
    type.Field( "end_name", &SoundComponent::end_name )
        .Attribute<DescriptionAttribute>( "plays once when it goes" );
    type.Field( "start_time", &SoundComponent::start_time )
        .Attribute<DescriptionAttribute>( "the second of `name` to begin with" );
    type.Field( "synth_model", &SoundComponent::synth_model ).Flags( FF_RUN_TIME );
    type.Field( "is_spacial", &SoundComponent::is_spacial )
        .Attribute<DescriptionAttribute>( "it sounds from where the entity is" );
    type.RestIsRunTime();
}

void EarsComponent::Describe( TypeBuilder<EarsComponent>& type )
{
    Explain( type, "Where the player hears from." );
    type.Field( "lastPos", &EarsComponent::lastPos ).Attribute<StateAttribute>();
    type.Field( "active", &EarsComponent::active );
    type.Field( "alwaysForward", &EarsComponent::alwaysForward )
        .Attribute<DescriptionAttribute>( "they do not turn with the entity" );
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

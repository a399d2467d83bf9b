#include <vorl/sound/AudioBufferCallback.h>

#include <vorl/reflection/ContainerTypes.h>

namespace Vorl
{

static const bool s_filed = FileTypes<AudioBufferCallbackAbstract, AudioSynthModel>();

void AudioSynthModel::Describe( TypeBuilder<AudioSynthModel>& type )
{
    type.Field( "db", &AudioSynthModel::db ).Flags( FF_RUN_TIME );
    type.Field( "dirty", &AudioSynthModel::dirty );
}

} // namespace Vorl

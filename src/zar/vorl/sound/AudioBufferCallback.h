#pragma once

#include <vorl/base/Map.h>
#include <vorl/base/UtfString.h>
#include <vorl/reflection/SelfAwareType.h>

namespace Vorl
{

class AudioBuffer;
class AudioSource;

template<class T>
class TypeBuilder;

/// The named values that steer a generated sound.
using AudioSynthParameters = FlatMap<UtfString, float>;

/// Makes the samples of a generated sound, buffer after buffer, on the main thread.
///
///     bool FillBuffer( AudioBuffer& buffer, AudioSource& ) override
///     {
///         buffer.FillWithSilence();
///         buffer.SetSample( 0, 1.0f );
///         return --m_ticksLeft > 0;
///     }
class AudioBufferCallbackAbstract : public SelfAware<AudioBufferCallbackAbstract>
{
public:
    /// The buffer comes empty. False when it is the last one.
    virtual bool FillBuffer( AudioBuffer&, AudioSource& ) { return false; }

    /// False for a name that it does not know.
    virtual bool SetParameter( UtfStringView, float ) { return false; }

    static void Describe( TypeBuilder<AudioBufferCallbackAbstract>& ) {}
};

/// The parameters of a generated sound, and whether they have changed since it was told.
struct AudioSynthModel
{
    AudioSynthParameters db;
    bool dirty = false;

    static void Describe( TypeBuilder<AudioSynthModel>& type );
};

} // namespace Vorl

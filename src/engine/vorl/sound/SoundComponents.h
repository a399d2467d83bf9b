#pragma once

#include <vorl/base/IdString.h>
#include <vorl/math/Vector3.h>
#include <vorl/memory/SharedPtr.h>
#include <vorl/sound/AudioBufferCallback.h>

namespace Vorl
{

/// The sounds of an entity, each by the name of a definition or a group. A generated one does not begin while its
/// `synth_model` has a `stop` other than 0.
struct SoundComponent
{
    IdString name;               ///< plays when the component comes, and stops when it goes
    IdString start_name;         ///< once when it comes
    IdString end_name;           ///< once when it goes
    float start_time = 0;        ///< the second of `name` to begin with
    AudioSynthModel synth_model; ///< steers `name` where that is generated; set `dirty` after a change
    bool is_spacial = true;      ///< they sound from where the entity is

    static void Describe( TypeBuilder<SoundComponent>& type );
};

/// Where the player listens from.
struct EarsComponent
{
    Math::Vector3 lastPos; ///< where they were in the last update
    bool active = true;
    bool alwaysForward = false; ///< they look along X however the entity turns

    static void Describe( TypeBuilder<EarsComponent>& type );
};

/// Marks a sound that is within earshot; see IsAudibleSystem.
struct IsAudibleComponent
{
};

/// An event to a world: play a definition through a callback, until that ends or the world does.
struct CreateSynthesizerCmd
{
    IdString sound;
    SharedPtr<AudioBufferCallbackAbstract> buffer_callback;

    static void Describe( TypeBuilder<CreateSynthesizerCmd>& type );
};

/// An event to a world: set a parameter of every generated sound of a definition. The components that have it keep the
/// value, also while they are out of earshot.
struct UpdateSynthesizerParamCmd
{
    IdString sound;
    IdString param;
    float fvalue = 0;

    static void Describe( TypeBuilder<UpdateSynthesizerParamCmd>& type );
};

} // namespace Vorl

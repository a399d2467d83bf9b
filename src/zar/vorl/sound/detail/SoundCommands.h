#pragma once

#include <variant>

#include <vorl/sound/AudioSource.h>
#include <vorl/sound/SoundLibrary.h>

/// What the SoundLibrary has been asked for, on its way to the main thread.
namespace Vorl
{

struct PlayCmd
{
    SoundPlayId id;
    SharedPtr<const SoundDef> definition;
    SoundPlayOptions options;
};

/// To pause, resume or stop.
struct SourceActionCmd
{
    SoundPlayId id;
    AudioSource::Action action;
};

struct SetVolumeCmd
{
    SoundPlayId id;
    float volume;
};

struct SetPositionCmd
{
    SoundPlayId id;
    Math::Vector3 position;
};

struct SetParameterCmd
{
    std::variant<SoundPlayId, IdString> target;
    UtfString parameter;
    float value;
};

struct SetListenersCmd
{
    AudioListeners listeners;
    AudioNearField nearField;
};

struct SetSpatialDumpCmd
{
    bool enabled;
};

struct StartMixModifierCmd
{
    std::uint64_t handle;
    SharedPtr<const MixModifierDef> definition;
    float fadeTime;
};

struct StopMixModifierCmd
{
    std::uint64_t handle;
    float fadeTime;
};

struct PrecacheCmd
{
    SharedPtr<const SoundDef> definition;
};

using SoundCommand = std::variant<PlayCmd, SourceActionCmd, SetVolumeCmd, SetPositionCmd, SetParameterCmd,
    SetListenersCmd, SetSpatialDumpCmd, StartMixModifierCmd, StopMixModifierCmd, PrecacheCmd>;

} // namespace Vorl

#pragma once

#include <vorl/resource/Resource.h>
#include <vorl/sound/definition/SoundDef.h>

/// What data files say of sound. Each is known by the name of its file, in whatever folder, and is loaded as soon as
/// it is known. "engine.sound":
///
///     SoundDefResource
///     {
///         group "vehicles"
///         looped 1
///         reference_distance 10
///         sample_files
///         {
///             "sounds/engine.ogg"
///         }
///     }
namespace Vorl
{

template<class Self, class Def>
class DefinitionResource : public SelfAware<Self, Resource>
{
public:
    using Definition = Def;

    explicit DefinitionResource( UtfStringView name = {} )
        : SelfAware<Self, Resource>( name )
    {
    }

    SharedPtr<Def> definition = MakeShared<Def>();
};

/// A file ending in ".sound".
struct SoundDefResource final : DefinitionResource<SoundDefResource, SoundDef>
{
    using DefinitionResource::DefinitionResource;
    static void Describe( TypeBuilder<SoundDefResource>& type );
};

/// A file ending in ".sound_group".
struct SoundGroupResource final : DefinitionResource<SoundGroupResource, SoundGroupDef>
{
    using DefinitionResource::DefinitionResource;
    static void Describe( TypeBuilder<SoundGroupResource>& type );
};

/// A file ending in ".playlist".
struct MusicPlaylist final : DefinitionResource<MusicPlaylist, PlaylistDef>
{
    using DefinitionResource::DefinitionResource;
    static void Describe( TypeBuilder<MusicPlaylist>& type );
};

// Null where there is no such file, or it is broken. One that is still being read is waited for.
SharedPtr<const SoundDef> FindSoundDef( IdString name );
SharedPtr<const SoundGroupDef> FindSoundGroup( IdString name );

/// The loaded definitions that name a group as theirs.
Vector<SharedPtr<const SoundDef>> FindSoundsOfGroup( IdString group );

} // namespace Vorl

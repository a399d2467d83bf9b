#include <vorl/sound/SoundResources.h>

#include <vorl/reflection/ContainerTypes.h>
#include <vorl/resource/ResourceManager.h>
#include <vorl/resource/TextResourcePlugin.h>
#include <vorl/sound/MusicPlayerAbstract.h>
#include <vorl/sound/detail/DistanceCurve.h>

namespace Vorl
{

namespace
{

/// Six minutes: what is longer is no stream any more.
constexpr std::uint32_t cMostFramesPerBuffer = 1 << 24;

template<class T>
bool SerializeDefinition( SerializationArchive& archive, T& resource )
{
    archive.SerializeFields(
        *GetTypeRegistry().GetType<typename T::Definition>(), resource.definition.get() );
    return true;
}

template<class T>
SharedPtr<const typename T::Definition> FindDefinition( IdString name )
{
    const SharedPtr<T> resource = ResourceManager::Instance()->LoadOnce<T>( name, false );
    return resource ? resource->definition : nullptr;
}

template<class T, FixedText extension>
class DefinitionPlugin : public TextResourcePlugin<T>
{
public:
    DefinitionPlugin()
        : TextResourcePlugin<T>( { UtfStringView( extension ) }, { .loadWhenKnown = true } )
    {
    }

private:
    void Unload( T& resource ) override { resource.definition = MakeShared<typename T::Definition>(); }
};

class SoundDefPlugin final : public DefinitionPlugin<SoundDefResource, "sound">
{
public:
    /// Those that have named the group at some time.
    FlatSet<IdString> GetCandidates( IdString group ) const
    {
        const std::lock_guard lock( m_mutex );
        const auto found = m_groups.find( group );
        return found == m_groups.end() ? FlatSet<IdString>() : found->second;
    }

private:
    bool Prepare( SoundDefResource& resource, MemoryStream& file ) override
    {
        if ( !ReadTextResource( file, resource ) )
            return false;
        SoundDef& sound = *resource.definition;
        sound.name = resource.GetNameId(); // whatever the file says: by this one it is asked for
        if ( !DistanceCurve::IsValid( sound.referenceDistance, sound.rollOffFactor ) )
            throw std::runtime_error(
                "its reference_distance must be above 0 and at most 200, its roll_off_factor above 0" );
        if ( sound.framesPerBuffer == 0 || sound.framesPerBuffer > cMostFramesPerBuffer )
            throw std::runtime_error(
                Message( "its frames_per_buffer must be from 1 to ", cMostFramesPerBuffer ) );
        if ( !( sound.pitch > 0 ) )
            throw std::runtime_error( "its pitch must be above 0" );
        for ( const UtfString& sample : std::exchange( sound.sampleFiles, {} ) )
            sound.AddEntry( sample );

        const std::lock_guard lock( m_mutex );
        if ( !sound.group.IsEmpty() )
            m_groups[sound.group].insert( sound.name );
        return true;
    }

    mutable std::mutex m_mutex;
    UnorderedMap<IdString, FlatSet<IdString>> m_groups;
};

const bool s_filed =
    FileTypes<SoundDefResource, SoundGroupResource, MusicPlaylist>() &&
    FileResourcePlugin<SoundDefPlugin>() &&
    FileResourcePlugin<DefinitionPlugin<SoundGroupResource, "sound_group">>() &&
    FileResourcePlugin<DefinitionPlugin<MusicPlaylist, "playlist">>() &&
    FilePlaylistFinder( []( UtfStringView name ) { return FindDefinition<MusicPlaylist>( name ); } );

} // namespace

void SoundDefResource::Describe( TypeBuilder<SoundDefResource>& type )
{
    type.Serializer<&SerializeDefinition<SoundDefResource>>();
}

void SoundGroupResource::Describe( TypeBuilder<SoundGroupResource>& type )
{
    type.Serializer<&SerializeDefinition<SoundGroupResource>>();
}

void MusicPlaylist::Describe( TypeBuilder<MusicPlaylist>& type )
{
    type.Serializer<&SerializeDefinition<MusicPlaylist>>();
}

SharedPtr<const SoundDef> FindSoundDef( IdString name )
{
    return FindDefinition<SoundDefResource>( name );
}

SharedPtr<const SoundGroupDef> FindSoundGroup( IdString name )
{
    return FindDefinition<SoundGroupResource>( name );
}

Vector<SharedPtr<const SoundDef>> FindSoundsOfGroup( IdString group )
{
    Vector<SharedPtr<const SoundDef>> sounds;
    const ResourcePlugin* plugin = ResourceManager::Instance()->GetPlugin( GetTypeHash<SoundDefResource>() );
    if ( !plugin )
        return sounds;
    for ( const IdString name : static_cast<const SoundDefPlugin*>( plugin )->GetCandidates( group ) )
        if ( SharedPtr<const SoundDef> sound = FindSoundDef( name ); sound && sound->group == group )
            sounds.push_back( std::move( sound ) );
    return sounds;
}

} // namespace Vorl

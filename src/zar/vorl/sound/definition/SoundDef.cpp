#include <vorl/sound/definition/SoundDef.h>

#include <mutex>

#include <vorl/base/UnorderedMap.h>
#include <vorl/io/Path.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/serialization/TextForms.h>
#include <vorl/sound/detail/PickOther.h>
#include <vorl/sound/detail/SoundLog.h>
#include <vorl/sound/detail/synth/AmplitudeEnvelope.h>

namespace Vorl
{

namespace
{

const ValueNames cSynthParameters{
    .rows = { { "latency" }, { "min_latency" }, { "max_latency" }, { AmplitudeEnvelope::cEnabled },
        { AmplitudeEnvelope::cAttack }, { AmplitudeEnvelope::cRelease } } };

/// Each value under its name: `synth_parameters { latency 0.5 }`.
bool SerializeParameters( SerializationArchive& archive, PTree& parameters, const char* name )
{
    if ( !archive.IsText() )
    {
        archive.Serialize( name, parameters );
        return true;
    }
    const bool isThere = archive.BeginValue( name );
    if ( !archive.IsLoading() )
        for ( const auto& [key, node] : parameters )
        {
            UtfString value = node.GetValue();
            archive.SerializeString( key.c_str(), value );
        }
    else if ( isThere )
        while ( const char* key = archive.NextChildName() )
        {
            FindValue( cSynthParameters, key, name ); // which tells of any other
            UtfString value;
            archive.SerializeString( key, value );
            parameters.Put( key, value );
        }
    archive.EndValue( name );
    return true;
}

} // namespace

static const bool s_filed = FileTypes<SoundDef, SoundGroupDef, PlaylistDef>();

bool SoundDef::AddEntry( UtfStringView file )
{
    UtfString path = ToNativePath( file );
    if ( std::ranges::find( sampleFiles, path ) != sampleFiles.end() )
    {
        SoundLog( "Warning: duplicated entry: \"", file, "\" in sound: ", name.GetString() );
        return false;
    }
    sampleFiles.push_back( std::move( path ) );
    return true;
}

const UtfString& SoundDef::PickEntry() const
{
    static const UtfString s_none;
    if ( sampleFiles.size() < 2 )
        return sampleFiles.empty() ? s_none : sampleFiles.front();

    static std::mutex s_mutex;
    static UnorderedMap<IdString, std::size_t> s_lastPicks;
    const std::lock_guard lock( s_mutex );
    std::size_t& pick = s_lastPicks.emplace( name, sampleFiles.size() ).first->second;
    pick = PickOther( sampleFiles.size(), pick );
    return sampleFiles[pick];
}

void SoundDef::Describe( TypeBuilder<SoundDef>& type )
{
    type.Field( "name", &SoundDef::name ).Attribute<StateAttribute>();
    type.Field( "group", &SoundDef::group )
        .Attribute<DescriptionAttribute>( "name of a `.sound_group` file" );
    type.Field( "volume", &SoundDef::volume );
    type.Field( "stop_mode", &SoundDef::stopMode )
        .Attribute<DescriptionAttribute>(
            "for loops that are streamed: `0` ends at once, `1` at the end of the file" );
    type.Field( "looped", &SoundDef::looped );
    type.Field( "streamed", &SoundDef::streamed )
        .Attribute<DescriptionAttribute>( "read while it plays; 0 suits short sounds" );
    type.Field( "pitch", &SoundDef::pitch );
    type.Field( "pitch_variation", &SoundDef::pitchVariation )
        .Attribute<DescriptionAttribute>( "octaves, up and down" );
    type.Field( "reference_distance", &SoundDef::referenceDistance )
        .Attribute<DescriptionAttribute>( "up to there it is heard in full" );
    type.Field( "roll_off_factor", &SoundDef::rollOffFactor )
        .Attribute<DescriptionAttribute>( "how fast it fades beyond" );
    type.Field( "frames_per_buffer", &SoundDef::framesPerBuffer )
        .Attribute<DescriptionAttribute>(
            "a stream reads twice so many ahead, and a loop with `stop_mode 1` plays them before it ends" );
    type.Field( "limit_period", &SoundDef::limitPeriod )
        .Attribute<DescriptionAttribute>( "above 0, the limit counts those begun within so many seconds" );
    type.Field( "maximum_instance_count", &SoundDef::maximumInstanceCount )
        .Attribute<DescriptionAttribute>( "how many may play at once; 0 is any number" );
    type.Field( "second_files", &SoundDef::secondFiles )
        .Serializer<&SerializeStringList>()
        .Attribute<DescriptionAttribute>( "texts, a line for each; nothing reads them" );
    type.Field( "sample_files", &SoundDef::sampleFiles )
        .Serializer<&SerializeStringList>()
        .Attribute<DescriptionAttribute>(
            "paths of `.wav` or `.ogg` files, a line for each; one is drawn each time" );
    type.Field( "sound_machine_value", &SoundDef::soundMachineValue )
        .Attribute<DescriptionAttribute>( "above 0 it begins anew every second" );
    type.Field( "synth_model_name", &SoundDef::synthModelName )
        .Attribute<DescriptionAttribute>(
            "`pulsar` or `geiger_counter`: it repeats the click that `sample_files` names, "
            "a `.wav` file of 16 bits with one channel" );
    type.Field( "synth_parameters", &SoundDef::synthParameters )
        .Serializer<&SerializeParameters>()
        .Attribute<DescriptionAttribute>(
            "names with numbers, a line for each: `latency` for `pulsar`, `min_latency` and "
            "`max_latency` for `geiger_counter` (the seconds between clicks); for both "
            "`amp_env_enabled` (1: it fades in and out), `amp_env_attack` and `amp_env_release` "
            "(the seconds of that)" );
}

void SoundGroupDef::Describe( TypeBuilder<SoundGroupDef>& type )
{
    type.Field( "maximum_instance_count", &SoundGroupDef::maximumInstanceCount )
        .Attribute<DescriptionAttribute>( "how many may play at once; 0 is any number" );
    type.Field( "submix", &SoundGroupDef::submix );
}

void PlaylistDef::Describe( TypeBuilder<PlaylistDef>& type )
{
    type.Field( "tracks", &PlaylistDef::tracks )
        .Serializer<&SerializeStringList>()
        .Attribute<DescriptionAttribute>(
            "paths of sound files, a line for each; they come in random order" );
    type.Field( "volume", &PlaylistDef::volume );
}

} // namespace Vorl

#include <vorl/sound/detail/AudioManager.h>

#include <vorl/base/EraseIf.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/ReadingScope.h>
#include <vorl/sound/AudioAbstract.h>
#include <vorl/sound/AudioSource.h>
#include <vorl/sound/GeigerCounterBufferCallback.h>
#include <vorl/sound/detail/AudioBufferCache.h>
#include <vorl/sound/detail/AudioLoader.h>
#include <vorl/sound/detail/AudioLoaderStream.h>
#include <vorl/sound/detail/DistanceCurve.h>
#include <vorl/sound/detail/SoundLog.h>

namespace Vorl
{

namespace
{

// Older files have other names for the two synthesisers.
constexpr std::uint32_t cPulsarHash = 0x576306CE;
constexpr std::uint32_t cGeigerCounterHash = 0xA1D5765C;

SharedPtr<AudioBufferCallbackAbstract> CreateSynthesizer(
    const SoundDef& definition, UtfStringView file, const AudioSynthParameters& parameters )
{
    const UtfString& model = definition.synthModelName;
    if ( model == "pulsar" || StringHash::CalcHash( model ) == cPulsarHash )
        return MakeShared<AudioPulsarBufferCallback>( file, parameters, definition.synthParameters );
    if ( model == "geiger_counter" || StringHash::CalcHash( model ) == cGeigerCounterHash )
        return MakeShared<GeigerCounterBufferCallback>( file, parameters, definition.synthParameters );
    Assert( Message( "Error: unsupported synth model: ", model ) );
    return nullptr;
}

} // namespace

AudioManager::AudioManager( AudioAbstract& audio )
    : m_audio( audio )
    , m_cache( MakeShared<AudioBufferCache>( audio ) )
{
}

AudioManager::~AudioManager()
{
    constexpr float cTickSeconds = 0.001f;
    StopAll();
    m_audio.WaitForSounds(
        [this]
        {
            Update( cTickSeconds );
            return std::ranges::all_of( m_groups, []( const auto& group ) { return group.second.empty(); } );
        },
        cTickSeconds );
    m_audio.OnTick( cTickSeconds );
    m_audio.ReleaseCachedVoices();
}

template<class Make>
SharedPtr<AudioSource> AudioManager::Create( const SoundDef& definition, UtfStringView file, Make make )
{
    const ProfilerScope zone( "SoundCreateInstance" );
    if ( m_audio.GetLoader().IsRefused( file ) )
        return nullptr;
    SharedPtr<AudioSource> source = make();
    if ( !source )
    {
        if ( m_audio.GetLoader().IsRefused( file ) ) // which has been told
            return nullptr;
        SoundLog( "SND ERROR @ CreateSourceCopy: ", definition.name.GetString(), " ",
            definition.streamed ? "streamed " : "", definition.looped ? "looped " : "" );
        return nullptr;
    }
    source->SetVolume( definition.volume );
    source->SetLoop( definition.looped );
    if ( DistanceCurveFactory* curves = m_audio.GetDistanceCurveFactory() )
        source->SetDistanceCurveId(
            curves->GetCurveId( definition.referenceDistance, definition.rollOffFactor ) );

    m_groups[definition.group].push_back( source );
    if ( definition.maximumInstanceCount != 0 && definition.limitPeriod > 0 )
        m_starts.push_back( { definition.name, definition.limitPeriod } );
    return source;
}

SharedPtr<AudioSource> AudioManager::CreateSource( const SharedPtr<const SoundDef>& definition,
    const AudioSynthParameters& parameters, SharedPtr<AudioBufferCallbackAbstract> callback )
{
    if ( !CanStart( *definition ) )
        return nullptr;
    const bool isGenerated = callback || definition->IsGenerated();
    if ( !callback && isGenerated && m_unknownModels.contains( definition->synthModelName ) )
        return nullptr;
    const UtfString& file = definition->PickEntry();
    return Create( *definition, file,
        [&]
        {
            return isGenerated ? MakeGenerated( definition, file, parameters, std::move( callback ) )
                               : MakeSampled( definition, file );
        } );
}

SharedPtr<AudioSource> AudioManager::CreateSourceCopy(
    const SharedPtr<const SoundDef>& definition, UtfStringView file )
{
    if ( !CanStart( *definition ) )
        return nullptr;
    return Create( *definition, file, [&] { return MakeSampled( definition, file ); } );
}

bool AudioManager::CanStart( const SoundDef& definition ) const
{
    if ( definition.maximumInstanceCount == 0 )
        return true;
    const std::size_t count = definition.limitPeriod > 0
                                  ? std::ranges::count( m_starts, definition.name, &Start::name )
                                  : GetInstanceCount( definition );
    return count < definition.maximumInstanceCount;
}

SharedPtr<AudioSource> AudioManager::MakeSampled(
    const SharedPtr<const SoundDef>& definition, UtfStringView file )
{
    const bool isMachine = definition->IsMachine();
    if ( !isMachine && !definition->streamed )
    {
        AudioBufferCache::Sound sound = m_cache->Find( file );
        if ( !sound.buffer )
        {
            SoundLog( "Audio: Missing precache: ", file );
            sound = m_cache->CacheFile( file );
        }
        SharedPtr<AudioSource> source =
            sound.buffer ? m_audio.CreateSourceForBuffer( definition, sound.buffer ) : nullptr;
        if ( source )
            source->SetFile( sound.file );
        return source;
    }

    const SharedPtr<const AudioFileMetadata> metadata = m_audio.GetLoader().GetMetadata( file );
    SharedPtr<AudioSource> source =
        metadata ? m_audio.CreateStreamSource( definition, metadata->format ) : nullptr;
    if ( !source )
        return nullptr;
    if ( isMachine )
        source->SetStream( MakeUnique<AudioLoaderSoundMachineStream>( file, *metadata ) );
    else
        source->SetStream( MakeUnique<AudioLoaderStream>( file, *metadata ) );
    source->SetName( file );
    source->SetFile( metadata );
    return source;
}

SharedPtr<AudioSource> AudioManager::MakeGenerated( const SharedPtr<const SoundDef>& definition,
    UtfStringView file, const AudioSynthParameters& parameters,
    SharedPtr<AudioBufferCallbackAbstract> callback )
{
    // It has the format of its sample; a callback may do without one.
    AudioFormat format{ m_audio.GetSampleRate(), AudioFormat::cPcm, 16, 1 };
    if ( !callback || !file.empty() )
    {
        const SharedPtr<const AudioFileMetadata> metadata = m_audio.GetLoader().GetMetadata( file );
        if ( !metadata )
            return nullptr;
        format = metadata->format;
    }
    if ( !callback )
        callback = CreateSynthesizer( *definition, file, parameters );
    if ( callback )
        return m_audio.CreateSourceWithCallback( definition, format, std::move( callback ) );
    m_unknownModels.insert( definition->synthModelName );
    return nullptr;
}

void AudioManager::Precache( const SoundDef& definition )
{
    const ReadingScope scope( "sound ", definition.name.GetString() );
    const bool playsFromFileInMemory = definition.IsMachine() || definition.IsGenerated();
    for ( const UtfString& file : definition.sampleFiles )
    {
        AudioLoaderJob job{ .name = file, .preload = playsFromFileInMemory };
        if ( !playsFromFileInMemory && !definition.streamed )
        {
            if ( m_cache->Find( file ).buffer )
                continue;
            job.onOpened = [cache = m_cache, file] { cache->CacheFile( file ); };
        }
        m_audio.GetLoader().PushJob( std::move( job ) );
    }
}

void AudioManager::Update( float seconds )
{
    for ( auto& [group, sources] : m_groups )
        EraseIf( sources, &AudioSource::IsStopped );
    for ( Start& start : m_starts )
        start.secondsLeft -= seconds;
    EraseIf( m_starts, []( const Start& start ) { return start.secondsLeft <= 0; } );
}

void AudioManager::StopAll( std::uint8_t submix )
{
    for ( const auto& [group, sources] : m_groups )
        for ( const SharedPtr<AudioSource>& source : sources )
            if ( submix == cAllSubmixes || source->IsOnSubmix( submix ) )
                source->DoAction( AudioSource::AUDIO_ACTION_STOP );
    m_audio.ReleaseCachedVoices();
}

void AudioManager::Clear()
{
    m_audio.ReleaseAllSources( false );
    m_groups.clear();
}

std::size_t AudioManager::GetGroupSourceCount( IdString group ) const
{
    const auto found = m_groups.find( group );
    return found == m_groups.end() ? 0 : found->second.size();
}

std::size_t AudioManager::GetInstanceCount( const SoundDef& definition ) const
{
    const auto found = m_groups.find( definition.group );
    if ( found == m_groups.end() )
        return 0;
    return std::ranges::count_if( found->second,
        [&]( const auto& source ) { return source->GetDefinition().name == definition.name; } );
}

} // namespace Vorl

#include <vorl/sound/detail/AudioVoice.h>

#include <algorithm>

#include <vorl/report/Report.h>
#include <vorl/sound/SoundLibrary.h>

namespace Vorl
{

namespace
{

enum Speaker
{
    Left,
    Right,
    Centre,
    LowFrequency
};

/// How much of a voice in the centre speaker the two beside it get.
constexpr float cDialogueSideLevel = 0.292f;

} // namespace

AudioVoice::AudioVoice(
    std::uint8_t submix, const AudioFormat& format, std::uint8_t channelsOut, std::uint8_t flags )
    : m_channelsIn( format.channels )
    , m_channelsOut( channelsOut )
    , m_format( format )
    , m_submix( submix )
    , m_flags( flags )
    , m_matrix( std::size_t( m_channelsIn ) * m_channelsOut )
{
}

bool AudioVoice::IsCompatible( const AudioFormat& format, std::uint8_t submix, std::uint8_t flags ) const
{
    return format.channels == m_format.channels && format.datatype == m_format.datatype &&
           format.bitdepth == m_format.bitdepth && submix == m_submix && flags == m_flags;
}

void AudioVoice::ComputeOutputMatrix()
{
    const auto set = [this]( Speaker output, std::size_t input, float level )
    {
        if ( output < m_channelsOut )
            m_matrix[output * m_channelsIn + input] = level;
    };
    const float lowFrequencyLevel = m_submix == SoundLibrary::s_effectsSubmix ? 1 : 0;
    std::ranges::fill( m_matrix, 0.0f );

    if ( m_channelsIn == 1 )
    {
        const bool isCentred = m_submix == SoundLibrary::s_dialogueSubmix && m_channelsOut > LowFrequency;
        set( Left, 0, isCentred ? cDialogueSideLevel : 1 );
        set( Right, 0, isCentred ? cDialogueSideLevel : 1 );
        set( Centre, 0, isCentred ? 1 : 0 );
        set( LowFrequency, 0, lowFrequencyLevel );
        return;
    }
    VORL_ASSERT( m_channelsIn == 2 );
    for ( const Speaker side : { Left, Right } )
    {
        if ( m_channelsOut == 1 )
            set( Left, side, 0.5f );
        else
            set( side, side, 1 );
        set( LowFrequency, side, lowFrequencyLevel );
    }
}

void AudioVoice::SetSpeakerGains( std::span<const float> gains )
{
    for ( std::size_t i = 0; i < m_matrix.size(); ++i )
        m_matrix[i] = gains[i / m_channelsIn] / m_channelsIn;
}

} // namespace Vorl

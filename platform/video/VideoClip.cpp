#include <platform/video/VideoClip.h>

#include <algorithm>
#include <bit>
#include <utility>

#include <platform/video/TheoraReader.h>

namespace Theora
{

namespace
{

constexpr double cSecondsBetweenTries = 1;

} // namespace

VideoClip::VideoClip( std::string name, Opener open, bool powerOfTwoStride, std::shared_ptr<Signal> signal )
    : m_name( std::move( name ) )
    , m_open( std::move( open ) )
    , m_hasPowerOfTwoStride( powerOfTwoStride )
    , m_signal( std::move( signal ) )
{
}

VideoClip::~VideoClip() = default;

template<class Change>
void VideoClip::change( Change apply )
{
    const std::lock_guard lock( m_signal->mutex );
    apply();
    m_signal->changed.notify_all();
}

void VideoClip::load()
{
    if ( m_isLoaded )
        return;
    try
    {
        openFile();
    }
    catch ( ... )
    {
        change(
            [&]
            {
                m_isLoaded = true; // as far as it ever is: what is left to do is to begin anew
                m_endTime = m_time;
                m_nextTry = m_time + cSecondsBetweenTries;
                m_isErrorTold = true;
            } );
        throw;
    }
    change( [&] { m_isLoaded = true; } );
}

void VideoClip::openFile()
{
    m_reader = std::make_unique<TheoraReader>( m_open() );
    const th_info& info = m_reader->GetInfo();
    m_width = int( info.pic_width );
    m_height = int( info.pic_height );
    m_stride = int( m_hasPowerOfTwoStride ? std::bit_ceil( info.pic_width ) : info.pic_width );
    m_fps = double( info.fps_numerator ) / info.fps_denominator;
    m_duration = double( m_reader->GetFrameCount() ) / m_fps;
}

std::string VideoClip::getTag() const
{
    const std::lock_guard lock( m_signal->mutex );
    return m_tag;
}

void VideoClip::setTag( std::string tag )
{
    change( [&] { m_tag = std::move( tag ); } );
}

void VideoClip::play()
{
    change( [&] { m_isPaused = false; } );
}

void VideoClip::pause()
{
    change( [&] { m_isPaused = true; } );
}

bool VideoClip::isPaused() const
{
    const std::lock_guard lock( m_signal->mutex );
    return m_isPaused;
}

void VideoClip::setAutoRestart( bool restarts )
{
    change(
        [&]
        {
            m_restarts = restarts;
            dropLaterLoops();
        } );
}

bool VideoClip::getAutoRestart() const
{
    const std::lock_guard lock( m_signal->mutex );
    return m_restarts;
}

void VideoClip::setNumPrecachedFrames( int count )
{
    change(
        [&] {
            m_precachedFrames = count > 0 ? std::min( count, cMostPrecachedFrames ) : cDefaultPrecachedFrames;
        } );
}

int VideoClip::getNumPrecachedFrames() const
{
    const std::lock_guard lock( m_signal->mutex );
    return m_precachedFrames;
}

void VideoClip::setPriority( float priority )
{
    change( [&] { m_priority = priority; } );
}

float VideoClip::getPriority() const
{
    const std::lock_guard lock( m_signal->mutex );
    return m_priority;
}

bool VideoClip::isDone() const
{
    const std::lock_guard lock( m_signal->mutex );
    return m_frames.empty() && ( m_hasFailed || ( m_endTime && !m_restarts && m_time >= *m_endTime ) );
}

const VideoFrame* VideoClip::getNextFrame()
{
    const std::lock_guard lock( m_signal->mutex );
    while ( m_frames.size() > 1 && m_frames[1].time <= m_time )
        dropFront();
    return !m_frames.empty() && m_frames.front().time <= m_time ? &m_frames.front() : nullptr;
}

void VideoClip::popFrame()
{
    const std::lock_guard lock( m_signal->mutex );
    if ( !m_frames.empty() )
        dropFront();
}

std::optional<std::string> VideoClip::takeError()
{
    const std::lock_guard lock( m_signal->mutex );
    return m_frames.empty() ? std::exchange( m_error, std::nullopt ) : std::nullopt;
}

void VideoClip::dropFront()
{
    m_spareTexels.push_back( std::move( m_frames.front().texels ) );
    m_frames.pop_front();
    m_signal->changed.notify_all();
}

/// A clip that does not repeat any more ends with the run that it is showing.
void VideoClip::dropLaterLoops()
{
    if ( m_restarts || m_loopStart <= m_time )
        return;
    m_endTime = std::min( m_endTime.value_or( m_loopStart ), m_loopStart );
    for ( ; !m_frames.empty() && m_frames.back().loopStart > m_time; m_frames.pop_back() )
        m_endTime = m_frames.back().loopStart;
}

bool VideoClip::needsDecoding() const
{
    return m_isLoaded && !m_hasFailed && ( !m_endTime || m_restarts ) && m_time >= m_nextTry.value_or( 0 ) &&
           std::ssize( m_frames ) < m_precachedFrames;
}

/// Those that play come before all that are paused.
float VideoClip::getUrgency() const
{
    const float lack = m_priority * ( 1 - float( m_frames.size() ) / float( m_precachedFrames ) );
    return m_isPaused ? -1 / ( 1 + std::max( lack, 0.0f ) ) : std::max( lack, 0.0f );
}

void VideoClip::decode( std::unique_lock<std::mutex>& lock )
{
    const bool rewinds = m_endTime.has_value();
    if ( rewinds )
    {
        m_loopStart = std::max( *std::exchange( m_endTime, std::nullopt ), m_time );
        m_loopFrames = 0;
    }
    m_nextTry.reset();
    VideoFrame frame{ .time = m_loopStart + double( m_loopFrames ) / m_fps, .loopStart = m_loopStart };
    if ( !m_spareTexels.empty() )
    {
        frame.texels = std::move( m_spareTexels.back() );
        m_spareTexels.pop_back();
    }

    m_isDecoding = true;
    lock.unlock();
    bool isThere = false;
    std::optional<std::string> error;
    try
    {
        if ( rewinds )
            openFile();
        frame.width = m_width;
        frame.height = m_height;
        frame.stride = m_stride;
        frame.texels.resize( std::size_t( frame.stride ) * frame.height * sizeof( std::uint32_t ) );
        isThere = m_reader->ReadPicture( frame.texels.data(), frame.stride );
    }
    catch ( const std::exception& exception )
    {
        error = exception.what();
    }
    lock.lock();
    m_isDecoding = false;

    if ( !isThere && !error && m_loopFrames == 0 )
        error = "it has no pictures";
    if ( error )
    {
        m_hasFailed = !m_restarts; // else somebody may be writing the file just now
        if ( !m_hasFailed )
            m_nextTry = std::max( frame.time, m_time ) + cSecondsBetweenTries;
        if ( !std::exchange( m_isErrorTold, true ) )
            m_error = std::move( error );
    }
    else if ( !isThere )
        m_isErrorTold = false;
    // With an end time by now, this run has been called off meanwhile.
    if ( isThere && !m_endTime )
    {
        const std::int64_t number = m_reader->GetFrameNumber();
        frame.time = m_loopStart + double( number ) / m_fps;
        m_loopFrames = number + 1;
        m_frames.push_back( std::move( frame ) );
    }
    else
    {
        m_endTime = m_endTime.value_or( frame.time );
        m_spareTexels.push_back( std::move( frame.texels ) );
    }
    m_signal->changed.notify_all();
}

} // namespace Theora

#include "Animations.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <span>

namespace Fbx
{

namespace
{

/// Gives the value between two keys, for times that only rise.
template<class Key>
class KeyReader
{
public:
    KeyReader( const Key* keys, unsigned count, double ticksPerSecond )
        : m_keys( keys, count )
        , m_ticksPerSecond( ticksPerSecond )
    {
    }

    auto At( double seconds )
    {
        while ( m_next < m_keys.size() && m_keys[m_next].mTime / m_ticksPerSecond < seconds )
            ++m_next;
        if ( m_next == 0 || m_next == m_keys.size() )
            return m_keys[m_next == 0 ? 0 : m_next - 1].mValue;
        const Key& before = m_keys[m_next - 1];
        const Key& after = m_keys[m_next];
        auto out = before.mValue;
        Assimp::Interpolator<Key>()( out, before, after,
            float( ( seconds * m_ticksPerSecond - before.mTime ) / ( after.mTime - before.mTime ) ) );
        return out;
    }

private:
    std::span<const Key> m_keys;
    double m_ticksPerSecond;
    std::size_t m_next = 0;
};

/// The times of all keys, in seconds.
std::set<double> GetTimes( const aiNodeAnim& source, double ticksPerSecond )
{
    if ( source.mNumPositionKeys == 0 || source.mNumRotationKeys == 0 || source.mNumScalingKeys == 0 )
        ThrowDamaged( "an animation has no keys" );
    std::set<double> out;
    // The parser gives what stands still a single key, at 0 whenever the others start.
    double only = 0;
    const auto addTimes = [&]( auto keys )
    {
        only = std::max( only, keys[0].mTime / ticksPerSecond );
        for ( std::size_t i = 0; keys.size() > 1 && i < keys.size(); ++i )
            out.insert( keys[i].mTime / ticksPerSecond );
    };
    addTimes( std::span( source.mPositionKeys, source.mNumPositionKeys ) );
    addTimes( std::span( source.mRotationKeys, source.mNumRotationKeys ) );
    addTimes( std::span( source.mScalingKeys, source.mNumScalingKeys ) );
    if ( out.empty() )
        out.insert( only );
    return out;
}

Track ConvertTrack( const aiNodeAnim& source, double ticksPerSecond, const TimeSpans::Span& span,
    const NodeNames& nodes, const aiQuaternion& correction )
{
    // What lies outside of the animation counts for how it begins and ends.
    std::set<double> times;
    for ( double time : GetTimes( source, ticksPerSecond ) )
        times.insert( std::clamp( time, span.start, span.start + span.length ) );

    KeyReader positions( source.mPositionKeys, source.mNumPositionKeys, ticksPerSecond );
    KeyReader rotations( source.mRotationKeys, source.mNumRotationKeys, ticksPerSecond );
    KeyReader scales( source.mScalingKeys, source.mNumScalingKeys, ticksPerSecond );
    Track out{ nodes.Find( source.mNodeName ) };
    for ( double seconds : times )
    {
        const aiQuaternion r = rotations.At( seconds ) * correction;
        out.seconds.push_back( std::round( ( seconds - span.start ) * 1e9 ) / 1e9 );
        out.poses.push_back( { ToVector( positions.At( seconds ) ), { r.w, r.x, r.y, r.z },
            ToVector( scales.At( seconds ) ) } );
    }
    CheckNumbers( out.poses.data(), out.poses.size() );
    return out;
}

} // namespace

Animation ConvertAnimation(
    const aiAnimation& source, const TimeSpans& spans, const NodeNames& nodes, const NodeReader& reader )
{
    // Where the file does not know its frames, both are negative.
    const double ticks = source.mTicksPerSecond != 0 ? source.mTicksPerSecond : 1;
    const std::span channels( source.mChannels, source.mNumChannels );
    TimeSpans::Span span =
        spans.Find( source.mDuration / ticks ).value_or( TimeSpans::Span{ 0, source.mDuration / ticks } );
    if ( span.length <= 0 )
    {
        std::set<double> times;
        for ( const aiNodeAnim* channel : channels )
            times.merge( GetTimes( *channel, ticks ) );
        if ( !times.empty() )
            span = { *times.begin(), *times.rbegin() - *times.begin() };
    }
    Animation out{ ToName( View( source.mName ) ), span.length };
    for ( const aiNodeAnim* channel : channels )
        out.tracks.push_back(
            ConvertTrack( *channel, ticks, span, nodes, reader.GetCorrection( channel->mNodeName ) ) );
    return out;
}

} // namespace Fbx

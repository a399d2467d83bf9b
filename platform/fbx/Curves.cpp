#include "Curves.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <functional>
#include <limits>
#include <map>
#include <set>

#include "Objects.h"
#include "Records.h"
#include "TimeSpans.h"

namespace Fbx
{

namespace
{

/// How a value runs from a key to the next one, and how the slope at a key is found.
enum KeyFlags : std::int32_t
{
    Held = 0x2,
    Curved = 0x8,
    OfNextKey = 0x100, ///< what is held is the value of the next key
    SlopeFromNeighbours = 0x300,
    Smooth = 0x100, ///< of these: the mean of the slopes to both sides
    LevelBesideEqual = 0x1000,
    BeforeToNext = 0x2000, ///< the slope from the key before to the next instead
    WithoutOvershoot = 0x4000,
    Weighted = 0x1000000,
    NextWeighted = 0x2000000
};

/// At most. What has a key in each frame is as exact as it was meant.
constexpr double KeysPerSecond = 30;

struct Key
{
    std::int64_t time;
    double value;
    std::int32_t flags = 0;
    double slope = 0, nextSlope = 0; ///< behind this key and before the next one, for each second
    double weight = 1. / 3, nextWeight = 1. / 3;
};

double GetSeconds( const Key& from, const Key& to )
{
    return ( double( to.time ) - double( from.time ) ) / TicksPerSecond;
}

double GetSlope( const Key& from, const Key& to )
{
    return ( to.value - from.value ) / GetSeconds( from, to );
}

/// The keys of a curve. Empty when the parser reads them as they are meant; a turn can always need more.
std::vector<Key> ReadKeys( const Records& records, const Record& curve, bool isTurn )
{
    const auto read = [&]<class Number>( const char* name, Number )
    {
        const auto record = records.Find( curve, name );
        return record ? records.ReadArray<Number>( *record ) : std::vector<Number>();
    };
    // Several keys in a row can share their flags and numbers.
    const std::vector<std::int32_t> flags = read( "KeyAttrFlags", std::int32_t() );
    const auto have = [&]( std::int32_t flag )
    { return std::ranges::any_of( flags, [&]( std::int32_t f ) { return f & flag; } ); };
    if ( !isTurn && !have( Held | Curved ) )
        return {};
    const std::vector<std::int64_t> times = read( "KeyTime", std::int64_t() );
    const auto isLong = []( std::int64_t from, std::int64_t to )
    { return ( double( to ) - double( from ) ) * KeysPerSecond >= 2 * TicksPerSecond; };
    if ( !have( Held ) && std::ranges::adjacent_find( times, isLong ) == times.end() )
        return {};
    const std::vector<std::int32_t> counts = read( "KeyAttrRefCount", std::int32_t() );
    const std::vector<double> numbers = read( "KeyAttrDataFloat", double() );
    const std::vector<double> values = read( "KeyValueFloat", double() );
    if ( times.size() != values.size() || counts.size() != flags.size() ||
         numbers.size() != 4 * flags.size() ||
         std::ranges::adjacent_find( times, std::greater_equal() ) != times.end() )
        return {};

    std::vector<Key> out;
    out.reserve( times.size() );
    for ( std::size_t i = 0; i < flags.size(); ++i )
    {
        const double* const number = &numbers[4 * i];
        Key key{ 0, 0, flags[i], number[0], number[1] };
        // Both weights are in the bits of one number, which the text form writes as a whole one.
        const std::uint32_t weights =
            number[2] >= 1 ? std::uint32_t( number[2] ) : std::bit_cast<std::uint32_t>( float( number[2] ) );
        if ( key.flags & Weighted )
            key.weight = std::min( ( weights & 0xFFFF ) / 9999., 1. );
        if ( key.flags & NextWeighted )
            key.nextWeight = std::min( ( weights >> 16 ) / 9999., 1. );
        for ( std::int32_t count = counts[i]; count > 0 && out.size() < times.size(); --count )
        {
            key.time = times[out.size()];
            key.value = values[out.size()];
            out.push_back( key );
        }
    }
    return out.size() == times.size() ? out : std::vector<Key>();
}

/// The slope at a key that has none of its own.
double GetSlopeFromNeighbours( const std::vector<Key>& keys, std::size_t i )
{
    const std::int32_t flags = keys[i].flags;
    if ( i == 0 || i + 1 == keys.size() )
        return flags & WithoutOvershoot ? 0 : GetSlope( keys[i == 0 ? 0 : i - 1], keys[i == 0 ? 1 : i] );

    const double in = GetSlope( keys[i - 1], keys[i] ), out = GetSlope( keys[i], keys[i + 1] );
    const double least = std::min( std::abs( in ), std::abs( out ) ),
                 most = std::max( std::abs( in ), std::abs( out ) );
    constexpr double Rounding = 1e-5;
    if ( ( flags & LevelBesideEqual && least <= most * Rounding ) ||
         ( flags & WithoutOvershoot && in * out <= 0 ) )
        return 0;
    const bool isMean = ( flags & ( Smooth | BeforeToNext ) ) == Smooth;
    const double slope = isMean ? ( in + out ) / 2 : GetSlope( keys[i - 1], keys[i + 1] );
    return flags & WithoutOvershoot ? std::clamp( slope, -3 * least, 3 * least ) : slope;
}

/// Adds what is needed between a key and the next one.
void AddKeysBetween(
    std::vector<Key>& out, const std::vector<Key>& keys, std::size_t i, double range, double longest )
{
    const Key &key = keys[i], &next = keys[i + 1];
    const double seconds = GetSeconds( key, next ), straight = GetSlope( key, next );
    // How far the two points that shape the curve lie beside the straight line.
    double first = 0, second = 0;
    if ( key.flags & Curved )
    {
        const auto getSlope = [&]( std::size_t place, double own )
        { return keys[place].flags & SlopeFromNeighbours ? GetSlopeFromNeighbours( keys, place ) : own; };
        first = ( getSlope( i, key.slope ) - straight ) * key.weight * seconds;
        second = ( straight - getSlope( i + 1, key.nextSlope ) ) * key.nextWeight * seconds;
    }
    const double bend = std::max( std::abs( second - 2 * first ), std::abs( first - 2 * second ) );
    const double tolerance = ( range + std::abs( first ) + std::abs( second ) ) / 500;
    const double needed = std::max(
        std::abs( next.value - key.value ) / longest, bend > 0 ? std::sqrt( 0.75 * bend / tolerance ) : 0 );
    if ( !( needed > 1 ) )
        return;
    // Powers of two give the curves of a node their keys at the same times.
    const double most = std::clamp( seconds * KeysPerSecond, 1., 64. );
    const unsigned count =
        std::min( std::bit_floor( unsigned( most ) ), std::bit_ceil( unsigned( std::min( most, needed ) ) ) );
    for ( unsigned step = 1; step < count; ++step )
    {
        const double to = double( step ) / count, from = 1 - to;
        const double near = 3 * from * from * to, far = 3 * from * to * to;
        const double part = near * key.weight + far * ( 1 - key.nextWeight ) + to * to * to;
        out.push_back( { key.time + std::llround( part * seconds * TicksPerSecond ),
            key.value + part * ( next.value - key.value ) + near * first + far * second } );
    }
}

double GetRange( const std::vector<Key>& keys )
{
    if ( keys.empty() )
        return 0;
    const auto [least, most] = std::ranges::minmax( keys, {}, &Key::value );
    return most.value - least.value;
}

/// With keys that are no further from each other than `longest`.
std::vector<Key> Straighten( const std::vector<Key>& keys, double longest )
{
    // So short that no frame falls into it, and yet a difference in seconds that are floats.
    constexpr double Moment = 1e-4;
    constexpr std::int64_t Ticks = std::int64_t( TicksPerSecond * Moment );

    const double range = GetRange( keys );
    std::vector<Key> out;
    for ( std::size_t i = 0; i < keys.size(); ++i )
    {
        const Key& key = keys[i];
        out.push_back( key );
        if ( i + 1 == keys.size() || GetSeconds( key, keys[i + 1] ) <= Moment )
            continue;
        const Key& next = keys[i + 1];
        if ( !( key.flags & Held ) )
            AddKeysBetween( out, keys, i, range, longest );
        else if ( key.value != next.value )
            out.push_back( key.flags & OfNextKey ? Key{ key.time + Ticks, next.value }
                                                 : Key{ next.time - Ticks, key.value } );
    }
    return out;
}

/// Straightens what moves one vector of a node: a curve for each axis.
void StraightenVector( Records& records, const std::vector<Record>& curves, bool isTurn )
{
    std::vector<std::vector<Key>> axes;
    for ( const Record& curve : curves )
        axes.push_back( ReadKeys( records, curve, isTurn ) );
    // What turns about several axes at once takes another way than the shortest.
    const bool isDetour = isTurn && std::ranges::count_if( axes, GetRange ) > 1;
    const double longest = isDetour ? 15 : std::numeric_limits<double>::infinity();
    for ( std::size_t i = 0; i < axes.size(); ++i )
    {
        const std::vector<Key> keys = Straighten( axes[i], longest );
        if ( keys.size() == axes[i].size() )
            continue;
        std::vector<std::int64_t> times;
        std::vector<double> values;
        for ( const Key& key : keys )
        {
            times.push_back( key.time );
            values.push_back( key.value );
        }
        records.Write( *records.Find( curves[i], "KeyTime" ), times );
        records.Write( *records.Find( curves[i], "KeyValueFloat" ), values );
    }
}

} // namespace

void StraightenCurves( std::string& file )
{
    std::map<std::int64_t, Record> curves;
    Records records( file );
    for ( const Record& object : records.Open( "Objects" ) )
        if ( std::int64_t id; object.name == "AnimationCurve" && records.GetValues( object ).Read( id ) )
            curves[id] = object;
    if ( curves.empty() )
        return;

    std::map<std::int64_t, std::vector<Record>> vectors;
    std::set<std::int64_t> turns;
    VisitConnections( file,
        [&]( std::int64_t child, std::int64_t parent, std::string_view property )
        {
            if ( const auto curve = curves.extract( child ) )
                vectors[parent].push_back( curve.mapped() );
            else if ( property == "Lcl Rotation" )
                turns.insert( child );
        } );
    for ( const auto& [id, axes] : vectors )
        StraightenVector( records, axes, turns.contains( id ) );
    records.Apply( file );
}

} // namespace Fbx

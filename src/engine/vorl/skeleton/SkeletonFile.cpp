#include <vorl/skeleton/SkeletonFile.h>

#include <cstring>
#include <stdexcept>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using Math::Transform;

enum Chunk : std::uint16_t
{
    HEADER = 0x1000,
    BONE = 0x2000,
    BONE_PARENT = 0x3000,
    ANIMATION = 0x4000,
    TRACK = 0x4100,
    KEY_FRAME = 0x4110
};

constexpr std::uint32_t cChunkHeaderSize = 6;

// Only a longer chunk has a scale. The length of a bone leaves its name out.
constexpr std::uint32_t cUnscaledBoneSize = 36;
constexpr std::uint32_t cUnscaledKeySize = 38;

void Require( bool condition, UtfStringView fault )
{
    if ( !condition )
        throw std::runtime_error( std::string( fault ) );
}

const PTree& GetBlock( const PTree& rig, UtfStringView name )
{
    static const PTree s_none;
    const PTree* const block = rig.FindChild( name );
    return block ? *block : s_none;
}

struct Reader
{
    UtfStringView rest;

    UtfStringView Take( std::size_t count )
    {
        Require( count <= rest.size(), "the skeleton is cut short" );
        return std::exchange( rest, rest.substr( count ) ).substr( 0, count );
    }

    template<class T>
    T Read()
    {
        T value;
        std::memcpy( &value, Take( sizeof( T ) ).data(), sizeof( T ) );
        Require( std::isfinite( value ), "the skeleton holds a number that is not finite" );
        return value;
    }

    UtfStringView ReadLine()
    {
        const UtfStringView line = Take( rest.find( '\n' ) );
        Take( 1 );
        return line;
    }

    Math::Vector3 ReadVector() { return { Read<float>(), Read<float>(), Read<float>() }; }

    Math::Quaternion ReadRotation()
    {
        const Math::Vector3 vector = ReadVector();
        return { Read<float>(), vector };
    }
};

struct Key
{
    float time;
    Transform transform;
};

struct Clip
{
    UtfStringView name;
    float length;
    Vector<Vector<Key>> tracks; ///< by bone
};

/// How far a marker may stand behind the end of its animation by the rounding of the two.
constexpr float cRounding = 0.01f;

Transform SampleTrack( const Vector<Key>& keys, float time )
{
    if ( keys.empty() )
        return {};
    const auto next = std::ranges::upper_bound( keys, time, {}, &Key::time );
    if ( next == keys.begin() || next == keys.end() )
        return ( next == keys.begin() ? keys.front() : keys.back() ).transform;
    const Key& previous = *( next - 1 );
    return Transform::Blend(
        previous.transform, next->transform, ( time - previous.time ) / ( next->time - previous.time ) );
}

SharedPtr<SkeletalAnim> MakeAnimation( const Clip& clip, std::size_t boneCount, const PTree& markers )
{
    FlatSet<float> times{ 0.0f };
    for ( const Vector<Key>& track : clip.tracks )
        for ( const Key& key : track )
            times.insert( key.time );
    Vector<AnimKeyFrame> frames;
    for ( const float time : times )
    {
        frames.push_back( { time, Vector<Transform>( boneCount ) } );
        for ( std::size_t bone = 0; bone < clip.tracks.size(); ++bone )
            frames.back().m_pose[bone] = SampleTrack( clip.tracks[bone], time );
    }
    Vector<AnimEventTrack> tracks;
    for ( const auto& [animation, itsTracks] : markers )
        if ( animation == clip.name )
            for ( const auto& [trackName, track] : itsTracks )
            {
                tracks.push_back( { trackName, {} } );
                for ( const auto& [name, time] : track )
                {
                    float seconds = -1;
                    Require( ReadValue( time.GetValue(), seconds ) && seconds >= 0,
                        Message( "the marker ", name, " of its .rig file has no time, but `",
                            time.GetValue().View(), "`" )
                            .View() );
                    if ( seconds > clip.length + cRounding )
                        LogWithLocation( Message( "the marker ", name, " of its .rig file stands at ",
                            seconds, " s, behind the end of ", animation, " at ", clip.length ) );
                    tracks.back().m_events.push_back( { std::min( seconds, clip.length ), name } );
                }
            }
    return MakeShared<SkeletalAnim>( clip.name, clip.length, std::move( frames ), std::move( tracks ) );
}

void ReadMirror( Skeleton& skeleton, const PTree& rig )
{
    const UtfString axis = rig.GetValue( "mirror_axis", "x" );
    Require( axis == "x" || axis == "y" || axis == "z", "the mirror_axis is none of x, y and z" );
    FlatSet<std::int16_t> paired;
    const auto find = [&]( UtfStringView name )
    {
        const std::int16_t bone = skeleton.GetBoneTable().FindBoneIndex( StringHash::CalcHash( name ) );
        Require( bone >= 0 && paired.insert( bone ).second,
            Message( "the bone to mirror is unknown or named twice: ", name ).View() );
        return bone;
    };
    Vector<std::pair<std::int16_t, std::int16_t>> pairs;
    for ( const auto& [left, right] : GetBlock( rig, "mirror_pairs" ) )
        pairs.push_back( { find( left ), find( right.GetValue() ) } );
    skeleton.SetMirror( axis.View()[0] - 'x', pairs );
}

} // namespace

void ReadSkeleton( Skeleton& skeleton, UtfStringView bytes, const PTree& rig )
{
    Reader reader{ bytes };
    Require( reader.Read<std::uint16_t>() == HEADER, "this is no skeleton" );
    reader.ReadLine();

    Vector<Bone> bones;
    Vector<Transform> neutral;
    Vector<Clip> clips;
    int trackBone = -1;
    const auto readBone = [&]
    {
        const std::uint16_t bone = reader.Read<std::uint16_t>();
        Require( bone < bones.size(), "the skeleton names a bone that it does not have" );
        return bone;
    };
    while ( !reader.rest.empty() )
    {
        const auto chunk = reader.Read<std::uint16_t>();
        const auto size = reader.Read<std::uint32_t>();
        Require( size >= cChunkHeaderSize && size - cChunkHeaderSize <= reader.rest.size(),
            "the skeleton is cut short" );
        switch ( chunk )
        {
        case BONE:
        {
            const IdString name = reader.ReadLine();
            Require( reader.Read<std::int16_t>() == int( bones.size() ) && bones.size() < INT16_MAX,
                "the bones are not numbered in order" );
            bones.push_back( { name, {} } );
            const Math::Vector3 position = reader.ReadVector();
            neutral.push_back( { reader.ReadRotation(), position,
                size > cUnscaledBoneSize ? reader.ReadVector() : Math::Vector3( 1 ) } );
            break;
        }
        case BONE_PARENT:
        {
            Bone& child = bones[readBone()];
            child.m_parent = bones[readBone()].m_name;
            break;
        }
        case ANIMATION:
            clips.push_back( { reader.ReadLine(), std::max( reader.Read<float>(), 0.0f ), {} } );
            trackBone = -1;
            break;
        case TRACK:
            Require( !clips.empty(), "a track belongs to no animation" );
            trackBone = readBone();
            clips.back().tracks.resize( bones.size() );
            break;
        case KEY_FRAME:
        {
            Require( trackBone >= 0, "a key frame belongs to no track" );
            Key key{ reader.Read<float>(),
                { reader.ReadRotation(), reader.ReadVector(),
                    size > cUnscaledKeySize ? reader.ReadVector() : Math::Vector3( 1 ) } };
            const Transform& rest = neutral[trackBone];
            const Math::Vector3 divisor = Math::Vector3::Zip(
                rest.scale, {}, []( float scale, float ) { return scale != 0 ? scale : 1; } );
            key.transform.position =
                RotateVector( rest.orientation.Conjugate(), key.transform.position ) / divisor;
            // In the file it turns what has been mirrored already.
            key.transform.orientation = Mirror( key.transform.orientation, rest.scale );
            Vector<Key>& keys = clips.back().tracks[trackBone];
            keys.insert( std::ranges::upper_bound( keys, key.time, {}, &Key::time ), key );
            break;
        }
        default:
            reader.Take( size - cChunkHeaderSize );
        }
    }
    Require( !bones.empty(), "the skeleton has no bones" );
    skeleton.SetBones( BoneTable( bones ), std::move( neutral ) );
    Require( skeleton.GetBoneOrder().size() == bones.size(), "a bone hangs under itself" );
    constexpr UtfStringView cRigKeys[] = { "markers", "mirror_axis", "mirror_pairs" };
    for ( const auto& [key, value] : rig )
        if ( std::ranges::count( cRigKeys, key.View() ) == 0 )
            LogWithLocation( Message( "`", key, "` means nothing to a rig" ) );
    const PTree& markers = GetBlock( rig, "markers" );
    Vector<SharedPtr<SkeletalAnim>> animations;
    for ( const Clip& clip : clips )
        animations.push_back( MakeAnimation( clip, bones.size(), markers ) );
    for ( const auto& [animation, itsTracks] : markers )
        if ( std::ranges::count( clips, animation.View(), &Clip::name ) == 0 )
            Assert( Message( "There are markers for an unknown animation: ", animation ) );
    skeleton.SetAnimations( std::move( animations ) );
    ReadMirror( skeleton, rig );
}

} // namespace Vorl

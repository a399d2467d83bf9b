#include "Fbx.h"
#include "Objects.h"
#include "OwnMaterials.h"
#include "TimeSpans.h"
#include "UniqueNodes.h"
#include "Weld.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <string_view>

#include <assimp/BaseImporter.h>
#include <assimp/Importer.hpp>
#include <assimp/config.h>
#include <assimp/postprocess.h>
#include <assimp/scene.h>

namespace Fbx
{

namespace
{

constexpr Matrix Identity{ 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1 };

// The parser places a node with pivots by a chain of helper nodes: "NODE_$AssimpFbx$_RotationPivot" and so on.
constexpr std::string_view StepMark = "_$AssimpFbx$_";

[[noreturn]] void ThrowDamaged( const char* what )
{
    throw std::runtime_error( std::string( "it is damaged (" ) + what + ")" );
}

/// Refuses infinities and what is no number among values that consist of floats.
template<class T>
void CheckNumbers( const T* values, std::size_t count )
{
    const float* numbers = reinterpret_cast<const float*>( values );
    // Adding up products with 0 finds them without a branch for each number.
    float check = 0;
    for ( std::size_t i = 0; i < count * sizeof( T ) / sizeof( float ); ++i )
        check += numbers[i] * 0;
    if ( check != 0 )
        ThrowDamaged( "it has values that are no numbers" );
}

std::string_view View( const aiString& text )
{
    return { text.data, text.length };
}

Matrix ToMatrix( const aiMatrix4x4& m )
{
    CheckNumbers( &m, 1 );
    return { m.a1, m.a2, m.a3, m.a4, m.b1, m.b2, m.b3, m.b4, m.c1, m.c2, m.c3, m.c4, m.d1, m.d2, m.d3, m.d4 };
}

Vector3 ToVector( const aiVector3D& v )
{
    return { v.x, v.y, v.z };
}

/// Finds nodes by name. Bones and tracks refer to them that way.
class NodeNames
{
public:
    void Add( std::string_view name, std::uint32_t node )
    {
        const auto [entry, isNew] = m_nodes.try_emplace( std::string( name ), node );
        if ( !isNew )
            entry->second.reset();
    }

    std::optional<std::uint32_t> FindIfUnique( std::string_view name ) const
    {
        const auto found = m_nodes.find( name );
        return found == m_nodes.end() ? std::nullopt : found->second;
    }

    std::uint32_t Find( const aiString& name ) const
    {
        const auto found = m_nodes.find( View( name ) );
        if ( found == m_nodes.end() )
            ThrowDamaged( "it moves a node that is missing" );
        if ( !found->second )
            throw std::runtime_error(
                "it moves one of several nodes named \"" + ToName( View( name ) ) + "\"" );
        return *found->second;
    }

private:
    /// Nothing where several have the name.
    std::map<std::string, std::optional<std::uint32_t>, std::less<>> m_nodes;
};

// ---- nodes

class NodeReader
{
public:
    NodeReader( Scene& scene, NodeNames& names, const UniqueNodes& uniqueNodes, const aiScene& source )
        : m_scene( scene )
        , m_names( names )
        , m_uniqueNodes( uniqueNodes )
    {
        for ( const aiAnimation* animation : std::span( source.mAnimations, source.mNumAnimations ) )
            for ( const aiNodeAnim* channel : std::span( animation->mChannels, animation->mNumChannels ) )
                if ( const auto name = View( channel->mNodeName ); name.find( StepMark ) != name.npos )
                    m_movedBySteps.insert( name.substr( 0, name.find( StepMark ) ) );
        Add( *source.mRootNode, std::nullopt, {}, {} );
    }

    /// What the rotations of a track lack: where a node has a post-rotation, the parser adds it instead of taking
    /// it off.
    aiQuaternion GetCorrection( const aiString& node ) const
    {
        const auto found = m_postRotations.find( View( node ) );
        return found == m_postRotations.end() ? aiQuaternion() : found->second * found->second;
    }

private:
    /// The placements are those of the steps so far.
    void Add( const aiNode& source, std::optional<std::uint32_t> parent, const aiMatrix4x4& placement,
        const aiMatrix4x4& meshPlacement )
    {
        const std::string_view name = View( source.mName );
        const std::size_t mark = name.find( StepMark );
        const bool isStep = mark != name.npos;
        const std::span children( source.mChildren, source.mNumChildren );
        if ( isStep && name.substr( mark + StepMark.size() ).starts_with( "Geometric" ) )
        {
            // These place the node's meshes, and a second helper takes it back for the nodes below.
            const bool isInverse = name.ends_with( "Inverse" );
            for ( const aiNode* child : children )
                Add( *child, parent, placement,
                    isInverse ? aiMatrix4x4() : meshPlacement * source.mTransformation );
            return;
        }
        // Animations move most nodes as a whole, which then must not have steps.
        if ( isStep && !m_movedBySteps.contains( name.substr( 0, mark ) ) )
        {
            if ( name.ends_with( "PostRotation" ) )
                m_postRotations[name.substr( 0, mark )] =
                    aiQuaternion( aiMatrix3x3( source.mTransformation ) );
            for ( const aiNode* child : children )
                Add( *child, parent, placement * source.mTransformation, meshPlacement );
            return;
        }

        bool isGroup = false;
        std::int32_t inheritance = 0;
        if ( source.mMetaData )
        {
            source.mMetaData->Get( "IsNull", isGroup );
            source.mMetaData->Get( "InheritType", inheritance );
        }
        const std::uint32_t index = std::uint32_t( m_scene.nodes.size() );
        m_scene.nodes.push_back(
            { .name = isStep ? std::string() : ToName( m_uniqueNodes.GetTrueName( name ) ),
                .parent = parent,
                .placement = ToMatrix( placement * source.mTransformation ),
                .meshPlacement = isStep ? Identity : ToMatrix( meshPlacement ),
                .meshes = { source.mMeshes, source.mMeshes + source.mNumMeshes },
                .step = isStep,
                .joint = !isStep && !isGroup && parent && source.mNumMeshes == 0,
                .ignoresScale = inheritance == 2 } );
        if ( parent )
            m_names.Add( name, index );
        for ( const aiNode* child : children )
            Add( *child, index, {}, isStep ? meshPlacement : aiMatrix4x4() );
    }

    Scene& m_scene;
    NodeNames& m_names;
    const UniqueNodes& m_uniqueNodes;
    std::set<std::string_view> m_movedBySteps;
    std::map<std::string_view, aiQuaternion> m_postRotations;
};

// ---- meshes

std::vector<std::array<Influence, 4>> GetInfluences( const aiMesh& source, const NodeNames& nodes )
{
    if ( source.mNumBones == 0 )
        return {};
    std::vector<std::array<Influence, 4>> out( source.mNumVertices );
    for ( const aiBone* bone : std::span( source.mBones, source.mNumBones ) )
    {
        const std::uint32_t node = nodes.Find( bone->mName );
        for ( const aiVertexWeight& weight : std::span( bone->mWeights, bone->mNumWeights ) )
        {
            if ( weight.mVertexId >= source.mNumVertices )
                ThrowDamaged( "a bone moves a vertex that is missing" );
            // Kept in order: what falls off the end is the weakest.
            Influence next{ node, weight.mWeight };
            for ( Influence& influence : out[weight.mVertexId] )
                if ( next.weight > influence.weight )
                    std::swap( next, influence );
        }
    }
    for ( std::array<Influence, 4>& influences : out )
    {
        float sum = 0;
        for ( const Influence& influence : influences )
            sum += influence.weight;
        CheckNumbers( &sum, 1 );
        for ( Influence& influence : influences )
            influence.weight = sum > 0 ? influence.weight / sum : 0;
    }
    return out;
}

/// Lists the values of an attribute for welding.
template<class T>
void AddValues(
    std::vector<CornerValues>& values, const T* data, const aiMesh& source, std::size_t size = sizeof( T ) )
{
    if ( !data )
        return;
    CheckNumbers( data, source.mNumVertices );
    values.push_back( { data, size, sizeof( T ) } );
}

template<class Out>
std::vector<Out> Gather( const std::vector<std::uint32_t>& corners, const auto* source, auto&& convert )
{
    std::vector<Out> out;
    if ( source )
    {
        out.reserve( corners.size() );
        for ( std::uint32_t corner : corners )
            out.push_back( convert( source[corner] ) );
    }
    return out;
}

/// Leaves out the vertices that no triangle uses.
void DropIdleVertices( std::vector<std::uint32_t>& corners, std::vector<std::uint32_t>& indices )
{
    constexpr std::uint32_t Idle = ~0u;
    std::vector<std::uint32_t> places( corners.size(), Idle );
    for ( std::uint32_t index : indices )
        places[index] = 0;
    std::uint32_t count = 0;
    for ( std::size_t i = 0; i < corners.size(); ++i )
        if ( places[i] != Idle )
        {
            corners[count] = corners[i];
            places[i] = count++;
        }
    corners.resize( count );
    for ( std::uint32_t& index : indices )
        index = places[index];
}

Mesh ConvertMesh( const aiMesh& source, const aiScene& scene, const NodeNames& nodes )
{
    Mesh out;
    // The parser makes a material up where there is none. It has the name that some programs give real ones.
    const aiMaterial& material = *scene.mMaterials[source.mMaterialIndex];
    const aiMaterialProperty* shading = nullptr;
    if ( aiGetMaterialProperty( &material, AI_MATKEY_SHADING_MODEL, &shading ) == AI_SUCCESS )
        out.material = ToName( View( material.GetName() ) );

    const std::vector<std::array<Influence, 4>> influences = GetInfluences( source, nodes );
    std::vector<CornerValues> values;
    AddValues( values, source.mVertices, source );
    AddValues( values, source.mNormals, source );
    AddValues( values, source.mTangents, source );
    AddValues( values, source.mBitangents, source );
    AddValues( values, source.mColors[0], source );
    for ( const aiVector3D* uvs : source.mTextureCoords )
        AddValues( values, uvs, source, sizeof( Vector2 ) );
    if ( !influences.empty() )
        values.push_back( { influences.data(), sizeof( influences[0] ), sizeof( influences[0] ) } );
    auto [corners, vertices] = Weld( source.mNumVertices, values );

    out.indices.reserve( std::size_t( source.mNumFaces ) * 3 );
    bool hasOthers = false;
    for ( const aiFace& face : std::span( source.mFaces, source.mNumFaces ) )
    {
        // Points and lines are left out.
        if ( face.mNumIndices != 3 )
        {
            hasOthers = true;
            continue;
        }
        for ( unsigned corner : std::span( face.mIndices, 3 ) )
        {
            if ( corner >= source.mNumVertices )
                ThrowDamaged( "a triangle has a corner that is missing" );
            out.indices.push_back( vertices[corner] );
        }
    }
    if ( hasOthers )
        DropIdleVertices( corners, out.indices );

    out.positions = Gather<Vector3>( corners, source.mVertices, ToVector );
    out.normals = Gather<Vector3>( corners, source.mNormals, ToVector );
    out.colours = Gather<Vector4>( corners, source.mColors[0],
        []( const aiColor4D& c ) {
            return Vector4{ c.r, c.g, c.b, c.a };
        } );
    for ( const aiVector3D* uvs : source.mTextureCoords )
        if ( uvs )
            out.uvs.push_back( Gather<Vector2>( corners, uvs,
                []( const aiVector3D& uv ) {
                    return Vector2{ uv.x, uv.y };
                } ) );
    if ( source.HasTangentsAndBitangents() )
    {
        out.tangents.reserve( corners.size() );
        for ( std::uint32_t corner : corners )
        {
            const aiVector3D& t = source.mTangents[corner];
            const float side = ( source.mNormals[corner] ^ t ) * source.mBitangents[corner];
            out.tangents.push_back( { t.x, t.y, t.z, side < 0 ? -1.0f : 1.0f } );
        }
    }
    if ( !influences.empty() )
        out.influences = Gather<std::array<Influence, 4>>( corners, influences.data(), std::identity() );
    for ( const aiBone* bone : std::span( source.mBones, source.mNumBones ) )
        out.bindings.push_back( { nodes.Find( bone->mName ), ToMatrix( bone->mOffsetMatrix ) } );
    return out;
}

// ---- animations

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

Axis GetAxis( const aiMetadata& settings, const char* name, Axis fallback )
{
    settings.Get( name, fallback.index );
    settings.Get( std::string( name ) + "Sign", fallback.sign );
    return fallback;
}

} // namespace

Scene Import( std::span<const char> file )
{
    Assimp::Importer importer;
    // Only FBX: by their content, other formats would be read too.
    for ( std::size_t i = importer.GetImporterCount(); i-- > 0; )
        if ( std::string_view( importer.GetImporterInfo( i )->mFileExtensions ) != "fbx" )
        {
            const std::unique_ptr<Assimp::BaseImporter> other( importer.GetImporter( i ) );
            importer.UnregisterLoader( other.get() );
        }
    importer.SetPropertyBool( AI_CONFIG_IMPORT_FBX_PRESERVE_PIVOTS, true );

    std::string bytes( file.begin(), file.end() );
    const TimeSpans spans( bytes );
    const UniqueNodes uniqueNodes( bytes );
    const aiScene* source = importer.ReadFileFromMemory(
        bytes.data(), bytes.size(), aiProcess_Triangulate | aiProcess_GenSmoothNormals, "fbx" );
    if ( !source || !source->mRootNode )
    {
        // The parser quotes what it stumbled over.
        std::string reason = importer.GetErrorString();
        std::ranges::replace_if(
            reason, []( unsigned char c ) { return c < ' ' || c > '~'; }, '?' );
        throw std::runtime_error( "it is damaged or no FBX scene (" + reason + ")" );
    }

    Scene out;
    NodeNames nodes;
    const NodeReader reader( out, nodes, uniqueNodes, *source );
    for ( const aiMesh* mesh : std::span( source->mMeshes, source->mNumMeshes ) )
    {
        std::set<const aiBone*> bones;
        for ( aiBone*& bone : std::span( mesh->mBones, mesh->mNumBones ) )
            if ( !bones.insert( bone ).second )
            {
                const std::string name = ToName( uniqueNodes.GetTrueName( View( bone->mName ) ) );
                // The mesh holds this bone twice and would free it twice.
                bone = nullptr;
                throw std::runtime_error( "it binds a mesh to the bone \"" + name + "\" twice" );
            }
        try
        {
            out.meshes.push_back( ConvertMesh( *mesh, *source, nodes ) );
        }
        catch ( const std::runtime_error& error )
        {
            throw std::runtime_error(
                "its mesh \"" + ToName( View( mesh->mName ) ) + "\" is unusable: " + error.what() );
        }
    }
    GiveOwnMaterials( out, bytes, std::bind_front( &NodeNames::FindIfUnique, &nodes ) );
    for ( const aiAnimation* animation : std::span( source->mAnimations, source->mNumAnimations ) )
        out.animations.push_back( ConvertAnimation( *animation, spans, nodes, reader ) );
    if ( const aiMetadata* settings = source->mMetaData )
    {
        out.right = GetAxis( *settings, "CoordAxis", out.right );
        out.up = GetAxis( *settings, "UpAxis", out.up );
        out.front = GetAxis( *settings, "FrontAxis", out.front );
        float unit = 1;
        if ( settings->Get( "UnitScaleFactor", unit ) )
            out.unit = unit;
    }
    return out;
}

} // namespace Fbx

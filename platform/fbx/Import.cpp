#include "Animations.h"
#include "Curves.h"
#include "Layers.h"
#include "MaterialNames.h"
#include "Meshes.h"
#include "OwnMaterials.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <set>

#include <assimp/BaseImporter.h>
#include <assimp/Importer.hpp>
#include <assimp/config.h>

namespace Fbx
{

namespace
{

Axis GetAxis( const aiMetadata& settings, const char* name, Axis fallback )
{
    settings.Get( name, fallback.index );
    settings.Get( std::string( name ) + "Sign", fallback.sign );
    return fallback;
}

/// The parser does not know the type of one property that belongs to sound tracks, and there is another with the
/// same size.
void ReplaceUnknownType( std::string& file )
{
    constexpr std::string_view Property( "S\10\0\0\0ChannelsS\5\0\0\0UByteS\0\0\0\0S\0\0\0\0Z", 34 );
    for ( std::size_t at = 0; ( at = file.find( Property, at ) ) != file.npos; )
        file[( at += Property.size() ) - 1] = 'C';
}

/// Bones that a mesh holds twice would be freed twice.
void CheckBones( const aiScene& scene, const UniqueNodes& uniqueNodes )
{
    for ( const aiMesh* mesh : std::span( scene.mMeshes, scene.mNumMeshes ) )
    {
        std::set<const aiBone*> bones;
        for ( aiBone*& bone : std::span( mesh->mBones, mesh->mNumBones ) )
            if ( !bones.insert( bone ).second )
            {
                const std::string name = ToName( uniqueNodes.GetTrueName( View( bone->mName ) ) );
                bone = nullptr;
                throw std::runtime_error( "it binds a mesh to the bone \"" + name + "\" twice" );
            }
    }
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
    StraightenCurves( bytes );
    SpreadLayers( bytes );
    RenameDefaultMaterials( bytes );
    ReplaceUnknownType( bytes );
    const aiScene* source = importer.ReadFileFromMemory( bytes.data(), bytes.size(), 0, "fbx" );
    if ( !source || !source->mRootNode )
    {
        // The parser quotes what it stumbled over.
        std::string reason = importer.GetErrorString();
        std::ranges::replace_if(
            reason, []( unsigned char c ) { return c < ' ' || c > '~'; }, '?' );
        throw std::runtime_error( "it is damaged or no FBX scene (" + reason + ")" );
    }

    CheckBones( *source, uniqueNodes );
    Scene out;
    NodeNames nodes;
    const NodeReader reader( out, nodes, uniqueNodes, *source );
    out.meshes = ReadMeshes( importer, nodes );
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

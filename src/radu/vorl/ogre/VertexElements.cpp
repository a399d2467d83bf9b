#include <vorl/ogre/VertexElements.h>

#include <utility>

#include <vorl/reflection/TypeName.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

using Semantic = VertexElementSemantic;
using Type = VertexElementType;

constexpr std::pair<Semantic, Ogre::VertexElementSemantic> cSemantics[] = {
    { Semantic::VES_POSITION, Ogre::VES_POSITION },
    { Semantic::VES_BLEND_WEIGHTS, Ogre::VES_BLEND_WEIGHTS },
    { Semantic::VES_BLEND_INDICES, Ogre::VES_BLEND_INDICES },
    { Semantic::VES_NORMAL, Ogre::VES_NORMAL },
    { Semantic::VES_DIFFUSE, Ogre::VES_DIFFUSE },
    { Semantic::VES_SPECULAR, Ogre::VES_SPECULAR },
    { Semantic::VES_TEXTURE_COORDINATES, Ogre::VES_TEXTURE_COORDINATES },
    { Semantic::VES_BINORMAL, Ogre::VES_BINORMAL },
    { Semantic::VES_TANGENT, Ogre::VES_TANGENT },
};

constexpr std::pair<Type, Ogre::VertexElementType> cTypes[] = {
    { Type::VET_FLOAT1, Ogre::VET_FLOAT1 },
    { Type::VET_FLOAT2, Ogre::VET_FLOAT2 },
    { Type::VET_FLOAT3, Ogre::VET_FLOAT3 },
    { Type::VET_FLOAT4, Ogre::VET_FLOAT4 },
    { Type::VET_COLOUR, Ogre::VET_COLOUR },
    { Type::VET_SHORT1, Ogre::VET_SHORT1 },
    { Type::VET_SHORT2, Ogre::VET_SHORT2 },
    { Type::VET_SHORT3, Ogre::VET_SHORT3 },
    { Type::VET_SHORT4, Ogre::VET_SHORT4 },
    { Type::VET_UBYTE4, Ogre::VET_UBYTE4 },
    { Type::VET_COLOUR_ARGB, Ogre::VET_COLOUR_ARGB },
    { Type::VET_COLOUR_ABGR, Ogre::VET_COLOUR_ABGR },
    { Type::VET_COLOUR_ABGR, Ogre::VET_UBYTE4_NORM }, // the same bytes under a newer name
    { Type::VET_BYTE4N, Ogre::VET_BYTE4_NORM },
};

template<class To, class From, class Rows>
std::optional<To> Translate( From value, const Rows& rows, const char* side )
{
    for ( const auto& row : rows )
        if ( std::get<From>( row ) == value )
            return std::get<To>( row );
    Assert( Message( "ERROR: ", GetTypeName<From>(), " ", int( value ), " has no counterpart in ", side ) );
    return std::nullopt;
}

constexpr const char* cLibrary = "the rendering library";
constexpr const char* cEngine = "the engine";

} // namespace

std::optional<Ogre::VertexElementSemantic> ToOgre( VertexElementSemantic semantic )
{
    return Translate<Ogre::VertexElementSemantic>( semantic, cSemantics, cLibrary );
}

std::optional<Ogre::VertexElementType> ToOgre( VertexElementType type )
{
    return Translate<Ogre::VertexElementType>( type, cTypes, cLibrary );
}

std::optional<VertexElementSemantic> FromOgre( Ogre::VertexElementSemantic semantic )
{
    return Translate<VertexElementSemantic>( semantic, cSemantics, cEngine );
}

std::optional<VertexElementType> FromOgre( Ogre::VertexElementType type )
{
    return Translate<VertexElementType>( type, cTypes, cEngine );
}

} // namespace Vorl

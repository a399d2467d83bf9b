#include <contrib/ogre/render/StateTables.h>

namespace Ogre
{

namespace
{

template<class Key, class Value>
struct Row
{
    Key key;
    Value value;
};

template<class Key, class Value, std::size_t cCount>
constexpr Value lookUp( const Row<Key, Value> ( &rows )[cCount], Key key, Value otherwise )
{
    for ( const Row<Key, Value>& row : rows )
        if ( row.key == key )
            return row.value;
    return otherwise;
}

// The numbers of Direct3D.
// clang-format off
enum Blend { Zero = 1, One, SourceColour, InverseSourceColour, SourceAlpha, InverseSourceAlpha, DestAlpha, InverseDestAlpha, DestColour, InverseDestColour };
enum class Operation { Add = 1, Subtract, ReverseSubtract, Min, Max };
enum class Comparison { Never = 1, Less, Equal, LessEqual, Greater, NotEqual, GreaterEqual, Always };
enum class Stencil { Keep = 1, Zero, Replace, IncrementSaturated, DecrementSaturated, Invert, Increment, Decrement };
enum class Address { Wrap = 1, Mirror, Clamp, Border };
enum class Fill { Wireframe = 2, Solid };
enum class Cull { None = 1, Front, Back };
enum Filter { MipLinear = 0x1, MagLinear = 0x4, MinLinear = 0x10, Anisotropic = 0x55, Comparing = 0x80 };

// clang-format on

struct BlendFactor
{
    Blend colour;
    Blend alpha;
};

constexpr Row<SceneBlendFactor, BlendFactor> cBlendFactors[] = {
    { SBF_ONE, { One, One } },
    { SBF_DEST_COLOUR, { DestColour, DestAlpha } },
    { SBF_SOURCE_COLOUR, { SourceColour, SourceAlpha } },
    { SBF_ONE_MINUS_DEST_COLOUR, { InverseDestColour, InverseDestAlpha } },
    { SBF_ONE_MINUS_SOURCE_COLOUR, { InverseSourceColour, InverseSourceAlpha } },
    { SBF_DEST_ALPHA, { DestAlpha, DestAlpha } },
    { SBF_SOURCE_ALPHA, { SourceAlpha, SourceAlpha } },
    { SBF_ONE_MINUS_DEST_ALPHA, { InverseDestAlpha, InverseDestAlpha } },
    { SBF_ONE_MINUS_SOURCE_ALPHA, { InverseSourceAlpha, InverseSourceAlpha } },
};

constexpr Row<SceneBlendOperation, Operation> cBlendOperations[] = {
    { SBO_SUBTRACT, Operation::Subtract },
    { SBO_REVERSE_SUBTRACT, Operation::ReverseSubtract },
    { SBO_MIN, Operation::Min },
    { SBO_MAX, Operation::Max },
};

constexpr Row<CompareFunction, Comparison> cComparisons[] = {
    { CMPF_ALWAYS_FAIL, Comparison::Never },
    { CMPF_LESS, Comparison::Less },
    { CMPF_LESS_EQUAL, Comparison::LessEqual },
    { CMPF_EQUAL, Comparison::Equal },
    { CMPF_NOT_EQUAL, Comparison::NotEqual },
    { CMPF_GREATER_EQUAL, Comparison::GreaterEqual },
    { CMPF_GREATER, Comparison::Greater },
};

constexpr Row<StencilAction, Stencil> cStencilOperations[] = {
    { StencilAction::Zero, Stencil::Zero },
    { StencilAction::Replace, Stencil::Replace },
    { StencilAction::Increment, Stencil::IncrementSaturated },
    { StencilAction::Decrement, Stencil::DecrementSaturated },
    { StencilAction::IncrementWrap, Stencil::Increment },
    { StencilAction::DecrementWrap, Stencil::Decrement },
    { StencilAction::Invert, Stencil::Invert },
};

constexpr Row<TextureAddressingMode, Address> cAddressModes[] = {
    { TAM_MIRROR, Address::Mirror }, { TAM_CLAMP, Address::Clamp }, { TAM_BORDER, Address::Border } };

constexpr Row<CullingMode, Cull> cCullModes[] = {
    { CULL_CLOCKWISE, Cull::Back }, { CULL_ANTICLOCKWISE, Cull::Front } };

struct Topology
{
    D3D_PRIMITIVE_TOPOLOGY plain;
    D3D_PRIMITIVE_TOPOLOGY withAdjacency;
};

constexpr Row<DrawOperation::Type, Topology> cTopologies[] = {
    { RenderOperation::OT_TRIANGLE_LIST,
        { D3D_PRIMITIVE_TOPOLOGY_TRIANGLELIST, D3D_PRIMITIVE_TOPOLOGY_TRIANGLELIST_ADJ } },
    { RenderOperation::OT_TRIANGLE_STRIP,
        { D3D_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP, D3D_PRIMITIVE_TOPOLOGY_TRIANGLESTRIP_ADJ } },
    { RenderOperation::OT_LINE_LIST,
        { D3D_PRIMITIVE_TOPOLOGY_LINELIST, D3D_PRIMITIVE_TOPOLOGY_LINELIST_ADJ } },
    { RenderOperation::OT_LINE_STRIP,
        { D3D_PRIMITIVE_TOPOLOGY_LINESTRIP, D3D_PRIMITIVE_TOPOLOGY_LINESTRIP_ADJ } },
    { RenderOperation::OT_POINT_LIST,
        { D3D_PRIMITIVE_TOPOLOGY_POINTLIST, D3D_PRIMITIVE_TOPOLOGY_POINTLIST } },
};

constexpr Row<VertexElementType, DXGI_FORMAT> cElementFormats[] = {
    { VET_FLOAT1, DXGI_FORMAT_R32_FLOAT },
    { VET_FLOAT2, DXGI_FORMAT_R32G32_FLOAT },
    { VET_FLOAT4, DXGI_FORMAT_R32G32B32A32_FLOAT },
    { VET_COLOUR, DXGI_FORMAT_R8G8B8A8_UNORM },
    { VET_COLOUR_ARGB, DXGI_FORMAT_R8G8B8A8_UNORM },
    { VET_COLOUR_ABGR, DXGI_FORMAT_R8G8B8A8_UNORM },
    { VET_UBYTE4_NORM, DXGI_FORMAT_R8G8B8A8_UNORM },
    { VET_BYTE4_NORM, DXGI_FORMAT_R8G8B8A8_SNORM },
    { VET_UBYTE4, DXGI_FORMAT_R8G8B8A8_UINT },
    { VET_SHORT2, DXGI_FORMAT_R16G16_SINT },
    { VET_SHORT4, DXGI_FORMAT_R16G16B16A16_SINT },
};

constexpr Row<VertexElementSemantic, const char*> cSemantics[] = {
    { VES_POSITION, "POSITION" },
    { VES_BLEND_WEIGHTS, "BLENDWEIGHT" },
    { VES_BLEND_INDICES, "BLENDINDICES" },
    { VES_NORMAL, "NORMAL" },
    { VES_DIFFUSE, "COLOR" },
    { VES_SPECULAR, "COLOR" },
    { VES_TEXTURE_COORDINATES, "TEXCOORD" },
    { VES_BINORMAL, "BINORMAL" },
    { VES_TANGENT, "TANGENT" },
};

} // namespace

D3DValue getBlendFactor( SceneBlendFactor factor, bool forAlpha )
{
    const BlendFactor found = lookUp( cBlendFactors, factor, { Zero, Zero } );
    return { forAlpha ? found.alpha : found.colour };
}

D3DValue getBlendOperation( SceneBlendOperation operation )
{
    return { int( lookUp( cBlendOperations, operation, Operation::Add ) ) };
}

D3DValue getCompareFunction( CompareFunction function )
{
    return { int( lookUp( cComparisons, function, Comparison::Always ) ) };
}

D3DValue getStencilOperation( StencilAction action )
{
    return { int( lookUp( cStencilOperations, action, Stencil::Keep ) ) };
}

D3DValue getTextureAddressMode( TextureAddressingMode mode )
{
    return { int( lookUp( cAddressModes, mode, Address::Wrap ) ) };
}

D3DValue getFillMode( PolygonMode mode )
{
    return { int( mode == PM_WIREFRAME ? Fill::Wireframe : Fill::Solid ) };
}

D3DValue getCullMode( CullingMode mode )
{
    return { int( lookUp( cCullModes, mode, Cull::None ) ) };
}

D3DValue getFilter( FilterOptions min, FilterOptions mag, FilterOptions mip, bool comparison )
{
    const int comparing = comparison ? Comparing : 0;
    if ( min == FO_ANISOTROPIC || mag == FO_ANISOTROPIC || mip == FO_ANISOTROPIC )
        return { Anisotropic | comparing };
    return { ( min == FO_LINEAR ? MinLinear : 0 ) | ( mag == FO_LINEAR ? MagLinear : 0 ) |
             ( mip == FO_LINEAR ? MipLinear : 0 ) | comparing };
}

D3D_PRIMITIVE_TOPOLOGY getTopology( DrawOperation::Type type, bool adjacency )
{
    const Topology found = lookUp(
        cTopologies, type, { D3D_PRIMITIVE_TOPOLOGY_TRIANGLELIST, D3D_PRIMITIVE_TOPOLOGY_TRIANGLELIST } );
    return adjacency ? found.withAdjacency : found.plain;
}

DXGI_FORMAT getIndexFormat( HardwareIndexBuffer::IndexType type )
{
    return type == HardwareIndexBuffer::IT_32BIT ? DXGI_FORMAT_R32_UINT : DXGI_FORMAT_R16_UINT;
}

DXGI_FORMAT getVertexElementFormat( VertexElementType type )
{
    return lookUp( cElementFormats, type, DXGI_FORMAT_R32G32B32_FLOAT );
}

const char* getSemanticName( VertexElementSemantic semantic )
{
    return lookUp( cSemantics, semantic, +"" );
}

const VertexElement* findVertexElement(
    const VertexDeclaration& declaration, std::string_view semantic, std::uint32_t index )
{
    for ( const VertexElement& element : declaration.getElements() )
        if ( element.getIndex() == index && getSemanticName( element.getSemantic() ) == semantic )
            return &element;
    return nullptr;
}

} // namespace Ogre

#include <platform/hlsl/Analysis.h>

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

#include <glslang/MachineIndependent/localintermediate.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

constexpr std::pair<std::string_view, D3D_NAME> cSystemValues[] = { { "SV_POSITION", D3D_NAME_POSITION },
    { "SV_VERTEXID", D3D_NAME_VERTEX_ID }, { "SV_INSTANCEID", D3D_NAME_INSTANCE_ID },
    { "SV_PRIMITIVEID", D3D_NAME_PRIMITIVE_ID }, { "SV_ISFRONTFACE", D3D_NAME_IS_FRONT_FACE },
    { "SV_TARGET", D3D_NAME_TARGET }, { "SV_DEPTH", D3D_NAME_DEPTH } };

constexpr std::pair<TBuiltInVariable, D3D_SHADER_INPUT_TYPE> cBufferTypes[] = {
    { EbvStructuredBuffer, D3D_SIT_STRUCTURED }, { EbvByteAddressBuffer, D3D_SIT_BYTEADDRESS },
    { EbvRWStructuredBuffer, D3D_SIT_UAV_RWSTRUCTURED },
    { EbvRWByteAddressBuffer, D3D_SIT_UAV_RWBYTEADDRESS },
    { EbvAppendConsume, D3D_SIT_UAV_APPEND_STRUCTURED } };

const TIntermSequence& GetGlobals( const TIntermediate& tree )
{
    return tree.getTreeRoot()->getAsAggregate()->getSequence();
}

/// Everything that is declared outside of functions, and the parameters of the entry point.
std::vector<const TIntermSymbol*> GetDeclarations( const TIntermediate& tree )
{
    std::vector<const TIntermSymbol*> symbols;
    for ( TIntermNode* node : tree.findLinkerObjects()->getSequence() )
        symbols.push_back( node->getAsSymbolNode() );
    return symbols;
}

/// Whether a texture is read as it is, but with a sampler for comparisons. Otherwise the value to compare with is the
/// last of the coordinates, or follows them.
bool LacksComparison( const TIntermAggregate& read )
{
    const TSampler& texture = read.getSequence()[0]->getAsTyped()->getType().getSampler();
    if ( !texture.isCombined() || !texture.isShadow() )
        return false;
    if ( read.getOp() == EOpTextureGather || read.getOp() == EOpTextureGatherOffset )
        return read.getSequence().size() < 3;
    const int coordinates = ( texture.dim == EsdCube ? 3 : texture.dim == Esd1D ? 1 : 2 ) + texture.arrayed;
    return coordinates < 4 && read.getSequence()[1]->getAsTyped()->getVectorSize() <= coordinates;
}

/// Finds the symbols, and the members of them, that a function and those that it calls use.
class Uses : public TIntermTraverser
{
public:
    explicit Uses( const TIntermediate& tree )
        : m_tree( tree )
    {
    }

    /// Follows the first function whose name fits; names go on with "(" and the types of the parameters.
    bool Follow( const std::function<bool( const TString& )>& fits )
    {
        for ( TIntermNode* node : GetGlobals( m_tree ) )
        {
            TIntermAggregate* function = node->getAsAggregate();
            if ( !function || function->getOp() != EOpFunction || !fits( function->getName() ) )
                continue;
            if ( m_followed.insert( function ).second )
                function->traverse( this );
            return true;
        }
        return false;
    }

    std::map<long long, std::set<int>> symbols;
    std::string error;

private:
    void visitSymbol( TIntermSymbol* symbol ) override { symbols[symbol->getId()]; }

    bool visitBinary( TVisit, TIntermBinary* node ) override
    {
        if ( node->getOp() == EOpAssign )
            CheckTexture( *node->getLeft(), *node->getRight() );
        if ( const TIntermSymbol* whole = node->getLeft()->getAsSymbolNode();
             whole && node->getOp() == EOpIndexDirectStruct )
            symbols[whole->getId()].insert(
                node->getRight()->getAsConstantUnion()->getConstArray()[0].getIConst() );
        return true;
    }

    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        if ( node->getOp() == EOpFunctionCall )
        {
            Follow( [node]( const TString& name ) { return name == node->getName(); } );
            CheckArguments( *node );
        }
        // Older shader models had the texture in the sampler.
        if ( node->isSampling() &&
             node->getSequence()[0]->getAsTyped()->getType().getSampler().isPureSampler() )
            error = BeginError( node->getLoc() ) +
                    "tex2D, texCUBE and their like are no longer there: declare a Texture2D or TextureCube "
                    "beside the SamplerState, and call its Sample\n";
        else if ( node->isSampling() && LacksComparison( *node ) )
            error = BeginError( node->getLoc() ) +
                    "this needs a SamplerState: a SamplerComparisonState is for SampleCmp and its like\n";
        return true;
    }

    void CheckArguments( const TIntermAggregate& call )
    {
        for ( TIntermNode* node : GetGlobals( m_tree ) )
            if ( const TIntermAggregate* function = node->getAsAggregate();
                 function && function->getOp() == EOpFunction && function->getName() == call.getName() )
                for ( std::size_t index = 0; index < call.getSequence().size(); ++index )
                    CheckTexture(
                        *function->getSequence()[0]->getAsAggregate()->getSequence()[index]->getAsTyped(),
                        *call.getSequence()[index]->getAsTyped() );
    }

    /// The reader takes any texture for any other, and drivers crash.
    void CheckTexture( const TIntermTyped& wanted, const TIntermTyped& given )
    {
        if ( wanted.getBasicType() != EbtSampler || given.getBasicType() != EbtSampler )
            return;
        const auto getKind = []( const TIntermTyped& texture )
        {
            const TSampler& kind = texture.getType().getSampler();
            return std::tuple( kind.type, kind.dim, kind.arrayed, kind.ms, kind.image, kind.sampler );
        };
        if ( getKind( wanted ) != getKind( given ) )
            error = BeginError( given.getLoc() ) + "this is another kind of texture than is wanted here\n";
    }

    const TIntermediate& m_tree;
    std::set<const TIntermAggregate*> m_followed;
};

D3D_SRV_DIMENSION GetDimension( const TSampler& texture )
{
    switch ( texture.dim )
    {
    case EsdBuffer:
        return D3D_SRV_DIMENSION_BUFFER;
    case Esd1D:
        return texture.arrayed ? D3D_SRV_DIMENSION_TEXTURE1DARRAY : D3D_SRV_DIMENSION_TEXTURE1D;
    case Esd3D:
        return D3D_SRV_DIMENSION_TEXTURE3D;
    case EsdCube:
        return texture.arrayed ? D3D_SRV_DIMENSION_TEXTURECUBEARRAY : D3D_SRV_DIMENSION_TEXTURECUBE;
    default:
        return texture.ms        ? D3D_SRV_DIMENSION_TEXTURE2DMS
               : texture.arrayed ? D3D_SRV_DIMENSION_TEXTURE2DARRAY
                                 : D3D_SRV_DIMENSION_TEXTURE2D;
    }
}

bool HasRegister( const Binding& binding )
{
    return binding.slot != TQualifier::layoutBindingEnd;
}

/// What names no register gets the lowest that is free, in the order of declaration but "$Globals" first.
void AssignRegisters( std::vector<Binding>& bindings, const std::vector<Binding>& unused )
{
    std::ranges::stable_partition(
        bindings, []( const Binding& binding ) { return binding.name == "$Globals"; } );
    for ( Binding& binding : bindings )
    {
        if ( HasRegister( binding ) )
            continue;
        const auto overlaps = [&binding]( const Binding& other )
        {
            return &other != &binding && other.GetRegisterKind() == binding.GetRegisterKind() &&
                   other.space == binding.space && other.slot < binding.slot + binding.count &&
                   binding.slot < other.slot + other.count;
        };
        for ( binding.slot = 0;
              std::ranges::any_of( bindings, overlaps ) || std::ranges::any_of( unused, overlaps ); )
            ++binding.slot;
    }
}

} // namespace

std::string BeginError( const TSourceLoc& place )
{
    return "ERROR: " + place.getStringNameOrNum( false ) + ':' + std::to_string( place.line ) + ": ";
}

std::optional<Binding> DescribeBinding( const TIntermSymbol& symbol )
{
    const TType& type = symbol.getType();
    const TQualifier& qualifier = type.getQualifier();
    if ( !qualifier.isUniformOrBuffer() || symbol.getName().ends_with( "@count" ) )
        return std::nullopt;

    Binding binding{ .name = symbol.getName().c_str(),
        .slot = qualifier.layoutBinding,
        .count = type.isSizedArray() ? unsigned( type.getCumulativeArraySize() ) : 1,
        .space = qualifier.hasSet() ? qualifier.layoutSet : 0u };
    const auto buffer = std::ranges::find(
        cBufferTypes, qualifier.declaredBuiltIn, []( const auto& row ) { return row.first; } );
    if ( type.getBasicType() == EbtSampler && type.getSampler().isPureSampler() )
        binding.type = D3D_SIT_SAMPLER;
    else if ( type.getBasicType() == EbtSampler )
    {
        binding.type = type.getSampler().isImage() ? D3D_SIT_UAV_RWTYPED : D3D_SIT_TEXTURE;
        binding.dimension = GetDimension( type.getSampler() );
    }
    else if ( buffer != std::end( cBufferTypes ) )
    {
        const TType& element = *type.getStruct()->back().type;
        const bool scene = element.isStruct() && element.getTypeName() == "RaytracingScene";
        binding.type = scene ? D3D_SIT_RTACCELERATIONSTRUCTURE : buffer->second;
        binding.dimension = scene ? D3D_SRV_DIMENSION_UNKNOWN : D3D_SRV_DIMENSION_BUFFER;
    }
    else if ( type.getBasicType() == EbtBlock )
    {
        binding.name = type.getTypeName() == "$Global" ? "$Globals" : type.getTypeName().c_str();
        binding.type = qualifier.storage == EvqBuffer ? D3D_SIT_TBUFFER : D3D_SIT_CBUFFER;
        binding.constants = PackConstants( type );
    }
    else
        return std::nullopt;
    return binding;
}

std::optional<Function> AnalyseFunction(
    const TIntermediate& tree, const std::string& name, std::string& errors )
{
    Uses uses( tree );
    if ( !tree.getTreeRoot() ||
         !uses.Follow( [&]( const TString& whole ) { return whole.starts_with( name + '(' ); } ) )
        return std::nullopt;
    for ( TIntermNode* node : GetGlobals( tree ) )
        if ( node->getAsAggregate() && node->getAsAggregate()->getOp() == EOpSequence )
            node->traverse( &uses ); // what static variables begin with
    errors += uses.error;

    Function function{ name };
    std::vector<Binding> unused;
    for ( const TIntermSymbol* symbol : GetDeclarations( tree ) )
        if ( std::optional<Binding> binding = DescribeBinding( *symbol ) )
        {
            const auto use = uses.symbols.find( symbol->getId() );
            const bool used = use != uses.symbols.end();
            for ( int index = 0; Variable & variable : binding->constants.members )
                variable.used = used && use->second.contains( index++ );
            // The reader declares a texture twice when it is read both with a comparison and without.
            if ( binding->type != D3D_SIT_TEXTURE ||
                 std::ranges::count( function.bindings, binding->name, &Binding::name ) == 0 )
                ( used ? function.bindings : unused ).push_back( std::move( *binding ) );
        }
    AssignRegisters( function.bindings, unused );
    return function;
}

std::vector<Passed> ListParameters( const TIntermediate& tree )
{
    std::vector<Passed> list;
    for ( const TIntermSymbol* symbol : GetDeclarations( tree ) )
    {
        const TType& type = symbol->getType();
        if ( !type.getQualifier().semanticName || !type.getQualifier().isIo() ||
             type.getQualifier().isUniformOrBuffer() )
            continue;
        const std::string semantic = type.getQualifier().semanticName;
        const std::size_t digits = semantic.find_last_not_of( "0123456789" ) + 1;
        Parameter parameter{ semantic.substr( 0, digits ),
            unsigned( std::strtoul( semantic.c_str() + digits, nullptr, 10 ) ) };
        for ( const auto& [name, value] : cSystemValues )
            if ( name == parameter.semantic )
                parameter.systemValue = value;
        parameter.type = type.getBasicType() == EbtInt ? D3D_REGISTER_COMPONENT_SINT32
                         : type.isFloatingDomain()     ? D3D_REGISTER_COMPONENT_FLOAT32
                                                       : D3D_REGISTER_COMPONENT_UINT32;
        parameter.components = unsigned( type.isMatrix() ? type.getMatrixRows() : type.getVectorSize() );

        // The rows of a matrix take one index each, and so do the elements of an array, which come one by one.
        if ( symbol->getName().ends_with( ']' ) && !symbol->getName().ends_with( "[0]" ) && !list.empty() &&
             list.back().rows.back().semantic == parameter.semantic )
            parameter.index = list.back().rows.back().index + 1;
        Passed& passed = list.emplace_back( symbol );
        for ( int row = 0; row < std::max( type.getMatrixCols(), 1 ); ++row, ++parameter.index )
            passed.rows.push_back( parameter );
    }
    return list;
}

void AnalyseParameters( const TIntermediate& tree, Shader& shader )
{
    for ( const Passed& passed : ListParameters( tree ) )
    {
        auto& parameters =
            passed.symbol->getType().getQualifier().isPipeInput() ? shader.inputs : shader.outputs;
        parameters.insert( parameters.end(), passed.rows.begin(), passed.rows.end() );
    }
}

} // namespace Hlsl

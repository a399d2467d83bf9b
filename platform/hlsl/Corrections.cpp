#include <platform/hlsl/Corrections.h>

#include <algorithm>
#include <cctype>
#include <set>
#include <string_view>

#include <glslang/Include/InfoSink.h>
#include <glslang/MachineIndependent/localintermediate.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

constexpr std::string_view cAnySize = "TYPE"; ///< stands for float and all vectors of such

constexpr std::pair<std::string_view, std::string_view> cFunctions[] = {
    { "fmod", "TYPE fmod( TYPE x, TYPE y ) "
              "{ TYPE rest = frac( abs( x / y ) ) * abs( y ); return x < 0 ? -rest : rest; }" },
    { "ldexp", "TYPE ldexp( TYPE x, TYPE exponent ) { return x * exp2( exponent ); }" },
    { "lit", "float4 lit( float l, float h, float m ) "
             "{ return float4( 1, max( l, 0 ), l < 0 || h < 0 ? 0 : pow( h, m ), 1 ); }" } };

bool IsWordPart( unsigned char character )
{
    return std::isalnum( character ) || character == '_';
}

/// Whether a text calls a function, and does not define it: there a type stands before the name.
bool CallsForeign( std::string_view text, std::string_view name )
{
    constexpr std::string_view cBlanks = " \t\r\n";
    bool calls = false;
    for ( std::size_t at = 0; ( at = text.find( name, at ) ) != text.npos; at += name.size() )
    {
        const std::size_t after = text.find_first_not_of( cBlanks, at + name.size() );
        if ( ( at > 0 && IsWordPart( text[at - 1] ) ) || after == text.npos || text[after] != '(' )
            continue;
        const std::string_view before =
            text.substr( 0, at == 0 ? 0 : text.find_last_not_of( cBlanks, at - 1 ) + 1 );
        if ( !before.empty() && IsWordPart( before.back() ) && !before.ends_with( "return" ) &&
             !before.ends_with( "else" ) )
            return false;
        calls = true;
    }
    return calls;
}

std::string ForAllSizes( std::string_view function )
{
    std::string all;
    for ( const std::string_view type : { "float", "float2", "float3", "float4" } )
    {
        std::string one( function );
        for ( std::size_t at = 0; ( at = one.find( cAnySize ) ) != one.npos; )
            one.replace( at, cAnySize.size(), type );
        all += one + '\n';
        if ( one == function )
            break;
    }
    return all;
}

class Corrector : public TIntermTraverser
{
public:
    explicit Corrector( TIntermediate& tree )
        : m_tree( tree )
    {
    }

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        // A parameter is one, whether it is called uniform or not.
        if ( node->getOp() == EOpParameters )
            for ( TIntermNode* parameter : node->getSequence() )
                if ( const TIntermSymbol* symbol = parameter->getAsSymbolNode();
                     symbol && symbol->getType().getQualifier().storage == EvqUniform )
                    m_parameters.insert( symbol->getId() );
        std::ranges::replace( node->getQualifierList(), EvqUniform, EvqIn ); // those of a call
        if ( node->getOp() == EOpFunction && node->getName() == m_tree.getEntryPointMangledName().c_str() &&
             m_tree.getStage() == EShLangVertex )
            SizePoints( node->getSequence().back()->getAsAggregate()->getSequence(), 0 );
        if ( node->getOp() == EOpSequence )
            for ( std::size_t index = node->getSequence().size(); index-- > 0; )
                if ( const TIntermAggregate* emits = node->getSequence()[index]->getAsAggregate();
                     emits && emits->getOp() == EOpEmitVertex && m_tree.getOutputPrimitive() == ElgPoints )
                    SizePoints( node->getSequence(), index );
        return true;
    }

    bool visitBinary( TVisit, TIntermBinary* node ) override
    {
        // The operator is told from mul() by its place behind its left side.
        const auto getPlace = []( const TIntermNode* place )
        { return std::pair( place->getLoc().line, place->getLoc().column ); };
        if ( node->getOp() == EOpMatrixTimesMatrix && getPlace( node->getLeft() ) < getPlace( node ) )
            node->setOp( EOpMul );
        if ( node->getOp() == EOpMatrixTimesMatrixAssign )
            node->setOp( EOpMulAssign );
        if ( TIntermUnary* length = node->getRight()->getAsUnaryNode();
             node->getOp() == EOpAssign && length && length->getOp() == EOpArrayLength )
            node->setRight( CorrectLength( length ) );
        return true;
    }

    void visitSymbol( TIntermSymbol* symbol ) override
    {
        if ( m_parameters.contains( symbol->getId() ) )
            symbol->getWritableType().getQualifier().storage = EvqIn;
    }

    /// Vulkan's points are as large as a program says, and those of Direct3D are one pixel.
    void SizePoints( TIntermSequence& statements, std::size_t place )
    {
        if ( !m_pointSize )
        {
            TType type( EbtFloat, EvqVaryingOut );
            type.getQualifier().builtIn = EbvPointSize;
            m_pointSize = new TIntermSymbol( cPointSizeId, "pointSize", type );
            m_tree.findLinkerObjects()->getSequence().push_back( m_pointSize );
        }
        TConstUnionArray one( 1 );
        one[0].setDConst( 1 );
        auto* size = new TIntermBinary( EOpAssign );
        size->setLeft( m_pointSize );
        size->setRight( new TIntermConstantUnion( one, TType( EbtFloat, EvqConst ) ) );
        size->setType( TType( EbtFloat ) );
        statements.insert( statements.begin() + std::ptrdiff_t( place ), size );
    }

    /// The reader counts a buffer's elements, also where they are the words of plain bytes, and takes the number for what
    /// it is assigned to.
    static TIntermTyped* CorrectLength( TIntermUnary* length )
    {
        const TType wanted( length->getType().getBasicType() );
        const TIntermBinary* elements = length->getOperand()->getAsBinaryNode();
        const TBuiltInVariable kind =
            elements ? elements->getLeft()->getType().getQualifier().declaredBuiltIn : EbvNone;
        length->setType( TType( EbtUint ) );
        TIntermTyped* result = length;
        if ( kind == EbvByteAddressBuffer || kind == EbvRWByteAddressBuffer )
        {
            TConstUnionArray wordSize( 1 );
            wordSize[0].setUConst( sizeof( std::uint32_t ) );
            auto* bytes = new TIntermBinary( EOpMul );
            bytes->setLeft( length );
            bytes->setRight( new TIntermConstantUnion( wordSize, TType( EbtUint, EvqConst ) ) );
            bytes->setType( TType( EbtUint ) );
            result = bytes;
        }
        if ( wanted.getBasicType() == EbtUint )
            return result;
        auto* converted =
            new TIntermUnary( wanted.getBasicType() == EbtInt ? EOpConvUintToInt : EOpConvUintToFloat );
        converted->setOperand( result );
        converted->setType( wanted );
        return converted;
    }

    static constexpr long long cPointSizeId = 1LL << 40; ///< far beyond those of the reader

    TIntermediate& m_tree;
    std::set<long long> m_parameters;
    TIntermSymbol* m_pointSize = nullptr;
};

/// The reader counts a call with which a global variable begins for the function before it. So it takes a function for
/// its own caller, or leaves it out.
class Calls : public TIntermTraverser
{
public:
    explicit Calls( TIntermediate& tree )
        : m_tree( tree )
        , m_entryPoint( tree.getEntryPointMangledName().c_str() )
        , m_caller( m_entryPoint )
    {
        struct Graph : TIntermediate
        {
            static void Clear( TIntermediate& tree ) { ( tree.*&Graph::callGraph ).clear(); }
        };

        Graph::Clear( tree );
    }

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        if ( node->getOp() == EOpFunction )
        {
            m_caller = node->getName();
            for ( TIntermNode* part : node->getSequence() )
                part->traverse( this );
            m_caller = m_entryPoint;
            return false;
        }
        if ( node->getOp() == EOpFunctionCall )
            m_tree.addToCallGraph( m_log, m_caller, node->getName() );
        return true;
    }

    TIntermediate& m_tree;
    const TString m_entryPoint;
    TString m_caller;
    TInfoSink m_log;
};

} // namespace

std::string GetPrelude( const std::string& text )
{
    std::string prelude;
    for ( const auto& [name, function] : cFunctions )
        if ( CallsForeign( text, name ) )
            prelude += ForAllSizes( function );
    return prelude;
}

void CorrectCalls( TIntermediate& tree )
{
    Calls calls( tree );
    tree.getTreeRoot()->traverse( &calls );
}

void Correct( TIntermediate& tree )
{
    Corrector corrector( tree );
    tree.getTreeRoot()->traverse( &corrector );
}

} // namespace Hlsl

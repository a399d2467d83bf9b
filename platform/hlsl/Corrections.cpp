#include <platform/hlsl/Corrections.h>

#include <algorithm>
#include <map>
#include <set>
#include <string_view>

#include <glslang/Include/InfoSink.h>

#include <platform/hlsl/StageValues.h>
#include <platform/hlsl/TreeNodes.h>
#include <platform/hlsl/Wording.h>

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

    void Run()
    {
        m_tree.getTreeRoot()->traverse( this );
        ClearStatics();
    }

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        if ( node->getOp() == EOpParameters || node->getOp() == EOpFunctionCall )
            DropCounters( node );
        // A parameter is one, whether it is called uniform or not.
        if ( node->getOp() == EOpParameters )
            for ( TIntermNode* parameter : node->getSequence() )
                if ( const TIntermSymbol* symbol = parameter->getAsSymbolNode();
                     symbol && symbol->getType().getQualifier().storage == EvqUniform )
                    m_parameters.insert( symbol->getId() );
        std::ranges::replace( node->getQualifierList(), EvqUniform, EvqIn ); // those of a call
        if ( node->getOp() == EOpFunctionCall )
            CorrectCall( node );
        if ( node->getOp() >= EOpAtomicAdd && node->getOp() <= EOpAtomicCompSwap )
            CorrectAtomic( node );
        // The reader gives a comparison without offsets the value twice, where the second means something else.
        if ( node->getOp() == EOpTextureGather &&
             node->getSequence()[0]->getAsTyped()->getType().getSampler().isShadow() )
            node->getSequence().resize( 3 );
        if ( node->getOp() == EOpFma && !node->isFloatingDomain() )
            CorrectSum( node );
        if ( node->getOp() == EOpTextureQueryLod ) // gives two, of which the reader takes one
            node->setType( TType( EbtFloat, EvqTemporary, 2 ) );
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

    bool visitUnary( TVisit, TIntermUnary* node ) override
    {
        // The card knows any() and all() of vectors alone. Of a single value they are that value.
        if ( ( node->getOp() == EOpAny || node->getOp() == EOpAll ) && node->getOperand()->isScalar() )
        {
            auto* opposite = new TIntermUnary( EOpLogicalNot );
            opposite->setOperand( node->getOperand() );
            opposite->setType( node->getType() );
            node->setOp( EOpLogicalNot );
            node->setOperand( opposite );
        }
        return true;
    }

    bool visitBinary( TVisit, TIntermBinary* node ) override
    {
        // The operator is told from mul() by its place behind its left side, which may have the same place.
        const auto getPlace = []( const TIntermNode* place )
        { return std::pair( place->getLoc().line, place->getLoc().column ); };
        if ( node->getOp() == EOpMatrixTimesMatrix && getPlace( node->getLeft() ) <= getPlace( node ) )
            node->setOp( EOpMul );
        if ( node->getOp() == EOpMatrixTimesMatrixAssign )
            node->setOp( EOpMulAssign );
        if ( TIntermUnary* length = node->getRight()->getAsUnaryNode();
             node->getOp() == EOpAssign && length && length->getOp() == EOpArrayLength )
            node->setRight( CorrectLength( length ) );
        if ( node->getOp() == EOpMatrixSwizzle )
            CorrectMatrixSwizzle( node );
        return true;
    }

    void visitSymbol( TIntermSymbol* symbol ) override
    {
        if ( m_parameters.contains( symbol->getId() ) )
            symbol->getWritableType().getQualifier().storage = EvqIn;
        if ( symbol->getQualifier().storage == EvqGlobal && !symbol->getType().containsOpaque() )
            m_statics[symbol->getId()] = symbol;
    }

    /// Static variables are 0 where they begin with nothing else.
    void ClearStatics()
    {
        TIntermSequence& globals = m_tree.getTreeRoot()->getAsAggregate()->getSequence();
        for ( TIntermNode* global : globals )
            if ( TIntermAggregate* beginnings = global->getAsAggregate();
                 beginnings && beginnings->getOp() == EOpSequence )
                for ( TIntermNode* beginning : beginnings->getSequence() )
                    if ( TIntermBinary* assignment = beginning->getAsBinaryNode();
                         assignment && assignment->getLeft()->getAsSymbolNode() )
                        m_statics.erase( assignment->getLeft()->getAsSymbolNode()->getId() );
        auto* cleared = new TIntermAggregate( EOpSequence );
        for ( const auto& [id, symbol] : m_statics )
        {
            const TType& type = symbol->getType();
            TConstUnionArray zeros( type.computeNumComponents() );
            for ( int index = 0; index < zeros.size(); ++index )
                zeros[index].setDConst( 0 ); // that of all types
            auto* value = new TIntermConstantUnion( zeros, type );
            value->getWritableType().getQualifier().storage = EvqConst;
            cleared->getSequence().push_back( MakeBinary( EOpAssign, symbol, value, type ) );
        }
        if ( !m_statics.empty() )
            globals.insert( globals.begin(), cleared );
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
        auto* size = new TIntermConstantUnion( one, TType( EbtFloat, EvqConst ) );
        statements.insert( statements.begin() + std::ptrdiff_t( place ),
            MakeBinary( EOpAssign, m_pointSize, size, TType( EbtFloat ) ) );
    }

    /// With each buffer goes the number of what was appended to it, for which there is no place.
    static void DropCounters( TIntermAggregate* node )
    {
        for ( std::size_t index = node->getSequence().size(); index-- > 0; )
            if ( const TIntermSymbol* symbol = node->getSequence()[index]->getAsSymbolNode();
                 symbol && symbol->getName().ends_with( "@count" ) )
            {
                node->getSequence().erase( node->getSequence().begin() + std::ptrdiff_t( index ) );
                if ( node->getOp() == EOpFunctionCall )
                    node->getQualifierList().erase(
                        node->getQualifierList().begin() + std::ptrdiff_t( index ) );
            }
    }

    /// A function changes a variable of another type, as in `int x; Add( x )` with `inout float`. The reader hands over
    /// a converted copy, which nothing can change. Nor can a method change what a function has returned, as in
    /// `Make( x ).Get()`.
    void CorrectCall( TIntermAggregate* node )
    {
        TIntermSequence before, after;
        for ( std::size_t index = 0; index < node->getQualifierList().size(); ++index )
        {
            TIntermNode*& argument = node->getSequence()[index];
            const TStorageQualifier kind = node->getQualifierList()[index];
            TIntermUnary* conversion = kind == EvqInOut ? argument->getAsUnaryNode() : nullptr;
            const bool isResult =
                kind == EvqTemporary && !argument->getAsSymbolNode() && !argument->getAsBinaryNode();
            if ( !conversion && !isResult )
                continue;
            const Kept copy( argument->getAsTyped() );
            argument = copy.variable;
            before.push_back( copy.assignment );
            if ( !conversion )
                continue;
            const TType& type = conversion->getOperand()->getType();
            after.push_back( MakeBinary( EOpAssign, conversion->getOperand(),
                m_tree.addConversion( EOpAssign, type, copy.variable ), type ) );
        }
        if ( before.empty() )
            return;
        auto* call = new TIntermAggregate( EOpFunctionCall );
        call->setName( node->getName() );
        call->setUserDefined();
        call->setType( node->getType() );
        call->getQualifierList() = node->getQualifierList();
        call->getSequence() = node->getSequence();
        before.push_back( call );
        if ( node->getBasicType() != EbtVoid )
        {
            const Kept result( call );
            before.back() = result.assignment;
            after.push_back( result.variable );
        }
        // The node stays in its place, and gives what the function does.
        node->setOperator( EOpComma );
        node->getSequence() = std::move( before );
        node->getSequence().insert( node->getSequence().end(), after.begin(), after.end() );
    }

    /// The card has mad() for fractions alone.
    static void CorrectSum( TIntermAggregate* node )
    {
        const auto getPart = [node]( std::size_t index ) { return node->getSequence()[index]->getAsTyped(); };
        TIntermTyped* product = MakeBinary( EOpMul, getPart( 0 ), getPart( 1 ), node->getType() );
        TIntermTyped* sum = MakeBinary( EOpAdd, product, getPart( 2 ), node->getType() );
        // The node stays in its place, and gives that.
        node->setOperator( EOpComma );
        node->getSequence().assign( { sum } );
    }

    /// The reader leaves what goes into plain bytes as it is, also where it is no uint.
    void CorrectAtomic( TIntermAggregate* node )
    {
        const TType type( node->getSequence()[0]->getAsTyped()->getBasicType() );
        node->setType( type );
        for ( std::size_t index = 1; index < node->getSequence().size(); ++index )
            node->getSequence()[index] =
                m_tree.addConversion( EOpAssign, type, node->getSequence()[index]->getAsTyped() );
    }

    /// Elements that are picked from a matrix, as in `world._41_42_43`, have no translation of their own.
    void CorrectMatrixSwizzle( TIntermBinary* node )
    {
        const TIntermSequence& places = node->getRight()->getAsAggregate()->getSequence();
        const Kept matrix( node->getLeft() );
        auto* elements = new TIntermAggregate( m_tree.mapTypeToConstructorOp( node->getType() ) );
        auto* order = new TIntermAggregate( EOpSequence );
        for ( std::size_t index = 0; index < places.size(); index += 2 )
        {
            TIntermTyped* row = MakeElement( matrix.variable, places[index]->getAsTyped() );
            elements->getSequence().push_back( MakeElement( row, places[index + 1]->getAsTyped() ) );
            order->getSequence().push_back( MakeNumber( int( index / 2 ), EbtInt ) );
        }
        elements->setType( node->getType() );
        auto* vector = new TIntermAggregate( EOpComma );
        vector->getSequence().assign( { matrix.assignment, elements } );
        vector->setType( node->getType() );
        // The node stays in its place, and gives all of these.
        node->setOp( EOpVectorSwizzle );
        node->setLeft( vector );
        node->setRight( order );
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
            result = MakeBinary(
                EOpMul, length, MakeNumber( sizeof( std::uint32_t ), EbtUint ), TType( EbtUint ) );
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
    std::map<long long, TIntermSymbol*> m_statics; ///< that begin with nothing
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
    Corrector( tree ).Run();
    ConvertStageValues( tree );
}

} // namespace Hlsl

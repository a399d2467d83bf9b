#include <platform/hlsl/StageValues.h>

#include <platform/hlsl/TreeNodes.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

/// What goes in or out is only ever assigned, as a whole or element by element.
class Converter : public TIntermTraverser
{
public:
    explicit Converter( TIntermediate& tree )
        : m_tree( tree )
    {
    }

private:
    bool visitBinary( TVisit, TIntermBinary* node ) override
    {
        if ( node->getOp() != EOpAssign || node->getType().isStruct() || node->isArray() )
            return true;
        SetType( node->getLeft() );
        const TIntermSymbol* given = SetType( node->getRight() );
        if ( node->getLeft()->getBasicType() == node->getRight()->getBasicType() )
            return true;
        TType type;
        type.shallowCopy( node->getLeft()->getType() );
        type.getQualifier().clear();
        node->setRight( m_tree.addConversion( EOpAssign, type, node->getRight() ) );
        if ( given && given->getQualifier().builtIn == EbvFace && type.isIntegerDomain() ) // all bits are set
        {
            auto* number = new TIntermUnary( EOpNegative );
            number->setOperand( node->getRight() );
            number->setType( type );
            node->setRight( number );
        }
        return true;
    }

    void visitSymbol( TIntermSymbol* symbol ) override
    {
        SetType( symbol );
        // Whole numbers are not blended. The reader forgets it where they are in a struct in a struct.
        const TBasicType type = symbol->getBasicType();
        if ( m_tree.getStage() == EShLangFragment && symbol->getQualifier().isPipeInput() &&
             ( type == EbtInt || type == EbtUint ) )
            symbol->getWritableType().getQualifier().flat = true;
    }

    /// Tells a value that goes in or out, or an element of it, its type. Answers what it belongs to, if it is one.
    static const TIntermSymbol* SetType( TIntermTyped* value )
    {
        const TIntermBinary* element = value->getAsBinaryNode();
        const bool isElement =
            element && ( element->getOp() == EOpIndexDirect || element->getOp() == EOpIndexIndirect );
        const TIntermSymbol* whole = isElement ? SetType( element->getLeft() ) : value->getAsSymbolNode();
        if ( !whole || !( whole->getQualifier().isPipeInput() || whole->getQualifier().isPipeOutput() ) )
            return nullptr;
        const TBuiltInVariable kind = whole->getQualifier().builtIn;
        if ( kind == EbvFace )
            value->getWritableType().setBasicType( EbtBool );
        else if ( kind == EbvNone && value->getBasicType() == EbtBool )
            value->getWritableType().setBasicType( EbtUint );
        return whole;
    }

    TIntermediate& m_tree;
};

} // namespace

void ConvertStageValues( TIntermediate& tree )
{
    Converter converter( tree );
    tree.getTreeRoot()->traverse( &converter );
}

} // namespace Hlsl

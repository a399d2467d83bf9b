#include <platform/hlsl/TextureArrays.h>

#include <platform/hlsl/TreeNodes.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

bool IsVariableAccess( const TIntermBinary& node )
{
    return node.getOp() == EOpIndexIndirect && node.getBasicType() == EbtSampler;
}

class Finder : public TIntermTraverser
{
public:
    const TIntermBinary* found = nullptr;

private:
    bool visitBinary( TVisit, TIntermBinary* node ) override
    {
        if ( !found && IsVariableAccess( *node ) )
            found = node;
        return true;
    }
};

class Brancher : public TIntermTraverser
{
public:
    bool hasBranched = false;

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        const TIntermBinary* access = node->isTexture() || node->isImage() ? FindAccess( *node ) : nullptr;
        if ( !access )
            return true;
        const int count = access->getLeft()->getType().getOuterArraySize();
        const Kept index( access->getRight() );
        TIntermTyped* chosen = Fix( *node, *access, count - 1 );
        for ( int element = count - 2; element >= 0; --element )
        {
            auto* isIt = MakeBinary( EOpEqual, index.variable,
                MakeNumber( element, index.variable->getBasicType() ), TType( EbtBool ) );
            chosen = new TIntermSelection( isIt, Fix( *node, *access, element ), chosen, node->getType() );
        }
        // The node stays in its place, and gives what was chosen.
        node->setOperator( EOpComma );
        node->getSequence().assign( { index.assignment, chosen } );
        return hasBranched = true;
    }

    static const TIntermBinary* FindAccess( const TIntermAggregate& node )
    {
        for ( TIntermNode* part : node.getSequence() )
            if ( const TIntermBinary* access = part->getAsBinaryNode();
                 access && IsVariableAccess( *access ) )
                return access;
            else if ( part->getAsAggregate() &&
                      part->getAsAggregate()->getOp() == EOpConstructTextureSampler )
                return FindAccess( *part->getAsAggregate() );
        return nullptr;
    }

    /// A copy that takes that element, also where the same variable takes something else.
    static TIntermTyped* Fix( const TIntermAggregate& node, const TIntermBinary& access, int element )
    {
        auto* copy = new TIntermAggregate( node.getOp() );
        copy->setType( node.getType() );
        copy->setLoc( node.getLoc() );
        for ( TIntermNode* part : node.getSequence() )
        {
            const TIntermBinary* other = part->getAsBinaryNode();
            if ( part->getAsAggregate() && part->getAsAggregate()->getOp() == EOpConstructTextureSampler )
                part = Fix( *part->getAsAggregate(), access, element );
            else if ( other && IsVariableAccess( *other ) &&
                      IsSame( *other->getRight(), *access.getRight() ) )
                part = MakeElement( other->getLeft(), MakeNumber( element, EbtInt ) );
            copy->getSequence().push_back( part );
        }
        return copy;
    }

    static bool IsSame( const TIntermTyped& one, const TIntermTyped& other )
    {
        const TIntermSymbol* symbol = one.getAsSymbolNode();
        return &one == &other ||
               ( symbol && other.getAsSymbolNode() && symbol->getId() == other.getAsSymbolNode()->getId() );
    }
};

} // namespace

const TIntermBinary* FindVariableAccess( const TIntermediate& tree )
{
    Finder finder;
    tree.getTreeRoot()->traverse( &finder );
    return finder.found;
}

bool BranchByElement( TIntermediate& tree )
{
    Brancher brancher;
    tree.getTreeRoot()->traverse( &brancher );
    return brancher.hasBranched;
}

} // namespace Hlsl

#include <platform/hlsl/TextureVariants.h>

#include <map>
#include <set>

#include <glslang/MachineIndependent/localintermediate.h>

#include <platform/hlsl/Instructions.h>

namespace Hlsl
{
namespace
{

using namespace glslang;

/// Or something that has some.
bool IsTexture( const TIntermSymbol* symbol )
{
    return symbol && symbol->getType().containsOpaque() &&
           !( symbol->getBasicType() == EbtSampler && symbol->getType().getSampler().isPureSampler() );
}

/// Goes through a function in the order of its text. What is read there and has got no value so far is a second
/// declaration, and becomes the last texture of that name which has one.
class Unifier : public TIntermTraverser
{
public:
    void Add( const TIntermSymbol* symbol )
    {
        if ( IsTexture( symbol ) && m_ids.insert( symbol->getId() ).second )
            m_names[symbol->getName()] = symbol->getId();
    }

private:
    bool visitAggregate( TVisit, TIntermAggregate* node ) override
    {
        if ( node->getOp() == EOpParameters )
            for ( const TIntermNode* parameter : node->getSequence() )
                Add( parameter->getAsSymbolNode() );
        return true;
    }

    bool visitBinary( TVisit, TIntermBinary* node ) override
    {
        if ( node->getOp() != EOpAssign )
            return true;
        const TIntermTyped* whole = node->getLeft();
        while ( const TIntermBinary* part = whole->getAsBinaryNode() )
            whole = part->getLeft();
        Add( whole->getAsSymbolNode() );
        return true;
    }

    void visitSymbol( TIntermSymbol* symbol ) override
    {
        const auto given = m_names.find( symbol->getName() );
        if ( given != m_names.end() && IsTexture( symbol ) && !m_ids.contains( symbol->getId() ) )
            symbol->switchId( given->second );
    }

    std::set<long long> m_ids;
    std::map<TString, long long> m_names;
};

} // namespace

void UnifyTextures( TIntermediate& tree )
{
    Unifier globals;
    std::erase_if( tree.findLinkerObjects()->getSequence(),
        [&]( TIntermNode* node )
        {
            const TIntermSymbol* symbol = node->getAsSymbolNode();
            if ( !IsTexture( symbol ) )
                return false;
            if ( !symbol->getQualifier().isUniformOrBuffer() )
                return true;
            globals.Add( symbol );
            return false;
        } );
    for ( TIntermNode* node : tree.getTreeRoot()->getAsAggregate()->getSequence() )
        if ( TIntermAggregate* function = node->getAsAggregate();
             function && function->getOp() == EOpFunction )
        {
            Unifier unifier = globals;
            function->traverse( &unifier );
        }
}

void UnifyTextureTypes( std::vector<std::uint32_t>& words )
{
    constexpr std::size_t cDepth = 4;
    ForEachInstruction( words,
        []( spv::Op operation, std::span<std::uint32_t> parts )
        {
            if ( operation == spv::OpTypeImage )
                parts[cDepth] = 2; // as the program likes
        } );
}

} // namespace Hlsl

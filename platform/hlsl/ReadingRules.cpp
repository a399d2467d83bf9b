#include <glslang/MachineIndependent/localintermediate.h>

// The reader works some things out while it reads, by the rules of another language, and nothing is left of them to set
// right afterwards. So the linker leads its calls of two functions here, as this module's CMakeLists.txt says.
namespace Hlsl
{

using namespace glslang;

TIntermTyped* Fold( const TIntermConstantUnion&, TOperator, const TIntermTyped* ) asm( "__wrap_" FOLD );
decltype( Fold ) ReaderFold asm( "__real_" FOLD );

TIntermTyped* AddAssign( TIntermediate&, TOperator, TIntermTyped*, TIntermTyped*, const TSourceLoc& ) asm(
    "__wrap_" ADD_ASSIGN );
decltype( AddAssign ) ReaderAddAssign asm( "__real_" ADD_ASSIGN );

/// Makes one constant of two. Null leaves them to the card.
TIntermTyped* Fold( const TIntermConstantUnion& left, TOperator operation, const TIntermTyped* right )
{
    switch ( operation )
    {
    case EOpLessThan:
    case EOpGreaterThan:
    case EOpLessThanEqual:
    case EOpGreaterThanEqual:
        return left.isScalar() ? ReaderFold( left, operation, right ) : nullptr;
    case EOpMod:
        return left.isFloatingDomain() ? nullptr : ReaderFold( left, operation, right );
    case EOpMatrixTimesMatrix: // may be meant element by element
        return nullptr;
    default:
        return ReaderFold( left, operation, right );
    }
}

/// With a whole `count`, `count *= 0.5` works with fractions, and only the result is whole again.
TIntermTyped* AddAssign( TIntermediate& tree, TOperator operation, TIntermTyped* left, TIntermTyped* right,
    const TSourceLoc& place )
{
    constexpr std::pair<TOperator, TOperator> cOperators[] = { { EOpAddAssign, EOpAdd },
        { EOpSubAssign, EOpSub }, { EOpMulAssign, EOpMul }, { EOpDivAssign, EOpDiv },
        { EOpModAssign, EOpMod } };
    for ( const auto& [assigning, plain] : cOperators )
        if ( operation == assigning && left->getType().isIntegerDomain() && right->isFloatingDomain() )
            return ReaderAddAssign(
                tree, EOpAssign, left, tree.addBinaryMath( plain, left, right, place ), place );
    return ReaderAddAssign( tree, operation, left, right, place );
}

} // namespace Hlsl

#include <glslang/MachineIndependent/localintermediate.h>

// The reader works some things out while it reads, by the rules of another language, and nothing is left of them to set
// right afterwards. So the linker leads its calls of some functions here, as this module's CMakeLists.txt says.
namespace Hlsl
{

using namespace glslang;

TIntermTyped* Fold( const TIntermConstantUnion&, TOperator, const TIntermTyped* ) asm( "__wrap_" FOLD );
decltype( Fold ) ReaderFold asm( "__real_" FOLD );

TIntermTyped* FoldOne( const TIntermConstantUnion&, TOperator, const TType& ) asm( "__wrap_" FOLD_ONE );
decltype( FoldOne ) ReaderFoldOne asm( "__real_" FOLD_ONE );

TIntermTyped* FoldCall( TIntermediate&, TIntermAggregate* ) asm( "__wrap_" FOLD_CALL );
decltype( FoldCall ) ReaderFoldCall asm( "__real_" FOLD_CALL );

TIntermTyped* AddUnary( TIntermediate&, TOperator, TIntermTyped*, const TSourceLoc& ) asm(
    "__wrap_" ADD_UNARY );
decltype( AddUnary ) ReaderAddUnary asm( "__real_" ADD_UNARY );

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

/// Makes one constant of another.
TIntermTyped* FoldOne( const TIntermConstantUnion& value, TOperator operation, const TType& type )
{
    // Taken for bools, whatever they are.
    return operation == EOpAny || operation == EOpAll ? nullptr : ReaderFoldOne( value, operation, type );
}

/// Makes a constant of a function or a constructor if it is given nothing else. Otherwise the call stays.
TIntermTyped* FoldCall( TIntermediate& tree, TIntermAggregate* call )
{
    if ( call->getOp() == EOpDot && !call->getSequence()[0]->getAsTyped()->isFloatingDomain() )
        return call; // taken for fractions
    if ( call->isConstructor() && !call->getType().isStruct() )
        for ( TIntermNode*& part : call->getSequence() )
            if ( TIntermConstantUnion* number = part->getAsConstantUnion() )
            {
                TType type;
                type.shallowCopy( number->getType() );
                type.setBasicType( call->getBasicType() );
                part = tree.addConversion( EOpAssign, type, number );
            }
    return ReaderFoldCall( tree, call );
}

/// A minus makes a number of a bool, as in `-( x > 0 )`.
TIntermTyped* AddUnary(
    TIntermediate& tree, TOperator operation, TIntermTyped* value, const TSourceLoc& place )
{
    if ( operation == EOpNegative && value->getBasicType() == EbtBool )
        value = tree.addConversion( EOpAssign, TType( EbtInt, EvqTemporary, value->getVectorSize() ), value );
    return ReaderAddUnary( tree, operation, value, place );
}

/// With a whole `count`, `count *= 0.5` works with fractions, and only the result is whole again. So it is with bools
/// and whole numbers.
TIntermTyped* AddAssign( TIntermediate& tree, TOperator operation, TIntermTyped* left, TIntermTyped* right,
    const TSourceLoc& place )
{
    constexpr std::pair<TOperator, TOperator> cOperators[] = { { EOpAddAssign, EOpAdd },
        { EOpSubAssign, EOpSub }, { EOpMulAssign, EOpMul }, { EOpDivAssign, EOpDiv },
        { EOpModAssign, EOpMod }, { EOpAndAssign, EOpAnd }, { EOpInclusiveOrAssign, EOpInclusiveOr },
        { EOpExclusiveOrAssign, EOpExclusiveOr } };
    const bool isChanged =
        left->getBasicType() == EbtBool || ( left->getType().isIntegerDomain() && right->isFloatingDomain() );
    for ( const auto& [assigning, plain] : cOperators )
        if ( operation == assigning && isChanged )
            return ReaderAddAssign(
                tree, EOpAssign, left, tree.addBinaryMath( plain, left, right, place ), place );
    return ReaderAddAssign( tree, operation, left, right, place );
}

} // namespace Hlsl

#pragma once

#include <glslang/MachineIndependent/localintermediate.h>

/// New parts for a tree that has been read.
namespace Hlsl
{

inline glslang::TIntermTyped* MakeNumber( int number, glslang::TBasicType type )
{
    glslang::TConstUnionArray value( 1 );
    if ( type == glslang::EbtUint )
        value[0].setUConst( unsigned( number ) );
    else
        value[0].setIConst( number );
    return new glslang::TIntermConstantUnion( value, glslang::TType( type, glslang::EvqConst ) );
}

inline glslang::TIntermBinary* MakeBinary( glslang::TOperator operation, glslang::TIntermTyped* left,
    glslang::TIntermTyped* right, const glslang::TType& type )
{
    auto* node = new glslang::TIntermBinary( operation );
    node->setLeft( left );
    node->setRight( right );
    node->setType( type );
    return node;
}

/// An element of an array, a matrix or a vector.
inline glslang::TIntermBinary* MakeElement( glslang::TIntermTyped* whole, glslang::TIntermTyped* index )
{
    return MakeBinary( glslang::EOpIndexDirect, whole, index, glslang::TType( whole->getType(), 0 ) );
}

/// A variable that keeps a value which is needed several times:
///
///     const Kept index( access.getRight() );
///     sequence = { index.assignment, UseTwice( index.variable, index.variable ) };
struct Kept
{
    explicit Kept( glslang::TIntermTyped* value )
    {
        glslang::TType type;
        type.shallowCopy( value->getType() );
        type.getQualifier().clear();
        variable = new glslang::TIntermSymbol( reinterpret_cast<long long>( value ), "kept", type );
        assignment = MakeBinary( glslang::EOpAssign, variable, value, type );
    }

    glslang::TIntermSymbol* variable;
    glslang::TIntermBinary* assignment;
};

} // namespace Hlsl

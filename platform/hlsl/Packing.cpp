#include <platform/hlsl/Analysis.h>

#include <glslang/Include/Types.h>

namespace Hlsl
{
namespace
{

constexpr unsigned cRegisterSize = 16;

unsigned RoundUp( unsigned size )
{
    return ( size + cRegisterSize - 1 ) / cRegisterSize * cRegisterSize;
}

D3D_SHADER_VARIABLE_TYPE GetScalarType( glslang::TBasicType type )
{
    switch ( type )
    {
    case glslang::EbtBool:
        return D3D_SVT_BOOL;
    case glslang::EbtInt:
        return D3D_SVT_INT;
    case glslang::EbtUint:
        return D3D_SVT_UINT;
    case glslang::EbtDouble:
        return D3D_SVT_DOUBLE;
    default:
        return D3D_SVT_FLOAT;
    }
}

Variable Describe( const glslang::TType& type, bool rowMajor );

/// Structures, arrays and matrices begin a register; the rest does so only where it would cross into the next.
void PackMembers( const glslang::TType& type, bool rowMajor, Variable& whole )
{
    whole.kind = D3D_SVC_STRUCT;
    for ( const glslang::TTypeLoc& field : *type.getStruct() )
    {
        Variable member = Describe( *field.type, rowMajor );
        member.name = field.type->getFieldName().c_str();
        const bool fits = !field.type->isStruct() && !field.type->isArray() &&
                          whole.size % cRegisterSize + member.size <= cRegisterSize &&
                          !field.type->isMatrix();
        const glslang::TQualifier& qualifier = field.type->getQualifier();
        member.offset = qualifier.hasOffset() ? unsigned( qualifier.layoutOffset )
                        : fits                ? whole.size
                                              : RoundUp( whole.size );
        whole.size = std::max( whole.size, member.offset + member.size );
        whole.members.push_back( std::move( member ) );
    }
}

/// The reader keeps matrices transposed: its columns are the rows of HLSL.
Variable Describe( const glslang::TType& type, bool rowMajor )
{
    if ( type.getQualifier().hasMatrix() )
        rowMajor = type.getQualifier().layoutMatrix == glslang::ElmColumnMajor;

    Variable variable;
    if ( type.isStruct() )
        PackMembers( type, rowMajor, variable );
    else
    {
        variable.type = GetScalarType( type.getBasicType() );
        variable.rows = unsigned( type.isMatrix() ? type.getMatrixCols() : 1 );
        variable.columns = unsigned( type.isMatrix() ? type.getMatrixRows() : type.getVectorSize() );
        variable.kind = type.isMatrix()   ? ( rowMajor ? D3D_SVC_MATRIX_ROWS : D3D_SVC_MATRIX_COLUMNS )
                        : type.isVector() ? D3D_SVC_VECTOR
                                          : D3D_SVC_SCALAR;
        const bool byColumns = variable.kind == D3D_SVC_MATRIX_COLUMNS;
        const unsigned registers = byColumns ? variable.columns : variable.rows;
        const unsigned components = byColumns ? variable.rows : variable.columns;
        variable.size =
            ( registers - 1 ) * cRegisterSize + components * ( variable.type == D3D_SVT_DOUBLE ? 8 : 4 );
    }
    if ( type.isSizedArray() )
    {
        variable.elements = unsigned( type.getCumulativeArraySize() );
        variable.size += ( variable.elements - 1 ) * RoundUp( variable.size );
    }
    return variable;
}

} // namespace

Variable PackConstants( const glslang::TType& block )
{
    Variable constants = Describe( block, false );
    constants.size = RoundUp( constants.size );
    return constants;
}

} // namespace Hlsl

#pragma once

#include <algorithm>
#include <cstring>

#include <vorl/base/IdString.h>
#include <vorl/base/Vector.h>
#include <vorl/math/Matrix4.h>

namespace Vorl
{

/// A constant of a program, as reflection tells it. Its values are 32 bits wide and counted element by element, and
/// row by row in each; where they lie follows HLSL: each element of an array and each column of a matrix (each row,
/// if rows are packed) begins a register.
struct ShaderConstant
{
    static constexpr std::uint32_t cValueSize = 4;
    static constexpr std::uint32_t cRegisterSize = 16;

    IdString name;
    std::uint32_t offset = 0;   ///< in the constant buffer, in bytes
    std::uint32_t rows = 1;     ///< more than one for matrices
    std::uint32_t columns = 1;  ///< the components of a vector
    std::uint32_t elements = 1; ///< more than one for arrays
    bool isInteger = false;
    bool isRowMajor = false;
    std::uint32_t index = 0; ///< by which "param_indexed" finds it

    std::uint32_t GetValuesPerElement() const { return rows * columns; }

    std::uint32_t GetValueCount() const { return GetValuesPerElement() * elements; }

    bool HasPackedColumns() const { return rows > 1 && !isRowMajor; }

    std::uint32_t GetElementStride() const { return ( HasPackedColumns() ? columns : rows ) * cRegisterSize; }

    /// Whether its values lie one behind the other.
    bool IsContiguous() const { return !HasPackedColumns() && ( columns == 4 || rows * elements == 1 ); }

    /// In the constant buffer.
    std::size_t GetValueOffset( std::size_t value ) const;
};

/// The constants that a program reads from its constant buffer.
class ConstantLayout
{
public:
    ConstantLayout() = default;

    /// A constant that reaches beyond the buffer is reported and left out.
    ConstantLayout( Vector<ShaderConstant> constants, std::uint32_t bufferSize );

    const Vector<ShaderConstant>& GetConstants() const { return m_constants; }

    /// In bytes; 0 without constants.
    std::uint32_t GetBufferSize() const { return m_bufferSize; }

    /// The bytes of all values, without what lies between them.
    std::size_t GetValueBytes() const { return m_valueBytes; }

    /// Null when there is none.
    const ShaderConstant* Find( StringHash name ) const;
    const ShaderConstant* FindByIndex( std::uint32_t index ) const;

private:
    Vector<ShaderConstant> m_constants;
    std::uint32_t m_bufferSize = 0;
    std::size_t m_valueBytes = 0;
};

/// Writes one constant into a constant buffer, and never more than the constant holds.
class ConstantWriter
{
public:
    ConstantWriter( void* buffer, const ShaderConstant& constant )
        : m_buffer( static_cast<std::byte*>( buffer ) )
        , m_constant( constant )
    {
    }

    const ShaderConstant& GetConstant() const { return m_constant; }

    /// Floats or integers, from the constant's value number `first` on.
    void WriteValues( const void* values, std::size_t count, std::size_t first = 0 ) const
    {
        if ( m_constant.IsContiguous() && first + count <= m_constant.GetValueCount() )
            std::memcpy( m_buffer + m_constant.offset + first * ShaderConstant::cValueSize, values,
                count * ShaderConstant::cValueSize );
        else
            Scatter( values, count, first );
    }

    /// As many of the floats or integers as one element of an array takes.
    template<std::size_t Count>
    void WriteElement( const void* values, std::size_t element ) const
    {
        const std::size_t size = m_constant.GetValuesPerElement();
        if ( m_constant.rows == 1 && Count <= size && element < m_constant.elements )
            std::memcpy( m_buffer + m_constant.offset + element * ShaderConstant::cRegisterSize, values,
                Count * ShaderConstant::cValueSize );
        else
            Scatter( values, std::min( Count, size ), element * size );
    }

    /// A smaller matrix takes the upper left part; an array of vectors takes four of them for each matrix.
    void WriteMatrix( const Math::Matrix4& matrix, std::size_t element = 0 ) const;

private:
    void Scatter( const void* values, std::size_t count, std::size_t first ) const;

    std::byte* m_buffer;
    const ShaderConstant& m_constant;
};

} // namespace Vorl

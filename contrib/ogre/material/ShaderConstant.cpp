#include <contrib/ogre/material/ShaderConstant.h>

#include <contrib/ogre/material/MatrixMath.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

std::size_t ShaderConstant::GetValueOffset( std::size_t value ) const
{
    const std::size_t element = value / GetValuesPerElement();
    std::size_t line = value % GetValuesPerElement() / columns;
    std::size_t place = value % columns;
    if ( HasPackedColumns() )
        std::swap( line, place );
    return offset + element * GetElementStride() + line * cRegisterSize + place * cValueSize;
}

ConstantLayout::ConstantLayout( Vector<ShaderConstant> constants, std::uint32_t bufferSize )
{
    for ( const ShaderConstant& constant : constants )
    {
        const bool hasShape = constant.rows - 1 < 4 && constant.columns - 1 < 4 && constant.elements > 0 &&
                              constant.elements <= bufferSize;
        if ( !hasShape ||
             constant.GetValueOffset( constant.GetValueCount() - 1 ) + ShaderConstant::cValueSize >
                 bufferSize )
        {
            Assert(
                Message( "The shader constant '", constant.name.GetString(), "' does not fit its buffer" ) );
            continue;
        }
        m_constants.push_back( constant );
        m_valueBytes += constant.GetValueCount() * ShaderConstant::cValueSize;
        m_bufferSize = bufferSize;
    }
}

const ShaderConstant* ConstantLayout::Find( StringHash name ) const
{
    const auto found = std::ranges::find(
        m_constants, name, []( const ShaderConstant& constant ) { return constant.name.GetStringHash(); } );
    return found == m_constants.end() ? nullptr : &*found;
}

const ShaderConstant* ConstantLayout::FindByIndex( std::uint32_t index ) const
{
    const auto found = std::ranges::find( m_constants, index, &ShaderConstant::index );
    return found == m_constants.end() ? nullptr : &*found;
}

void ConstantWriter::Scatter( const void* values, std::size_t count, std::size_t first ) const
{
    const std::size_t end = std::min<std::size_t>( first + count, m_constant.GetValueCount() );
    const bool isContiguous = m_constant.IsContiguous();
    const auto* source = static_cast<const std::byte*>( values );
    for ( std::size_t value = first; value < end; ++value, source += ShaderConstant::cValueSize )
    {
        const std::size_t offset = isContiguous ? m_constant.offset + value * ShaderConstant::cValueSize
                                                : m_constant.GetValueOffset( value );
        std::memcpy( m_buffer + offset, source, ShaderConstant::cValueSize );
    }
}

void ConstantWriter::WriteMatrix( const Math::Matrix4& matrix, std::size_t element ) const
{
    constexpr std::size_t cValues = 16;
    const ShaderConstant& constant = m_constant;
    const Math::Matrix4 lines = constant.isRowMajor ? matrix : Transposed( matrix );
    if ( constant.rows == 1 )
        return WriteValues( &lines, cValues, element * cValues );
    if ( element >= constant.elements )
        return;

    std::byte* target = m_buffer + constant.offset + element * constant.GetElementStride();
    if ( constant.GetValuesPerElement() == cValues )
    {
        std::memcpy( target, &lines, sizeof( lines ) );
        return;
    }
    const auto [count, length] = constant.isRowMajor ? std::pair( constant.rows, constant.columns )
                                                     : std::pair( constant.columns, constant.rows );
    for ( std::uint32_t line = 0; line < count; ++line )
        std::memcpy( target + line * ShaderConstant::cRegisterSize, &lines.rows[line],
            length * ShaderConstant::cValueSize );
}

} // namespace Vorl

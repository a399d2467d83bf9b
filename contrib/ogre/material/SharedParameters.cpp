#include <contrib/ogre/material/SharedParameters.h>

#include <algorithm>
#include <bit>
#include <cmath>

namespace Vorl
{

std::uint32_t ToConstantBits( double number, bool isInteger )
{
    if ( !isInteger )
        return std::bit_cast<std::uint32_t>( float( number ) );
    return std::isnan( number ) ? 0 : std::int32_t( std::clamp<double>( number, INT32_MIN, INT32_MAX ) );
}

SharedParameters::Constant::Constant( bool integer, std::size_t count )
    : isInteger( integer )
    , values( count )
{
}

void SharedParameters::Define( std::span<const Definition> definitions )
{
    const std::lock_guard lock( m_mutex );
    auto former = std::exchange( m_constants, {} );
    for ( const auto& [name, isInteger, values] : definitions )
    {
        const SharedPtr<Constant> old = former[name.GetStringHash()];
        const bool isAlike = old && old->isInteger == isInteger;
        const SharedPtr<Constant> constant = isAlike && old->values.size() == values.size()
                                                 ? old
                                                 : MakeShared<Constant>( isInteger, values.size() );
        constant->isWritten = isAlike && old->isWritten;
        const std::size_t kept = constant->isWritten ? old->values.size() : 0;
        for ( std::size_t i = 0; i < values.size(); ++i )
            constant->values[i] = i < kept ? old->values[i].load() : values[i];
        m_constants[name.GetStringHash()] = constant;
    }
}

template<class Number>
void SharedParameters::Set( StringHash name, std::span<const Number> values )
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_constants.find( name );
    if ( found == m_constants.end() )
        return;
    Constant& constant = *found->second;
    constant.isWritten = true;
    for ( std::size_t i = 0; i < std::min( values.size(), constant.values.size() ); ++i )
        constant.values[i].store(
            ToConstantBits( values[i], constant.isInteger ), std::memory_order_relaxed );
}

void SharedParameters::SetNamedConstant( StringHash name, std::span<const float> values )
{
    Set( name, values );
}

void SharedParameters::SetNamedConstant( StringHash name, std::span<const std::int32_t> values )
{
    Set( name, values );
}

SharedPtr<const SharedParameters::Constant> SharedParameters::Find( StringHash name ) const
{
    const std::lock_guard lock( m_mutex );
    const auto found = m_constants.find( name );
    return found == m_constants.end() ? nullptr : found->second;
}

Vector<float> SharedParameters::GetNamedConstant( StringHash name ) const
{
    Vector<float> numbers;
    if ( const SharedPtr<const Constant> constant = Find( name ) )
        for ( const std::uint32_t bits : constant->values )
            numbers.push_back(
                constant->isInteger ? float( std::int32_t( bits ) ) : std::bit_cast<float>( bits ) );
    return numbers;
}

} // namespace Vorl

#include <contrib/ogre/material/ProgramParameters.h>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>

namespace Vorl
{

namespace
{

void WriteShared( const ConstantWriter& writer, const SharedParameters::Constant& source )
{
    constexpr std::size_t cStep = 4;
    const auto load = [&]( std::size_t index )
    { return source.values[index].load( std::memory_order_relaxed ); };
    const std::size_t count =
        std::min<std::size_t>( source.values.size(), writer.GetConstant().GetValueCount() );
    std::size_t index = 0;
    for ( ; index + cStep <= count; index += cStep )
    {
        const std::uint32_t values[cStep] = {
            load( index ), load( index + 1 ), load( index + 2 ), load( index + 3 ) };
        writer.WriteValues( values, cStep, index );
    }
    for ( ; index < count; ++index )
    {
        const std::uint32_t value = load( index );
        writer.WriteValues( &value, 1, index );
    }
}

} // namespace

ProgramParameters::ProgramParameters()
    : ProgramParameters( nullptr )
{
}

ProgramParameters::ProgramParameters( SharedPtr<const ConstantLayout> layout )
{
    static const ConstantLayout s_empty;
    m_layout = layout ? std::move( layout ) : std::shared_ptr<const ConstantLayout>( layout, &s_empty );
    m_buffer.resize( m_layout->GetBufferSize() );
}

template<class Number>
bool ProgramParameters::SetNamed( StringHash name, std::span<const Number> values )
{
    const ShaderConstant* constant = m_layout->Find( name );
    if ( !constant )
        return false;
    const ConstantWriter writer( m_buffer.data(), *constant );
    for ( std::size_t index = 0; index < values.size(); ++index )
    {
        const std::uint32_t bits = ToConstantBits( values[index], constant->isInteger );
        writer.WriteValues( &bits, 1, index );
    }
    return true;
}

bool ProgramParameters::SetNamedConstant( StringHash name, std::span<const float> values )
{
    return SetNamed( name, values );
}

bool ProgramParameters::SetNamedConstant( StringHash name, std::span<const std::int32_t> values )
{
    return SetNamed( name, values );
}

bool ProgramParameters::SetNamedAutoConstant(
    StringHash name, const AutoConstant& automatic, AutoArgument argument )
{
    const ShaderConstant* constant = m_layout->Find( name );
    if ( constant )
        SetAutoConstant( *constant, automatic, argument );
    return constant;
}

void ProgramParameters::SetMatrix( const ShaderConstant& constant, const Math::Matrix4& matrix )
{
    ConstantWriter( m_buffer.data(), constant ).WriteMatrix( matrix );
}

void ProgramParameters::SetAutoConstant(
    const ShaderConstant& constant, const AutoConstant& automatic, AutoArgument argument )
{
    ClearAutoConstant( constant );
    m_autoBindings.push_back( { &constant, automatic.evaluate, argument } );
}

void ProgramParameters::ClearAutoConstant( const ShaderConstant& constant )
{
    const auto bound = std::ranges::find( m_autoBindings, &constant, &AutoBinding::constant );
    if ( bound != m_autoBindings.end() )
        m_autoBindings.erase( bound );
}

void ProgramParameters::AddSharedParameters( const SharedPtr<const SharedParameters>& set )
{
    if ( std::ranges::count( m_sharedSets, set->GetName(), &SharedParameters::GetName ) > 0 )
        return;
    m_sharedSets.push_back( set );
    for ( const ShaderConstant& constant : m_layout->GetConstants() )
    {
        const auto source = set->Find( constant.name.GetStringHash() );
        if ( source && source->isInteger != constant.isInteger )
            Assert( Message( "The shared constant ", constant.name.GetString(), " is left out: the set has ",
                source->isInteger ? "integers" : "floats", ", and the program does not" ) );
        else if ( source && std::ranges::count( m_sharedBindings, &constant, &SharedBinding::constant ) == 0 )
            m_sharedBindings.push_back( { &constant, source } );
    }
}

// What holds over the rest is written last.
void ProgramParameters::Fill(
    void* destination, const AutoParamDataSource& source, const CustomParameterSource* custom ) const
{
    if ( m_buffer.empty() )
        return;
    std::memcpy( destination, m_buffer.data(), m_buffer.size() );
    for ( const SharedBinding& binding : m_sharedBindings )
        WriteShared( { destination, *binding.constant }, *binding.source );
    for ( const auto& [constant, evaluate, argument] : m_autoBindings )
        if ( !custom || constant->isInteger || custom->FindCustomParameter( constant->name ).empty() )
            evaluate( source, argument, { destination, *constant } );
    if ( !custom )
        return;
    for ( const ShaderConstant& constant : m_layout->GetConstants() )
        if ( !constant.isInteger )
            if ( const std::span<const float> values = custom->FindCustomParameter( constant.name );
                 !values.empty() )
                ConstantWriter( destination, constant ).WriteValues( values.data(), values.size() );
}

} // namespace Vorl

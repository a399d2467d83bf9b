#include <vorl/scene/RenderableCustomParameters.h>

#include <vorl/reflection/Attribute.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>

namespace Vorl
{

/// More than this are taken, but are more likely a fault than meant.
static constexpr std::size_t cUsualMaxCount = 255;

std::span<const float> RenderableCustomParameters::Find( IdString name ) const
{
    const auto found = m_params.find( Key{ name } );
    if ( found == m_params.end() )
        return {};
    return GetValues().subspan( found->second.offset, found->second.count );
}

RenderableCustomParameters::Placement RenderableCustomParameters::Add( const Key& key, std::size_t count )
{
    const auto [entry, isNew] =
        m_params.try_emplace( key, Placement{ std::uint32_t( m_values.size() ), std::uint32_t( count ) } );
    if ( isNew )
        m_values.resize( m_values.size() + count );
    if ( isNew && m_params.size() == cUsualMaxCount + 1 )
        Assert( Message( "More than ", cUsualMaxCount,
            " custom parameters on one renderable, all of which are copied in every frame: ",
            key.name.GetString() ) );
    return entry->second;
}

void RenderableCustomParameters::Set( const Key& key, std::span<const float> values )
{
    if ( !m_params.contains( key ) )
    {
        const Vector<float> copy( values.begin(), values.end() ); // they may be those of another parameter
        const Placement added = Add( key, copy.size() );
        std::ranges::copy( copy, m_values.data() + added.offset );
        return;
    }
    const std::size_t count = values.size();
    const Placement paramInfo = m_params.at( key );
    VORL_ASSERT( paramInfo.count == count );
    std::copy_n(
        values.data(), std::min<std::size_t>( count, paramInfo.count ), m_values.data() + paramInfo.offset );
}

bool RenderableCustomParameters::Serialize(
    SerializationArchive& archive, RenderableCustomParameters& parameters )
{
    Vector<CustomParamEntry> entries;
    if ( !archive.IsLoading() )
        for ( const auto& [key, place] : parameters.m_params )
        {
            const float* const first = parameters.m_values.data() + place.offset;
            entries.push_back(
                { key.name.GetString(), key.user_data, Vector<float>( first, first + place.count ) } );
        }
    if ( archive.Serialize( "Params", entries ) && archive.IsLoading() )
        for ( const CustomParamEntry& entry : entries )
            parameters.Set(
                { IdString( entry.name ), entry.user_data }, { entry.data.data(), entry.data.size() } );
    return true;
}

void RenderableCustomParameters::Describe( TypeBuilder<RenderableCustomParameters>& type )
{
    type.Serializer<&Serialize>().CompareWhole();
}

void CustomParamEntry::Describe( TypeBuilder<CustomParamEntry>& type )
{
    type.Field( "name", &CustomParamEntry::name ).Attribute<DescriptionAttribute>( "of the constant" );
    type.Field( "user_data", &CustomParamEntry::user_data )
        .Attribute<DescriptionAttribute>( "place of a part of the mesh; -1 is the whole" );
    type.Field( "data", &CustomParamEntry::data );
}

static const bool s_filed = FileTypes<CustomParamEntry, RenderableCustomParameters>();

} // namespace Vorl

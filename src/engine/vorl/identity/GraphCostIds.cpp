#include <vorl/identity/GraphCostIds.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/identity/NameIdTable.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

namespace
{

struct CostNames
{
    NameIdTable table{ 1, 32 };
};

NameIdTable& GetTable()
{
    return GetSingleton<CostNames>()->table;
}

} // namespace

std::uint32_t GraphCostIds::GetOrRegisterId( UtfStringView name )
{
    const Optional<int> id = GetTable().GetOrAddId( name );
    if ( !id )
        VORL_ABORT( "ms_typeCount < 32" );
    return *id;
}

std::uint32_t GraphCostIds::GetId( UtfStringView name )
{
    return GetTable().FindId( name ).value_or( 0 );
}

const UtfString& GraphCostIds::GetName( std::uint32_t id )
{
    const UtfString* const name = GetTable().FindName( id );
    if ( !name )
        VORL_ABORT( "it != ms_typeNames.end()" );
    return *name;
}

void GraphCostIds::GetNames( Vector<UtfString>& names )
{
    GetTable().GetNames( names );
}

bool SerializeGraphCostMask( SerializationArchive& archive, std::uint32_t& mask, const char* name )
{
    const auto bitOf = [&]( UtfStringView cost )
    {
        const Optional<int> id = cost.empty() ? Optional<int>() : GetTable().GetOrAddId( cost );
        if ( !id && !cost.empty() ) // a file must not end the program
            archive.Fail( Message( "`", cost, "` is one cost too many" ).View() );
        return id ? 1u << *id : 0;
    };
    return SerializeText(
        archive, name, [&] { return GetTable().ToText( mask ); },
        [&]( UtfStringView text ) { mask = std::uint32_t( TextToMask( text, bitOf ) ); } );
}

} // namespace Vorl

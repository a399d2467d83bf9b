#include <vorl/identity/TypeIds.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/identity/TableFile.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

static constexpr char cFile[] = "scripts/types.kvp";
static constexpr std::uint64_t cAllTypes = 0xFFFFFFFF;

TypeIds& TypeIds::Instance()
{
    static TypeIds* const instance = []
    {
        TypeIds* const types = GetSingleton<TypeIds>();
        types->Read( TableFile( cFile ) );
        return types;
    }();
    return *instance;
}

void TypeIds::Read( const PTree& file )
{
    ForEachLine( file, "types", [this]( UtfStringView name, const PTree& ) { AddType( name ); } );
}

TypeId TypeIds::AddType( UtfStringView name )
{
    const Optional<int> id = m_names.GetOrAddId( name );
    if ( !id )
        Assert( Message( "ERROR: no room for type '", name, "': there are 63 at most" ) );
    return TypeId( id.value_or( 0 ) );
}

TypeId TypeIds::GetTypeId( UtfStringView name ) const
{
    const Optional<int> id = m_names.FindId( name );
    if ( !id )
        Assert( Message( "ERROR: trying to use type: '", name, "' which is not present in `", cFile, "`" ) );
    return TypeId( id.value_or( 0 ) );
}

const UtfString& TypeIds::GetTypeName( TypeId id ) const
{
    static const UtfString none;
    const UtfString* const name = m_names.FindName( std::int64_t( id ) );
    if ( !name )
        Assert( Message( "ERROR: there is not type with id=", std::uint64_t( id ), "!" ) );
    return name ? *name : none;
}

std::uint64_t ParseTypeMask( UtfStringView text, bool skipUnknown )
{
    return TextToMask( text,
        [skipUnknown]( UtfStringView name ) -> std::uint64_t
        {
            const TypeIds& types = TypeIds::Instance();
            const TypeId id = skipUnknown && !types.HasType( name ) ? TypeId::NONE : types.GetTypeId( name );
            return id == TypeId::NONE ? 0 : std::uint64_t( 1 ) << std::uint64_t( id );
        } );
}

UtfString FormatTypeMask( std::uint64_t mask )
{
    UtfString text;
    if ( mask == cAllTypes )
        return text;
    for ( std::uint64_t rest = mask; rest; rest &= rest - 1 )
    {
        if ( rest != mask )
            text += '|';
        text += TypeIds::Instance().GetTypeName( TypeId( std::countr_zero( rest ) ) );
    }
    return text;
}

bool SerializeTypeMask( SerializationArchive& archive, std::uint64_t& mask, const char* name )
{
    return SerializeText(
        archive, name, [&] { return FormatTypeMask( mask ); },
        [&]( UtfStringView text ) { mask = ParseTypeMask( text ); } );
}

static void Describe( TypeBuilder<TypeId>& type )
{
    type.ValuesUpTo<TypeId::NONE>();
}

void PriorityTypeMask::Describe( TypeBuilder<PriorityTypeMask>& type )
{
    type.Field( "type_vec", &PriorityTypeMask::type_vec );
    type.Field( "type_map", &PriorityTypeMask::type_map );
}

static const bool s_filed = FileTypes<TypeId, PriorityTypeMask>();

} // namespace Vorl

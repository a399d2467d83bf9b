#include <vorl/scene/UserRenderableFlagIds.h>

#include <vorl/base/SingletonFactory.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

UserRenderableFlagIds& UserRenderableFlagIds::Instance()
{
    return *GetSingleton<UserRenderableFlagIds>();
}

std::uint32_t UserRenderableFlagIds::GetOrAddId( UtfStringView name )
{
    const Optional<int> id = m_names.GetOrAddId( name );
    if ( !id )
        VORL_ABORT( "m_count < 64" );
    return *id;
}

std::uint32_t UserRenderableFlagIds::GetId( UtfStringView name ) const
{
    const Optional<int> id = m_names.FindId( name );
    if ( !id )
        VORL_ABORT( Message( "UserRenderableFlagIds: trying to use type: `", name,
            "` which is not present in `scripts/types.kvp`" ) );
    return *id;
}

UtfString UserRenderableFlagIds::FlagsToString( std::uint32_t flags ) const
{
    // Ids have no gaps, so the highest bit tells for all.
    if ( flags && !m_names.FindName( std::bit_width( flags ) - 1 ) )
        VORL_ABORT( "it != m_names.end()" );
    return m_names.ToText( flags );
}

std::uint32_t ParseUserFlags( UtfStringView text )
{
    return std::uint32_t( TextToMask( text, []( UtfStringView name )
        { return std::uint64_t( 1 ) << UserRenderableFlagIds::Instance().GetId( name ); } ) );
}

bool UserFlagsSerializer( SerializationArchive& archive, std::uint32_t& flags, const char* name )
{
    UtfString text =
        archive.IsLoading() ? UtfString() : UserRenderableFlagIds::Instance().FlagsToString( flags );
    if ( !archive.Serialize( name, text ) || !archive.IsLoading() )
        return true;
    // What a file says must not end the program.
    flags = std::uint32_t( TextToMask( text,
        [&]( UtfStringView flag )
        {
            const Optional<int> id = UserRenderableFlagIds::Instance().FindId( flag );
            if ( !id )
                archive.Fail( Message( "`", flag, "` is not present in `scripts/types.kvp`" ).View() );
            return std::uint64_t( 1 ) << *id;
        } ) );
    return true;
}

} // namespace Vorl

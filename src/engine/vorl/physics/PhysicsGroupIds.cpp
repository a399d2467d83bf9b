#include <vorl/physics/PhysicsGroupIds.h>

#include <vorl/identity/TableFile.h>
#include <vorl/memory/Undestroyed.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/serialization/TextForms.h>

namespace Vorl
{

const PhysicsGroupIds* PhysicsGroupIds::GetInstance()
{
    // Not a singleton of the factory, whose lock would be held while the file is waited for.
    static const Undestroyed<PhysicsGroupIds> groups( TableFile( "scripts/collision_matrix.kvp" ) );
    return &groups.object;
}

PhysicsGroupIds::PhysicsGroupIds( const PTree& matrix )
{
    m_meets.fill( ~0u );
    m_names.GetOrAddId( "world" );
    m_names.GetOrAddId( "world_blocker" );
    for ( const auto& [name, line] : matrix )
        if ( !m_names.GetOrAddId( name ) )
            Assert( Message(
                "The physics group `", name.View(), "` is left out: there can be only ", cMaxGroups ) );

    const auto bitOf = [&]( UtfStringView name )
    {
        const Optional<int> id = m_names.FindId( name );
        if ( !id && !name.empty() && !matrix.HasChild( name ) )
            Assert( Message( "The collision matrix has no line for the group `", name, "`" ) );
        return id ? 1u << *id : 0;
    };
    for ( const auto& [name, line] : matrix )
        if ( const Optional<int> id = m_names.FindId( StringHash( name ) ); id && !line.GetValue().empty() )
            m_meets[*id] = std::uint32_t( TextToMask( line.GetValue(), bitOf ) );
}

std::uint8_t PhysicsGroupIds::GetGroupId( UtfStringView name ) const
{
    const Optional<int> id = m_names.FindId( name );
    if ( !id )
        VORL_ABORT( Message( "Invalid physics group: ", name, " not inside collision matrix!" ) );
    return std::uint8_t( *id );
}

const UtfString& PhysicsGroupIds::GetGroupName( std::uint8_t id ) const
{
    static const UtfString none;
    const UtfString* const name = m_names.FindName( id );
    return name ? *name : none;
}

/// GetGroupId for what a file says, which must not end the program.
static std::uint8_t ReadGroupId( const SerializationArchive& archive, UtfStringView name )
{
    const PhysicsGroupIds& groups = *PhysicsGroupIds::GetInstance();
    if ( !groups.HasGroup( name ) )
        archive.Fail( Message( "Invalid physics group: ", name, " not inside collision matrix!" ).View() );
    return groups.FindGroupId( name );
}

bool SerializePhysicsGroupId( SerializationArchive& archive, std::uint8_t& id, const char* name )
{
    const PhysicsGroupIds& groups = *PhysicsGroupIds::GetInstance();
    return SerializeText(
        archive, name, [&] { return groups.GetGroupName( id ); },
        [&]( UtfStringView text )
        {
            if ( !text.empty() )
                id = ReadGroupId( archive, text );
        } );
}

bool SerializeCollideMask( SerializationArchive& archive, std::uint32_t& mask, const char* name )
{
    const PhysicsGroupIds& groups = *PhysicsGroupIds::GetInstance();
    const auto nameOf = [&]( int bit ) { return groups.GetGroupName( std::uint8_t( bit ) ).View(); };
    const auto bitOf = [&]( UtfStringView piece )
    { return piece.empty() ? 0 : GetPhysicsGroupBit( ReadGroupId( archive, piece ) ); };
    return SerializeText(
        archive, name, [&] { return MaskToText( mask, nameOf ); },
        [&]( UtfStringView text ) { mask = std::uint32_t( TextToMask( text, bitOf ) ); } );
}

} // namespace Vorl

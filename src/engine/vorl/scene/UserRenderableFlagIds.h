#pragma once

#include <vorl/identity/NameIdTable.h>

namespace Vorl
{

class SerializationArchive;

/// The names that the game gives to the bits of a renderable's user flags. Files hold them as "a|b".
///
///     static const std::uint32_t s_decalStatic = 1u << UserRenderableFlagIds::Instance().GetOrAddId( "decal_static" );
///
/// There is room for 64 names, of which flags hold the first 32. A name too many, an unknown name and a bit without
/// a name end the program.
class UserRenderableFlagIds
{
public:
    static UserRenderableFlagIds& Instance();

    std::uint32_t GetOrAddId( UtfStringView name );
    std::uint32_t GetId( UtfStringView name ) const;

    Optional<int> FindId( UtfStringView name ) const { return m_names.FindId( name ); }

    UtfString FlagsToString( std::uint32_t flags ) const;

private:
    NameIdTable m_names{ 0, 64 };
};

std::uint32_t ParseUserFlags( UtfStringView text );

/// A name that is unknown cannot be read:
/// `type.Field( "user_flags", &MeshDesc::userFlags ).Serializer<&UserFlagsSerializer>();`
bool UserFlagsSerializer( SerializationArchive& archive, std::uint32_t& flags, const char* name );

} // namespace Vorl

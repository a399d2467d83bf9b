#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/identity/NameIdTable.h>
#include <vorl/reflection/TypeName.h>

namespace Vorl
{

class PTree;
class SerializationArchive;

/// A kind of entity, as the game names them. In a mask of types it stands for the bit of its number.
enum class TypeId : std::uint64_t
{
    NONE = 0
};

/// The names of up to 63 entity types. Those of the process come from "scripts/types.kvp" on first use:
///
///     types
///     {
///         unit
///         building
///     }
class TypeIds
{
public:
    static TypeIds& Instance();

    /// Adds the types that a file names.
    void Read( const PTree& file );

    /// The id of a new or known name; NONE, with a report, when there is no room.
    TypeId AddType( UtfStringView name );

    bool HasType( StringHash name ) const { return m_names.FindId( name ).has_value(); }

    /// NONE, with a report, for an unknown name.
    TypeId GetTypeId( UtfStringView name ) const;

    /// Empty, with a report, for an id without a name.
    const UtfString& GetTypeName( TypeId id ) const;

private:
    NameIdTable m_names{ 1, 64 };
};

/// The mask of names with "|" between them. Unknown ones give no bit, and are reported unless skipped.
std::uint64_t ParseTypeMask( UtfStringView text, bool skipUnknown = false );

/// The way back. A bit without a name is reported and keeps its place; 0xFFFFFFFF, for all, has no text.
UtfString FormatTypeMask( std::uint64_t mask );

/// Stores a field as that text.
bool SerializeTypeMask( SerializationArchive& archive, std::uint64_t& mask, const char* name );

/// Types in the order of their importance, and a mask for each.
struct PriorityTypeMask
{
    Vector<TypeId> type_vec;
    UnorderedMap<TypeId, std::uint64_t> type_map;

    static void Describe( TypeBuilder<PriorityTypeMask>& type );
};

} // namespace Vorl

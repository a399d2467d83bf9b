#pragma once

#include <array>

#include <vorl/identity/NameIdTable.h>
#include <vorl/physics/PhysicsShape.h>

namespace Vorl
{

class PTree;
class SerializationArchive;

/// The names and ids of the physics groups, and which of them meet. "world" is always 0 and "world_blocker" 1; the
/// others come from "scripts/collision_matrix.kvp", which is read on first use. Each line names a group and those
/// that it meets, an empty text standing for all. A pair meets when both sides allow it.
///
///     debris "world|debris"
///     unit ""
///
/// It never changes, so any thread may ask.
class PhysicsGroupIds
{
public:
    static constexpr int cMaxGroups = 32;

    static const PhysicsGroupIds* GetInstance();

    /// Groups beyond the last, and names that no line has, are reported and left out.
    explicit PhysicsGroupIds( const PTree& matrix );

    /// An unknown name ends the program.
    std::uint8_t GetGroupId( UtfStringView name ) const;

    bool HasGroup( StringHash name ) const { return m_names.FindId( name ).has_value(); }

    /// 0 for an unknown name.
    std::uint8_t FindGroupId( StringHash name ) const
    {
        return std::uint8_t( m_names.FindId( name ).value_or( 0 ) );
    }

    /// Empty for an unknown id.
    const UtfString& GetGroupName( std::uint8_t id ) const;

    /// The groups that a group allows to meet it.
    std::uint32_t GetMeetingMask( std::uint8_t id ) const { return m_meets[id % cMaxGroups]; }

private:
    NameIdTable m_names{ 0, cMaxGroups };
    std::array<std::uint32_t, cMaxGroups> m_meets;
};

/// A group's place in masks. What is in none is found as "world".
constexpr std::uint32_t GetPhysicsGroupBit( std::uint8_t id )
{
    return id == cNoPhysicsGroup ? 1 : 1u << id % PhysicsGroupIds::cMaxGroups;
}

/// A group as its name. An empty text leaves it as it was; an unknown name cannot be read.
bool SerializePhysicsGroupId( SerializationArchive& archive, std::uint8_t& id, const char* name );

/// Groups as their names with "|" between them. Bits without a name and empty pieces are left out.
bool SerializeCollideMask( SerializationArchive& archive, std::uint32_t& mask, const char* name );

} // namespace Vorl

#pragma once

#include <vorl/base/Map.h>
#include <vorl/base/UnorderedMap.h>
#include <vorl/entity/Entity.h>
#include <vorl/spatial/PointOctree.h>

namespace Vorl
{

class PTree;

/// Which decals give way to which, and where they lie. A table ranks groups by their limits and names their
/// blueprints; all other blueprints belong to "unlimited", which has the highest limit there can be.
///
///     scratches 10
///     {
///         bullet_hole ""
///     }
///
/// A new decal replaces those under it of its own rank and below, and is kept away by those above. Decals of the
/// highest rank are never replaced and keep nobody away. Of groups with one limit only the first is ever kept away:
/// the others replace as the highest rank does.
class DecalGroups
{
public:
    static constexpr StringHash cUnlimited = "unlimited";

    DecalGroups() = default;

    /// A limit that is no number is reported and counts as 0.
    explicit DecalGroups( const PTree& table );

    StringHash GetGroupType( StringHash blueprint ) const;

    /// Whether a decal of the group may go there. If so, those that it replaces have been appended.
    bool FindEntityDecalInPos( const Math::Sphere& place, Vector<Entity>& replaced, StringHash group ) const;

    void Insert( Entity decal, StringHash group, const Math::Vector3& position );
    void Remove( Entity decal, StringHash group );

    /// Logs which blueprints of the table are not there, the first time. By then all have to be known.
    void TellOfMissingBlueprints();

    /// Forgets all decals.
    void Clear();

private:
    /// The groups that have one limit.
    struct Rank
    {
        StringHash firstGroup;
        PointOctree<Entity> decals;
    };

    /// Null for the highest rank.
    PointOctree<Entity>* FindOctree( StringHash group );

    UnorderedMap<StringHash, std::uint32_t> m_groupLimits;
    UnorderedMap<StringHash, StringHash> m_blueprintGroups;
    Vector<UtfString> m_unchecked;        ///< the blueprints, until somebody asks for the missing ones
    FlatMap<std::uint32_t, Rank> m_ranks; ///< by limit, without the highest, which nobody searches
};

} // namespace Vorl

#pragma once

#include <functional>
#include <span>

#include <vorl/base/UnorderedMap.h>
#include <vorl/effect/EffectDesc.h>

namespace Vorl
{

class EntityBlueprint;

/// Finds the effects of a group in a description, and the blueprints that effects name. It reports a blueprint
/// that is of no use once, however often it is asked for.
///
///     finder.VisitGroup( description, ownBlueprint, "doused", [&]( std::span<const Effect> choice ) { ... } );
class EffectFinder
{
public:
    /// Is given effects of which one is to be shown; never none.
    using Visitor = std::function<void( std::span<const Effect> choice )>;

    /// An empty name stands for what is outside all named groups. `origin` is the blueprint that the description
    /// comes from, or empty: base blueprints that lead back to it add nothing.
    void VisitGroup(
        const EffectDesc& description, IdString origin, StringHash group, const Visitor& visitor );

    /// Null for one that cannot be had, and for one whose entity would start another of its kind without end.
    SharedPtr<EntityBlueprint> FindEffectBlueprint( IdString name );

private:
    class GroupWalk;

    SharedPtr<EntityBlueprint> FindBlueprint( IdString name );
    bool StartsItself( const EntityBlueprint& blueprint );
    void ReportOnce( IdString blueprint, const char* fault );

    UnorderedSet<std::uint32_t> m_reported; ///< the hashes of the names
};

} // namespace Vorl

#include <vorl/decal/DecalGroups.h>

#include <limits>

#include <vorl/base/IdString.h>
#include <vorl/base/Lexical.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/blueprint/IsNews.h>
#include <vorl/data/PTree.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

static constexpr std::uint32_t cHighestLimit = std::numeric_limits<std::uint32_t>::max();

static PointOctree<Entity> MakeOctree()
{
    constexpr float cReach = 10'000;
    constexpr std::size_t cDepth = 2;
    return { { {}, Math::Vector3( cReach ) }, cDepth };
}

DecalGroups::DecalGroups( const PTree& table )
{
    for ( const auto& [name, node] : table )
    {
        const StringHash group = IdString( name ).GetStringHash();
        m_groupLimits[group] = node.GetValue().empty() ? 0 : lexical_cast<std::uint32_t>( node.GetValue() );
        for ( const auto& [blueprint, unread] : node )
        {
            m_blueprintGroups[StringHash( blueprint )] = group;
            m_unchecked.push_back( blueprint );
        }
    }
    m_groupLimits[cUnlimited] = cHighestLimit;

    for ( const auto& [name, node] : table )
        if ( const std::uint32_t limit = m_groupLimits[StringHash( name )]; limit < cHighestLimit )
            m_ranks.try_emplace( limit, Rank{ StringHash( name ), MakeOctree() } );
}

StringHash DecalGroups::GetGroupType( StringHash blueprint ) const
{
    const ProfilerScope zone( "DecalSystem:GetGroupType" );
    const auto entry = m_blueprintGroups.find( blueprint );
    return entry != m_blueprintGroups.end() ? entry->second : cUnlimited;
}

void DecalGroups::TellOfMissingBlueprints()
{
    for ( const UtfString& name : std::exchange( m_unchecked, {} ) )
        if ( const Message text( "decal_limits.kvp names the blueprint `", name, "`, which does not exist" );
             !ResourceManager::Instance()->FindResource(
                 StringHash( name ), GetTypeHash<EntityBlueprint>() ) &&
             IsNews( text.View() ) )
            LogWithLocation( text );
}

bool DecalGroups::FindEntityDecalInPos(
    const Math::Sphere& place, Vector<Entity>& replaced, StringHash group ) const
{
    const ProfilerScope zone( "DecalSystem:FindEntityDecalInPos" );
    bool isAbove = false;
    for ( const auto& [limit, rank] : m_ranks )
    {
        const ProfilerScope rankZone( "DecalSystem:OneOctree" );
        const std::size_t count = replaced.size();
        rank.decals.FindInSphere( place, replaced );
        if ( isAbove && replaced.size() > count )
            return false;
        isAbove |= rank.firstGroup == group;
    }
    return true;
}

PointOctree<Entity>* DecalGroups::FindOctree( StringHash group )
{
    const auto limit = m_groupLimits.find( group );
    const auto rank = limit != m_groupLimits.end() ? m_ranks.find( limit->second ) : m_ranks.end();
    return rank != m_ranks.end() ? &rank->second.decals : nullptr;
}

void DecalGroups::Insert( Entity decal, StringHash group, const Math::Vector3& position )
{
    if ( PointOctree<Entity>* const octree = FindOctree( group ) )
        octree->Insert( position, decal );
}

void DecalGroups::Remove( Entity decal, StringHash group )
{
    if ( PointOctree<Entity>* const octree = FindOctree( group ) )
        octree->Remove( decal );
}

void DecalGroups::Clear()
{
    for ( auto& [limit, rank] : m_ranks )
        rank.decals = MakeOctree();
}

} // namespace Vorl

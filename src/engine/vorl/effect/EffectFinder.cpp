#include <vorl/effect/EffectFinder.h>

#include <algorithm>

#include <vorl/base/SmallVector.h>
#include <vorl/blueprint/EntityBlueprint.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

static SharedPtr<EntityBlueprint> LoadBlueprint( IdString name )
{
    return ResourceManager::Instance()->LoadOnce<EntityBlueprint>( name, false );
}

/// One way through a description and its base blueprints. `isInside` tells whether the nearest named group
/// around a node is the wanted one.
class EffectFinder::GroupWalk
{
public:
    GroupWalk( EffectFinder& finder, StringHash group, const Visitor& visitor )
        : m_finder( finder )
        , m_group( group )
        , m_visitor( visitor )
    {
    }

    void Run( const EffectDesc& description, const EntityTemplate* origin )
    {
        if ( origin )
            Enter( origin->FindComponent<EffectDesc>(), m_group.IsEmpty() );
        VisitAll( description.effects, m_group.IsEmpty() );
    }

private:
    void VisitAll( const Vector<SharedPtr<EffectBase>>& nodes, bool isInside )
    {
        for ( const SharedPtr<EffectBase>& node : nodes )
            if ( node )
                Visit( *node, isInside );
    }

    void Visit( const EffectBase& node, bool isInside )
    {
        switch ( node.GetKind() )
        {
        case EffectBase::Kind::Base:
            break;
        case EffectBase::Kind::Effect:
            if ( isInside )
                m_visitor( { &static_cast<const Effect&>( node ), 1 } );
            break;
        case EffectBase::Kind::Random:
            if ( const auto& choice = static_cast<const EffectRandom&>( node ).effects;
                 isInside && !choice.empty() )
                m_visitor( { choice.data(), choice.size() } );
            break;
        case EffectBase::Kind::Group:
            VisitGroup( static_cast<const EffectGroup&>( node ), isInside );
            break;
        case EffectBase::Kind::BaseBlueprints:
            for ( const UtfString& name : static_cast<const EffectBaseBlueprints&>( node ).base_blueprints )
                VisitBase( IdString( name ), isInside );
            break;
        }
    }

    void VisitGroup( const EffectGroup& group, bool isInside )
    {
        if ( !group.enabled )
            return;
        if ( group.group.IsEmpty() )
            VisitAll( group.effects, isInside );
        else if ( !m_group.IsEmpty() && Enter( &group, false ) )
            VisitAll( group.effects, group.group.GetStringHash() == m_group );
    }

    void VisitBase( IdString name, bool isInside )
    {
        const SharedPtr<EntityBlueprint> base = m_finder.FindBlueprint( name );
        const EffectDesc* const description = base ? base->m_template.FindComponent<EffectDesc>() : nullptr;
        if ( description && Enter( description, isInside ) )
            VisitAll( description->effects, isInside );
    }

    /// True the first time.
    bool Enter( const void* part, bool isInside )
    {
        if ( std::ranges::count( m_entered, std::pair( part, isInside ) ) > 0 )
            return false;
        m_entered.emplace_back( part, isInside );
        return true;
    }

    EffectFinder& m_finder;
    const StringHash m_group;
    const Visitor& m_visitor;
    SmallVector<std::pair<const void*, bool>, 16> m_entered;
};

void EffectFinder::VisitGroup(
    const EffectDesc& description, IdString origin, StringHash group, const Visitor& visitor )
{
    // By its name: the one that an entity holds may have been replaced, or be unread as in a loaded world.
    const SharedPtr<EntityBlueprint> source = LoadBlueprint( origin );
    GroupWalk( *this, group, visitor ).Run( description, source ? &source->m_template : nullptr );
}

SharedPtr<EntityBlueprint> EffectFinder::FindEffectBlueprint( IdString name )
{
    SharedPtr<EntityBlueprint> blueprint = FindBlueprint( name );
    if ( !blueprint || !StartsItself( *blueprint ) )
        return blueprint;
    ReportOnce( name, "would start itself as an effect" );
    return nullptr;
}

SharedPtr<EntityBlueprint> EffectFinder::FindBlueprint( IdString name )
{
    if ( name.IsEmpty() ) // as one of a random choice, it stands for showing nothing
        return nullptr;
    if ( SharedPtr<EntityBlueprint> found = LoadBlueprint( name ) )
        return found;
    const bool isThere = bool(
        ResourceManager::Instance()->FindResource( name.GetStringHash(), GetTypeHash<EntityBlueprint>() ) );
    ReportOnce( name,
        isThere ? "is named by an effect but cannot be loaded" : "is named by an effect but does not exist" );
    return nullptr;
}

bool EffectFinder::StartsItself( const EntityBlueprint& blueprint )
{
    SmallVector<SharedPtr<EntityBlueprint>, 8> reached;
    SmallVector<const EntityTemplate*, 8> open( 1, &blueprint.m_template );
    bool leadsBack = false;
    const Visitor follow = [&]( std::span<const Effect> choice )
    {
        for ( const Effect& effect : choice )
            if ( effect.blueprint == blueprint.GetNameId() )
                leadsBack = true;
            else if ( auto next = FindBlueprint( effect.blueprint );
                      next && !std::ranges::count( reached, next ) )
                open.push_back( &reached.emplace_back( std::move( next ) )->m_template );
    };
    while ( !open.empty() && !leadsBack )
    {
        const EntityTemplate& source = *open.back();
        open.pop_back();
        if ( const EffectDesc* const description = source.FindComponent<EffectDesc>() )
            GroupWalk( *this, {}, follow ).Run( *description, &source );
        for ( const SharedPtr<EntityTemplate>& child : source.GetChildren( true ) )
            open.push_back( child.get() );
    }
    return leadsBack;
}

void EffectFinder::ReportOnce( IdString blueprint, const char* fault )
{
    if ( m_reported.insert( blueprint.GetHash() ).second )
        Assert( Message( "ERROR: blueprint `", blueprint.GetString(), "` ", fault, ", and is left out" ) );
}

} // namespace Vorl

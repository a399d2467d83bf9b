#include <vorl/gui/animation/GuiAnimationsSystem.h>

#include <vorl/gui/GuiManager.h>
#include <vorl/perf/ProfilerScope.h>

namespace Vorl
{

bool GuiAnimationGroup::IsComplete() const
{
    return std::ranges::all_of(
        m_animations, []( const auto& animation ) { return animation->IsComplete(); } );
}

bool GuiAnimationGroup::IsEndless() const
{
    return std::ranges::any_of(
        m_animations, []( const auto& animation ) { return animation->IsEndless(); } );
}

void GuiAnimationGroup::Finish()
{
    for ( const auto& animation : std::exchange( m_animations, {} ) )
        animation->Finish();
}

void GuiAnimationGroup::Stop()
{
    for ( const auto& animation : m_animations )
        animation->Stop();
}

SharedPtr<GuiAnimation> GuiAnimationsSystem::StartAnimation(
    const GuiAnimationDef& def, GuiItem& item, const GuiAnimationInfo& info )
{
    const ProfilerScope zone( "GUI.GuiAnimationsSystem.StartAnimation" );
    if ( def.frames.size() < 2 )
        return nullptr;
    return m_running.emplace_back( MakeShared<GuiAnimation>( def, item, info ) );
}

/// By its path below the screen, or else below the owner.
static GuiItem* FindMember( GuiItem& owner, UtfStringView path )
{
    for ( const GuiGroup* top : { static_cast<GuiGroup*>( owner.GetRootGroup() ), owner.AsGroup() } )
        if ( GuiItem* member = top ? top->FindItemByPath( path ) : nullptr )
            return member;
    return nullptr;
}

SharedPtr<GuiAnimationGroup> GuiAnimationsSystem::StartGroupAnimation(
    const GuiAnimationGroupDef& def, GuiItem& owner, const GuiAnimationInfo& info )
{
    const ProfilerScope zone( "GUI.GuiAnimationsSystem.StartGroupAnimation" );
    if ( info.loop < 0 )
        StopGroups( def.name, owner, true );
    const auto group = MakeShared<GuiAnimationGroup>();
    group->m_name = def.name;
    group->m_owner = owner.GetSerial();
    for ( const UtfString& path : def.items )
    {
        const bool isOwner = path == "this";
        GuiItem* member = isOwner ? &owner : FindMember( owner, path );
        const UtfString name = ( isOwner ? path : owner.GetDefinitionPath() ) + "@" + def.name;
        if ( const GuiAnimationDef* keyframes = member ? member->GetAnimations()->Find( name ) : nullptr )
            if ( auto animation = StartAnimation( *keyframes, *member, info ) )
                group->m_animations.push_back( std::move( animation ) );
    }
    if ( group->m_animations.empty() )
        owner.GetScene().GetManager().LogNews( Message( "ERROR: the animation group '", def.name.View(),
            "' of ", owner.GetFullPath().View(), " plays nothing" ) );
    return m_groups.emplace_back( group );
}

void GuiAnimationsSystem::StopGroups( UtfStringView name, const GuiItem& owner, bool onlyEndless )
{
    for ( const auto& group : m_groups )
        if ( group->m_owner == owner.GetSerial() && group->m_name == name &&
             ( !onlyEndless || group->IsEndless() ) )
            group->Stop();
}

void GuiAnimationsSystem::Update( float seconds )
{
    for ( const auto& animation : m_running )
        animation->Update( seconds );
    const auto isComplete = []( const auto& each ) { return each->IsComplete(); };
    m_running.erase( std::ranges::remove_if( m_running, isComplete ).begin(), m_running.end() );
    m_groups.erase( std::ranges::remove_if( m_groups, isComplete ).begin(), m_groups.end() );
}

} // namespace Vorl

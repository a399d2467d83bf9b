#include <vorl/base/EraseIf.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/scene/MeshComponent.h>

namespace Vorl
{

static IdString GetAlphaName()
{
    static const IdString name = "cAlpha";
    return name;
}

static void SetAlpha( MeshComponent* mesh, float alpha )
{
    if ( mesh )
        mesh->SetCustomParameter( GetAlphaName(), std::array{ alpha } );
}

/// Of several fades at once the darkest shows, so that a decal on its way out never flashes up.
static void LowerAlpha( MeshComponent& mesh, float alpha )
{
    const std::span<const float> shown = mesh.GetCustomParameters().Find( GetAlphaName() );
    SetAlpha( &mesh, shown.empty() ? alpha : std::min( shown.front(), alpha ) );
}

/// How much of a fade so many seconds are, from 0 to 1.
static float GetShare( float seconds, float fadeTime )
{
    return seconds <= 0 ? 0 : seconds < fadeTime ? seconds / fadeTime : 1;
}

void DecalSystem::BeginFadeIn( Entity ent, float seconds )
{
    m_fadeIns.emplace_back( ent, seconds );
    SetAlpha( GetWorld().GetComponent<MeshComponent>( ent ), seconds > 0 ? 0 : 1 );
}

void DecalSystem::MakeOpaque( Entity ent )
{
    SetAlpha( GetWorld().GetComponent<MeshComponent>( ent ), 1 );
}

void DecalSystem::ScheduleRemoval( Entity ent, float seconds )
{
    m_decalsToRemove.emplace_back( ent, DecalTimer{ seconds } );
}

void DecalSystem::GiveWay( Entity ent, float seconds )
{
    const auto entry = m_placed.find( ent );
    if ( entry != m_placed.end() && !std::exchange( entry->second.isGivingWay, true ) )
        ScheduleRemoval( ent, seconds );
}

void DecalSystem::UpdateFadeIns( float deltaTime, float fadeTime )
{
    for ( auto& [ent, left] : m_fadeIns )
    {
        left -= deltaTime;
        SetAlpha( GetWorld().GetComponent<MeshComponent>( ent ), 1 - GetShare( left, fadeTime ) );
    }
    EraseIf( m_fadeIns, []( const auto& fade ) { return fade.second <= 0; } );
}

void DecalSystem::UpdateRemovals( float deltaTime, float fadeTime )
{
    for ( auto& [ent, time] : m_decalsToRemove )
    {
        time.current_time += deltaTime;
        const float left = time.timer - time.current_time;
        if ( left > fadeTime )
            continue;
        MeshComponent* const mesh = GetWorld().GetComponent<MeshComponent>( ent );
        if ( mesh )
            LowerAlpha( *mesh, GetShare( left, fadeTime ) );
        if ( !mesh || !( left > 0 ) )
            GetCommandBuffer().DestroyEntity( std::exchange( ent, Entity() ) );
    }
    EraseIf( m_decalsToRemove, []( const auto& removal ) { return !removal.first.IsValid(); } );
}

} // namespace Vorl

#include <vorl/gui/animation/GuiAnimation.h>

#include <vorl/gui/item/GuiItem.h>
#include <vorl/math/Random.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/reflection/TypeBuilder.h>

namespace Vorl
{

static const bool s_filed = FileTypes<GuiAnimationInfo>();

void GuiAnimationInfo::Describe( TypeBuilder<GuiAnimationInfo>& type )
{
    type.Field( "loop", &GuiAnimationInfo::loop );
    type.Field( "reverse", &GuiAnimationInfo::reverse );
    type.Field( "stay_at_end", &GuiAnimationInfo::stay_at_end );
    type.Field( "random_start", &GuiAnimationInfo::random_start );
    type.Field( "multiplier", &GuiAnimationInfo::multiplier );
}

static void ApplyBlend(
    GuiItem& item, const GuiAnimationFrame& from, const GuiAnimationFrame& to, float weight )
{
    const auto blend = [a = std::clamp( weight, 0.0f, 1.0f )]( auto first, auto second )
    { return first * ( 1 - a ) + second * a; };
    if ( item.IsOfType( "image" ) )
        item.SetImageIndex(
            int( std::int64_t( blend( float( from.texture_number ), float( to.texture_number ) ) + 0.5f ) ) );
    const bool hasAlpha = ( from.mask | to.mask ) & GuiAnimationFrame::cMaskAlpha;
    item.SetAnimated(
        { blend( from.offset, to.offset ), blend( from.scale, to.scale ), blend( from.rotation, to.rotation ),
            hasAlpha ? std::clamp( blend( from.color.w, to.color.w ), -1.0f, 1.0f )
                     : item.GetAnimated().alpha } );
}

GuiAnimation::GuiAnimation( const GuiAnimationDef& def, GuiItem& item, const GuiAnimationInfo& info )
    : m_item( item.GetWeak() )
    , m_frames( def.frames )
    , m_info( info )
    , m_length( def.GetLength() * info.multiplier )
    , m_time( info.reverse ? m_length : 0 )
{
    if ( info.random_start )
        m_time = RandomFloat( 0, m_length );
    Update( 0 );
}

float GuiAnimation::GetTime( const GuiAnimationFrame& frame ) const
{
    return float( frame.frame_number ) / GuiAnimationFrame::cFramesPerSecond * m_info.multiplier;
}

std::size_t GuiAnimation::CountFramesUpTo( float time ) const
{
    return std::partition_point( m_frames.begin(), m_frames.end(),
               [&]( const auto& frame ) { return GetTime( *frame ) <= time; } ) -
           m_frames.begin();
}

bool GuiAnimation::IsComplete() const
{
    const SharedPtr<GuiItem> item = m_item.lock();
    return m_info.loop == 0 || !item || item->IsRemoved();
}

bool GuiAnimation::Update( float seconds )
{
    const ProfilerScope zone( "GUI.GuiAnimation.Update" );
    if ( IsComplete() )
        return true;
    const SharedPtr<GuiItem> item = m_item.lock();
    m_time += m_info.reverse ? -seconds : seconds;
    if ( m_time >= 0 && m_time <= m_length )
    {
        if ( const std::size_t passed = CountFramesUpTo( m_time ) )
        {
            const GuiAnimationFrame &from = *m_frames[passed - 1],
                                    &to = *m_frames[std::min( passed, m_frames.size() - 1 )];
            const float span = GetTime( to ) - GetTime( from );
            ApplyBlend( *item, from, to, span > 0 ? ( m_time - GetTime( from ) ) / span : 1 );
        }
    }
    else if ( m_info.loop < 0 )
    {
        const float rest = std::fmod( m_time, m_length );
        ApplyStartFrame( *item );
        if ( std::isfinite( rest ) )
            m_time = rest < 0 ? rest + m_length : rest;
    }
    else
    {
        if ( --m_info.loop == 0 )
            ApplyEndFrame( *item );
        if ( m_info.loop > 0 || !m_info.stay_at_end )
            ApplyStartFrame( *item );
    }
    return m_info.loop == 0;
}

void GuiAnimation::Finish()
{
    if ( const SharedPtr<GuiItem> item = m_item.lock() )
        ApplyEndFrame( *item );
    Stop();
}

void GuiAnimation::ApplyStartFrame( GuiItem& item )
{
    m_time = m_info.reverse ? m_length : 0;
    const GuiAnimationFrame& frame = *m_frames[std::max<std::size_t>( CountFramesUpTo( m_time ), 1 ) - 1];
    ApplyBlend( item, frame, frame, 0 );
}

void GuiAnimation::ApplyEndFrame( GuiItem& item ) const
{
    const GuiAnimationFrame& frame = m_info.reverse ? *m_frames.front() : *m_frames.back();
    ApplyBlend( item, frame, frame, 0 );
}

} // namespace Vorl

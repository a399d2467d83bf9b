#include <vorl/sound/MixModifiers.h>

#include <algorithm>
#include <cmath>

#include <vorl/report/Message.h>
#include <vorl/report/Report.h>
#include <vorl/sound/AudioAbstract.h>

namespace Vorl
{

void MixModifiers::StartModifier( std::uint64_t handle, const MixModifierDef& definition, float fadeTime )
{
    m_modifiers[handle] = { CheckGains( definition ), fadeTime };
}

Map<UtfString, float> MixModifiers::CheckGains( const MixModifierDef& definition ) const
{
    const Vector<UtfString>& submixes = m_audio.GetSubmixNames();
    Map<UtfString, float> gains;
    for ( const auto& [submix, gain] : definition.gains )
    {
        // A device that plays nothing has no submixes either.
        if ( submix != "master" && !submixes.empty() &&
             std::ranges::find( submixes, submix ) == submixes.end() )
        {
            Assert( Message( "The mix modifier `", definition.name, "` names no submix: `", submix, "`" ) );
            continue;
        }
        const bool isInRange = gain >= 0 && gain <= 1;
        if ( !isInRange )
            Assert( Message( "The mix modifier `", definition.name, "` has a gain for `", submix,
                "` that is not from 0 to 1: ", gain ) );
        gains[submix] = isInRange ? gain : gain > 1 ? 1.0f : 0.0f;
    }
    return gains;
}

void MixModifiers::StopModifier( std::uint64_t handle, float fadeTime )
{
    const auto found = m_modifiers.find( handle );
    if ( found == m_modifiers.end() || !found->second.active )
        return;
    MixModifierInstance& modifier = found->second;
    const bool isFadingIn = modifier.elapsed < modifier.fadeTime;
    modifier.fadeTime = isFadingIn ? fadeTime * modifier.elapsed / modifier.fadeTime : fadeTime;
    modifier.elapsed = 0;
    modifier.strengthAtStop = modifier.strength;
    modifier.active = false;
}

void MixModifiers::MixModifierInstance::Step( float seconds )
{
    if ( active )
        strength = elapsed < fadeTime ? elapsed / fadeTime : 1;
    elapsed += seconds;
    if ( !active )
        strength = elapsed < fadeTime ? strengthAtStop * ( 1 - elapsed / fadeTime ) : 0;
}

void MixModifiers::Update( float seconds )
{
    FlatMap<UtfStringView, float> products;
    for ( auto& [handle, modifier] : m_modifiers )
    {
        modifier.Step( seconds );
        for ( const auto& [submix, target] : modifier.targetGains )
            products.emplace( submix, 1.0f ).first->second *= std::lerp( 1.0f, target, modifier.strength );
    }
    for ( const auto& [submix, gain] : products )
        m_audio.SetSubmixGain( submix, gain );

    for ( auto entry = m_modifiers.begin(); entry != m_modifiers.end(); )
    {
        const MixModifierInstance& modifier = entry->second;
        entry = modifier.active || modifier.elapsed < modifier.fadeTime ? std::next( entry )
                                                                        : m_modifiers.erase( entry );
    }
}

} // namespace Vorl

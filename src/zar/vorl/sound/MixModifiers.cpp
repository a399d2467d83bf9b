#include <vorl/sound/MixModifiers.h>

#include <cmath>

#include <vorl/sound/AudioAbstract.h>

namespace Vorl
{

void MixModifiers::StartModifier( std::uint64_t handle, const MixModifierDef& definition, float fadeTime )
{
    m_modifiers[handle] = { definition.gains, fadeTime };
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

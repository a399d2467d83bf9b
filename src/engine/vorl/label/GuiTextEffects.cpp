#include <vorl/label/GuiTextEffects.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include <vorl/gui/definition/GuiTextStyleDef.h>

namespace Vorl
{

static constexpr float cCopiesOnCircle = 8;
static constexpr int cGlowRings = 3;

SmallVector<GuiLayer, 5> GetEffectLayers( const GuiTextStyleDef& style, Math::Vector2 viewSize, float scale )
{
    SmallVector<GuiLayer, 5> layers;
    // With a spread of 0 the copies reach the alpha only where all overlap, which blurs the edge; with 1 each has it.
    const auto add =
        [&]( Math::Vector3 color, float alpha, float size, float spread, Math::Vector2 offset = {} )
    {
        const float count = size > 0 ? cCopiesOnCircle : 1;
        const float share = std::lerp( 1 / count, 1.0f, std::clamp( spread, 0.0f, 1.0f ) );
        layers.push_back( { .viewSize = viewSize,
            .offset = offset * scale,
            .tint = { color.x, color.y, color.z, alpha * share },
            .isEffect = 1,
            .radius = std::max( size, 0.0f ) * scale,
            .instanceCount = count } );
    };
    if ( style.shadow_enabled )
    {
        // In degrees, clockwise from the right.
        const float angle = style.shadow_angle * std::numbers::pi_v<float> / 180;
        add( style.shadow_color, style.shadow_alpha, style.shadow_size, style.shadow_spread,
            Math::Vector2( std::cos( angle ), std::sin( angle ) ) * style.shadow_distance );
    }
    if ( style.glow_enabled )
    {
        // On one circle the copies could be told apart. Each lets as much through that together they reach the alpha.
        const int rings = style.glow_size > 0 ? cGlowRings : 1;
        const float share =
            1 - std::pow( 1 - std::clamp( style.glow_alpha, 0.0f, 1.0f ), 1 / float( rings ) );
        for ( int ring = rings; ring > 0; --ring )
            add( style.glow_color, share, style.glow_size * float( ring ) / float( rings ),
                style.glow_spread );
    }
    if ( style.stroke_enabled )
        add( style.stroke_color, style.stroke_alpha, style.stroke_size, 1 );
    return layers;
}

void ApplyGradient( const GuiDrawList& list, const GuiDrawRun& run, std::span<GuiVertex> copy )
{
    // The place in the page tells top from bottom, however the text is turned.
    const auto getHeight = [&]( std::uint32_t index ) { return list.vertices[index].uv.y; };
    for ( std::uint32_t first = 0; first + 3 <= run.indexCount; first += 3 )
    {
        const std::span triangle( &list.indices[run.firstIndex + first], 3 );
        const float top = getHeight( std::ranges::min( triangle, {}, getHeight ) );
        for ( const std::uint32_t index : triangle )
        {
            const Math::Vector3 shade =
                getHeight( index ) == top ? run.style->gradient_start : run.style->gradient_end;
            const Color& tint = list.vertices[index].color;
            copy[index].color = { shade.x * tint.r, shade.y * tint.g, shade.z * tint.b, tint.a };
        }
    }
}

} // namespace Vorl

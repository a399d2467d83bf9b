#include <contrib/ogre/material/UnitRecord.h>

#include <cmath>
#include <numbers>

#include <OgreTextureUnitState.h>

#include <contrib/ogre/material/MatrixMath.h>

namespace Vorl
{

namespace
{

using Unit = Ogre::TextureUnitState;

constexpr float cFullTurn = 2 * std::numbers::pi_v<float>;

/// From 0 up to 1.
float GetFraction( float value )
{
    const float fraction = value - std::floor( value );
    return fraction < 1 ? fraction : 0;
}

/// Between the base and the base plus the amplitude.
float GetWave( const Unit::TextureEffect& wave, float seconds )
{
    const float at = GetFraction( seconds * wave.frequency + wave.phase );
    float swing = at <= 0.5f ? 1 : -1;
    if ( wave.waveType == Ogre::WFT_SINE )
        swing = std::sin( at * cFullTurn );
    else if ( wave.waveType == Ogre::WFT_TRIANGLE )
        swing = std::abs( GetFraction( at + 0.75f ) * 4 - 2 ) - 1;
    else if ( wave.waveType == Ogre::WFT_SAWTOOTH )
        swing = at * 2 - 1;
    else if ( wave.waveType == Ogre::WFT_INVERSE_SAWTOOTH )
        swing = 1 - at * 2;
    return wave.base + ( swing + 1 ) * 0.5f * wave.amplitude;
}

} // namespace

const Ogre::TexturePtr& UnitRecord::GetTexture( float seconds ) const
{
    static const Ogre::TexturePtr s_none;
    if ( frames.empty() )
        return s_none;
    const float progress = duration > 0 ? GetFraction( seconds / duration ) : 0;
    return frames[std::min( std::size_t( progress * float( frames.size() ) ), frames.size() - 1 )];
}

Math::Matrix4 GetTextureTransform( const Unit& unit, float seconds )
{
    // In the order of the library's TextureTransformType.
    float values[] = { unit.getTextureUScroll(), unit.getTextureVScroll(), unit.getTextureUScale(),
        unit.getTextureVScale(), unit.getTextureRotate().valueRadians() };
    auto& [u, v, uScale, vScale, angle] = values;
    bool isAnimated = false;
    for ( const auto& [type, effect] : unit.getEffects() )
    {
        isAnimated |= type != Unit::ET_ENVIRONMENT_MAP && type != Unit::ET_PROJECTIVE_TEXTURE;
        if ( type == Unit::ET_UVSCROLL || type == Unit::ET_USCROLL )
            u = GetFraction( -effect.arg1 * seconds );
        if ( type == Unit::ET_UVSCROLL || type == Unit::ET_VSCROLL )
            v = GetFraction( -effect.arg1 * seconds );
        if ( type == Unit::ET_ROTATE )
            angle = GetFraction( -effect.arg1 * seconds ) * cFullTurn;
        if ( type == Unit::ET_TRANSFORM )
            values[effect.subtype] =
                GetWave( effect, seconds ) * ( effect.subtype == Unit::TT_ROTATE ? cFullTurn : 1 );
    }

    Math::Matrix4 matrix = cIdentityMatrix;
    if ( !isAnimated )
    {
        for ( int row = 0; row < 4; ++row )
            for ( int column = 0; column < 4; ++column )
                matrix.rows[row][column] = unit.getTextureTransform()[row][column];
        return matrix;
    }

    // Scaled and turned about the middle of the texture.
    matrix.rows[0] = { 1 / uScale, 0, 0, 0.5f - 0.5f / uScale + u };
    matrix.rows[1] = { 0, 1 / vScale, 0, 0.5f - 0.5f / vScale + v };
    const float cosine = std::cos( angle );
    const float sine = std::sin( angle );
    Math::Matrix4 turn = cIdentityMatrix;
    turn.rows[0] = { cosine, -sine, 0, 0.5f * ( 1 - cosine + sine ) };
    turn.rows[1] = { sine, cosine, 0, 0.5f * ( 1 - cosine - sine ) };
    return Concatenate( turn, matrix );
}

} // namespace Vorl

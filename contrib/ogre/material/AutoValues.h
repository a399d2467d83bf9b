#pragma once

#include <cmath>
#include <functional>
#include <numbers>

#include <OgrePass.h>

#include <contrib/ogre/material/AutoConstant.h>
#include <contrib/ogre/material/AutoParamDataSource.h>
#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/ShaderVariables.h>

/// What the automatic constants are, each a function of the source and perhaps of an index or a factor. Only the
/// dictionary includes this.
namespace Vorl::AutoValues
{

using Source = const AutoParamDataSource&;
using Index = std::uint32_t;
using Math::Matrix4;
using Math::Vector3;
using Math::Vector4;

inline Vector4 Extend( const Vector3& v, float w )
{
    return { v.x, v.y, v.z, w };
}

inline Vector4 ToVector( const Ogre::ColourValue& c )
{
    return { c.r, c.g, c.b, c.a };
}

inline float Length( const Vector4& v )
{
    return std::hypot( v.x, v.y, v.z );
}

// Matrices.

inline const Matrix4& World( Source s )
{
    return s.GetWorldMatrix();
}

inline const Matrix4& View( Source s )
{
    return s.GetCamera().view;
}

inline const Matrix4& Projection( Source s )
{
    return s.GetCamera().projection;
}

inline const Matrix4& ViewProjection( Source s )
{
    return s.GetViewProjectionMatrix();
}

inline Matrix4 WorldView( Source s )
{
    return Concatenate( View( s ), World( s ) );
}

inline Matrix4 WorldViewProjection( Source s )
{
    return Concatenate( ViewProjection( s ), World( s ) );
}

template<auto Matrix>
Matrix4 Inverse( Source s )
{
    return Inverted( std::invoke( Matrix, s ) );
}

template<auto Matrix>
Matrix4 Transpose( Source s )
{
    return Transposed( std::invoke( Matrix, s ) );
}

inline Vector4 ToObjectSpace( Source s, const Vector4& v )
{
    return Transformed( Inverse<World>( s ), v );
}

// The pass.

/// Without a pass, this and the following answer what a new one has.
template<auto Member>
auto Surface( Source s )
{
    return s.GetCurrentPass() ? s.GetCurrentPass()->surface.*Member : PassSurface().*Member;
}

template<auto Getter, int Default>
Vector4 PassColour( Source s )
{
    const PassRecord* pass = s.GetCurrentPass();
    return pass ? ToVector( ( pass->GetPass().*Getter )() ) : Vector4( Default, Default, Default, 1 );
}

template<auto Getter>
float PassNumber( Source s )
{
    return s.GetCurrentPass() ? float( ( s.GetCurrentPass()->GetPass().*Getter )() ) : 0;
}

inline constexpr auto Ambient = PassColour<&Ogre::Pass::getAmbient, 1>;
inline constexpr auto Diffuse = PassColour<&Ogre::Pass::getDiffuse, 1>;
inline constexpr auto Specular = PassColour<&Ogre::Pass::getSpecular, 0>;
inline constexpr auto Emissive = PassColour<&Ogre::Pass::getSelfIllumination, 0>;

inline float AlphaReject( Source s )
{
    return PassNumber<&Ogre::Pass::getAlphaRejectValue>( s ) / 256;
}

inline Vector4 DerivedAmbient( Source s )
{
    return s.frame.ambientLight * Ambient( s );
}

inline Vector4 DerivedScene( Source s )
{
    Vector4 colour = DerivedAmbient( s ) + Emissive( s );
    colour.w = Diffuse( s ).w;
    return colour;
}

inline Vector4 InverseTextureSize( Source s, Index i )
{
    return Vector4( 1 ) / s.GetTextureSize( i );
}

inline Vector4 PackedTextureSize( Source s, Index i )
{
    const Vector4 size = s.GetTextureSize( i );
    return { size.x, size.y, 1 / size.x, 1 / size.y };
}

inline Matrix4 TextureMatrix( Source s, Index i )
{
    const PassRecord* pass = s.GetCurrentPass();
    if ( !pass || i >= pass->GetPass().getTextureUnitStates().size() )
        return cIdentityMatrix;
    return GetTextureTransform( *pass->GetPass().getTextureUnitStates()[i], s.frame.time );
}

// The frame and the camera.

template<auto Member>
auto Frame( Source s )
{
    return s.frame.*Member;
}

template<auto Member>
auto Camera( Source s )
{
    return s.GetCamera().*Member;
}

template<auto Member>
float CameraInverse( Source s )
{
    return 1 / s.GetCamera().*Member;
}

template<int Row, int Sign = 1>
Vector3 ViewAxis( Source s )
{
    const Vector4& axis = View( s ).rows[Row];
    return Vector3( axis.x, axis.y, axis.z ) * float( Sign );
}

template<ConfigVariable<float>& Variable>
float Setting( Source )
{
    return Variable.Get();
}

inline Vector4 CameraPosition( Source s )
{
    return Extend( s.GetCamera().position, 1 );
}

inline Vector4 CameraInObjectSpace( Source s )
{
    return ToObjectSpace( s, CameraPosition( s ) );
}

inline float Flipping( Source s )
{
    return s.GetCamera().isTargetFlipped ? -1 : 1;
}

inline float LightCount( Source s )
{
    return float( s.lights.size() );
}

inline float PassIteration( Source s )
{
    return float( s.frame.passIteration );
}

/// Direct3D has none.
inline Vector4 TexelOffsets( Source )
{
    return {};
}

inline Vector4 ViewportSize( Source s )
{
    const CameraValues& camera = s.GetCamera();
    return {
        camera.viewportWidth, camera.viewportHeight, 1 / camera.viewportWidth, 1 / camera.viewportHeight };
}

inline std::array<std::int32_t, 2> ViewportPixels( Source s )
{
    return { std::int32_t( s.GetCamera().viewportWidth ), std::int32_t( s.GetCamera().viewportHeight ) };
}

inline Vector4 ClipDistances( Source s )
{
    return { s.GetCamera().nearClip, s.GetCamera().farClip, 0, float( s.GetCamera().isPerspective ) };
}

/// What a camera can see; without one, as far as anything is.
inline Vector4 GetDepthRange( const CameraValues* camera )
{
    if ( !camera || camera->farClip <= camera->nearClip )
        return { 0, 100000, 100000, 1e-5f };
    const float depth = camera->farClip - camera->nearClip;
    return { camera->nearClip, camera->farClip, depth, 1 / depth };
}

inline Vector4 DepthRange( Source s )
{
    return GetDepthRange( &s.GetCamera() );
}

inline Vector4 TaaParams( Source )
{
    return { 1 / g_taaMinFrameTimeHistory.Get(), 1 / g_taaMaxFrameTimeHistory.Get(), g_taaMinFrameTime.Get(),
        g_taaMaxFrameTime.Get() };
}

// Time. A cycle goes to x, to 1 or to a full turn in x seconds.

inline float Time( Source s, float factor )
{
    return s.frame.time * factor;
}

inline float FrameTime( Source s, float factor )
{
    return s.frame.frameTime * 1000 * factor;
}

inline float FramesPerSecond( Source s )
{
    return s.frame.frameTime > 0 ? 1 / s.frame.frameTime : 0;
}

inline float CycleToX( Source s, float x )
{
    return x != 0 ? std::fmod( s.frame.time, x ) : 0;
}

inline float CycleToOne( Source s, float x )
{
    return x != 0 ? CycleToX( s, x ) / x : 0;
}

inline float CycleToTurn( Source s, float x )
{
    return CycleToOne( s, x ) * 2 * std::numbers::pi_v<float>;
}

template<auto Cycle>
float Cos( Source s, float x )
{
    return std::cos( Cycle( s, x ) );
}

template<auto Cycle>
float Sin( Source s, float x )
{
    return std::sin( Cycle( s, x ) );
}

template<auto Cycle>
float Tan( Source s, float x )
{
    return std::tan( Cycle( s, x ) );
}

template<auto Cycle>
Vector4 Packed( Source s, float x )
{
    return { Cycle( s, x ), Sin<Cycle>( s, x ), Cos<Cycle>( s, x ), Tan<Cycle>( s, x ) };
}

// Lights.

template<auto Member>
auto OfLight( Source s, Index i )
{
    return s.GetLight( i ).*Member;
}

inline constexpr auto LightColour = OfLight<&Light::colour>;

inline float LightPower( Source s, Index i )
{
    return s.GetLight( i ).colour.w;
}

inline float LightNumber( Source, Index i )
{
    return float( i );
}

inline float CastsShadows( Source s, Index i )
{
    return s.GetLight( i ).isShadowCaster;
}

inline Vector4 Attenuation( Source s, Index i )
{
    return { s.GetLight( i ).range, 0, 0, 0 };
}

inline Vector4 DerivedDiffuse( Source s, Index i )
{
    return LightColour( s, i ) * Diffuse( s );
}

inline Vector4 DerivedSpecular( Source s, Index i )
{
    return LightColour( s, i ) * Specular( s );
}

inline Vector4 SpotParams( Source s, Index i )
{
    const Light& light = s.GetLight( i );
    return light.type == LightType::Spot
               ? Vector4( light.range, light.outerAngle, light.spotScale, light.spotOffset )
               : Vector4( 1, 0, 0, 1 );
}

inline Vector4 PbrParams( Source s, Index i )
{
    const Light& light = s.GetLight( i );
    const float falloff =
        light.type == LightType::Directional ? 1 : 1 / ( light.range + light.attenuationBias );
    Vector4 params = light.colour * light.colour.w;
    params.w = falloff * falloff;
    return params;
}

inline Vector4 LightPosition( Source s, Index i )
{
    const Light& light = s.GetLight( i );
    return light.type == LightType::Directional ? Extend( -light.direction, 0 ) : Extend( light.position, 1 );
}

inline Vector4 LightPositionInObject( Source s, Index i )
{
    return ToObjectSpace( s, LightPosition( s, i ) );
}

inline Vector4 LightPositionInView( Source s, Index i )
{
    return Transformed( View( s ), LightPosition( s, i ) );
}

inline Vector4 LightDirection( Source s, Index i )
{
    return Extend( s.GetLight( i ).direction, 1 );
}

template<auto Space>
Vector4 LightDirectionIn( Source s, Index i )
{
    const Vector4 direction = Transformed( Space( s ), Extend( s.GetLight( i ).direction, 0 ) );
    return Length( direction ) > 0 ? direction / Length( direction ) : direction;
}

inline float LightDistance( Source s, Index i )
{
    return Length( ToObjectSpace( s, Extend( s.GetLight( i ).position, 1 ) ) );
}

inline float ExtrusionDistance( Source s, Index i )
{
    constexpr float cOfDirectionalLights = 10000;
    const Light& light = s.GetLight( i );
    return light.type == LightType::Directional ? cOfDirectionalLights : light.range - LightDistance( s, i );
}

// Projectors.

inline constexpr Matrix4 cClipToImage{
    { { 0.5f, 0, 0, 0.5f }, { 0, -0.5f, 0, 0.5f }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } } };

inline Matrix4 ProjectorMatrix( Source s, Index i )
{
    const CameraValues* projector = s.GetProjector( i );
    return projector ? Concatenate( cClipToImage, Concatenate( projector->projection, projector->view ) )
                     : cIdentityMatrix;
}

inline Matrix4 InverseProjector( Source s, Index i )
{
    return s.GetProjector( i ) ? Inverted( s.GetProjector( i )->projection ) : cIdentityMatrix;
}

inline Vector4 ProjectorFocus( Source s, Index i )
{
    const CameraValues* projector = s.GetProjector( i );
    if ( !projector )
        return {};
    const float height = std::tan( projector->fieldOfView / 2 );
    const float width = projector->aspectRatio * height;
    return { 1 / width, 1 / height, width, height };
}

inline Vector4 ProjectorClip( Source s, Index i )
{
    const CameraValues* projector = s.GetProjector( i );
    return projector ? Vector4( projector->nearClip, projector->farClip, 0, 0 ) : Vector4();
}

inline Vector4 ProjectorDepthRange( Source s, Index i )
{
    return GetDepthRange( s.GetProjector( i ) );
}

/// Projects a texture through the cone of a spot light.
inline Matrix4 SpotMatrix( Source s, Index i )
{
    const Light& light = s.GetLight( i );
    const float near = s.GetCamera().nearClip;
    if ( light.type != LightType::Spot || light.outerAngle <= 0 || light.range <= near )
        return cIdentityMatrix;
    const Vector3 back = -light.direction.Normalized();
    const Vector3 side =
        Cross( std::abs( back.y ) < 0.999f ? Vector3( 0, 1, 0 ) : Vector3( 0, 0, 1 ), back ).Normalized();
    const auto row = [&]( const Vector3& axis ) { return Extend( axis, -( axis * light.position ).Sum() ); };
    const Matrix4 view{ { row( side ), row( Cross( back, side ) ), row( back ), { 0, 0, 0, 1 } } };
    const float focus = 1 / std::tan( light.outerAngle );
    const float depth = light.range / ( near - light.range );
    const Matrix4 projection{
        { { focus, 0, 0, 0 }, { 0, focus, 0, 0 }, { 0, 0, depth, depth * near }, { 0, 0, -1, 0 } } };
    return Concatenate( cClipToImage, Concatenate( projection, view ) );
}

template<auto Matrix>
Matrix4 FromObject( Source s, Index i )
{
    return Concatenate( Matrix( s, i ), World( s ) );
}

} // namespace Vorl::AutoValues

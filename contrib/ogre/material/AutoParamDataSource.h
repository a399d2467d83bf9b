#pragma once

#include <contrib/ogre/material/DrawTables.h>
#include <contrib/ogre/material/Light.h>

namespace Vorl
{

class PassRecord;

/// What is the same for all draws of a frame or a view.
struct FrameValues
{
    float time = 0;              ///< in seconds
    float frameTime = 1.0f / 60; ///< of the last frame, in seconds
    std::int32_t frameIndex = 0;
    std::int32_t shadowChannel = 0;
    std::uint32_t passIteration = 0;
    Math::Vector4 ambientLight{ 0, 0, 0, 1 };
    Math::Vector4 shadowColour{ 0.25f, 0.25f, 0.25f, 1 };
    Math::Vector4 fogColour{ 1 };
    float fogDensity = 0;
    float fogStart = 0;
    float fogEnd = 0;
};

/// A camera with its viewport, or what projects a texture.
struct CameraValues
{
    StringHash name;                      ///< by which the history knows it
    Math::Matrix4 view = cIdentityMatrix; ///< into a space where it looks along -Z, with Y up
    Math::Matrix4 projection = cIdentityMatrix;
    Math::Vector3 position;
    float fieldOfView = 0; ///< from top to bottom, in radians
    float aspectRatio = 1;
    float nearClip = 0;
    float farClip = 0;
    bool isPerspective = true;
    float viewportWidth = 1;
    float viewportHeight = 1;
    bool isTargetFlipped = false;
};

/// What the automatic constants are made of: the values of the frame, the camera and the object. Each render context
/// has one, which is used by one thread at a time. It copies neither matrices of objects, nor lights, nor projectors.
///
///     source.frame.time = now;
///     source.SetCamera( camera );
///     source.SetCurrentPass( &record );
///     source.SetObject( MakeHistoryKey( id, subMesh ), matrices );
///     slot.shader->fillConstantBuffer( memory, source, slot.parameters );
class AutoParamDataSource
{
public:
    static constexpr std::size_t cProjectors = 8;

    /// The tables are those of its context.
    explicit AutoParamDataSource( const DrawTables* tables = nullptr )
        : m_tables( tables )
    {
    }

    FrameValues frame;
    std::span<const Light> lights;
    std::array<const CameraValues*, cProjectors> projectors{};
    Math::Vector4 instanceInfo; ///< ( 0, the registers of one instance, 0, 0 )

    void SetCamera( const CameraValues& camera );

    void SetCurrentPass( const PassRecord* pass ) { m_pass = pass; }

    /// Without matrices, the object has the identity.
    void SetObject( std::uint64_t historyKey, std::span<const Math::Matrix4> worldMatrices )
    {
        m_historyKey = historyKey;
        m_worldMatrices = worldMatrices.empty() ? std::span( &cIdentityMatrix, 1 ) : worldMatrices;
    }

    const CameraValues& GetCamera() const { return m_camera; }

    const PassRecord* GetCurrentPass() const { return m_pass; }

    std::span<const Math::Matrix4> GetWorldMatrices() const { return m_worldMatrices; }

    const Math::Matrix4& GetWorldMatrix() const { return m_worldMatrices.front(); }

    /// Those of the last frame, which may have been fewer or none.
    std::span<const Math::Matrix4> GetPrevWorldMatrices() const;

    /// Where the history has none, this and the following are what they are now.
    const Math::Matrix4& GetPrevWorldMatrix() const;
    Math::Matrix4 GetPrevViewProjectionMatrix() const;

    const Math::Matrix4& GetViewProjectionMatrix() const { return m_viewProjection; }

    /// As the history keeps it.
    const PreciseMatrix& GetPreciseViewProjection() const { return m_preciseViewProjection; }

    const Math::Matrix4& GetInverseViewMatrix() const { return m_inverseView; }

    Math::Matrix4 GetInverseViewProjectionMatrix() const { return m_inverseViewProjection.Narrowed(); }

    /// Takes a point of this frame's picture to where it was in the last one's.
    Math::Matrix4 GetReprojectionMatrix() const;

    Math::Vector4 GetPrevVelocityData() const;

    /// Beyond the last one, a white point light.
    const Light& GetLight( std::size_t index ) const;

    /// Null when there is none.
    const CameraValues* GetProjector( std::size_t index ) const
    {
        return index < cProjectors ? projectors[index] : nullptr;
    }

    /// Density, start, end and 1 / ( end - start ). The fog thins out as the camera rises above `r_fog_max_distance`.
    Math::Vector4 GetFogParams() const;

    /// Width, height, depth and 1 of what a unit of the pass shows; all 1 without a texture.
    Math::Vector4 GetTextureSize( std::size_t unit ) const;

private:
    const PreciseMatrix& GetPrevViewProjection() const;

    const DrawTables* m_tables;
    const PassRecord* m_pass = nullptr;
    std::uint64_t m_historyKey = 0;
    std::span<const Math::Matrix4> m_worldMatrices{ &cIdentityMatrix, 1 };

    CameraValues m_camera;
    Math::Matrix4 m_viewProjection = cIdentityMatrix;
    Math::Matrix4 m_inverseView = cIdentityMatrix;
    PreciseMatrix m_preciseViewProjection{ cIdentityMatrix };
    PreciseMatrix m_inverseViewProjection{ cIdentityMatrix };
};

} // namespace Vorl

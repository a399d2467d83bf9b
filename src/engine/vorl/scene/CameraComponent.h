#pragma once

#include <vorl/base/UtfString.h>
#include <vorl/entity/Entity.h>
#include <vorl/scene/CameraView.h>

namespace Vorl
{

class SerializationArchive;
class World;

enum ProjectionType : std::int32_t
{
    PROJECTION_PERSPECTIVE,
    PROJECTION_ORTHOGRAPHIC
};

struct CameraDesc
{
    UtfString name = "camera"; ///< by which its view is known; of two active ones the first counts
    UtfString group;
    float fov = 0.785f; ///< from top to bottom, in radians
    float nearClip = 0.1f;
    float farClip = 100;
    float aspectRatio = 1.7777778f;
    float orthoHeight = 100;
    ProjectionType projectionType = PROJECTION_PERSPECTIVE;
    bool receiveShadows = true;
    bool active = true;

    static void Describe( TypeBuilder<CameraDesc>& type );
};

/// Lets the world be seen from an entity, along its X axis.
///
///     CameraComponent& camera = *world.AddComponent( ent, CameraComponent( { .name = "main" } ) );
///     camera.MarkChanged(); // after a cut, which is not to be seen as a flight
class CameraComponent
{
public:
    CameraComponent() = default;

    explicit CameraComponent( CameraDesc description )
        : desc( std::move( description ) )
    {
    }

    CameraDesc desc{ .name = {} };
    std::uint32_t cameraBit = 1; ///< it sees the things and lights whose masks share a bit with this
    Optional<Math::Matrix4> customViewMatrix;
    Optional<Math::Matrix4> customProjectionMatrix;

    void MarkChanged() { m_isChanged = true; }

    /// What it sees when its entity is at that place.
    CameraView GetView( const Math::Transform& place ) const;

    // As of the last synchronisation in which it was active; all zeros before.

    const Math::Frustum& GetFrustum() const { return m_frustum; }

    const std::array<Math::Vector3, 8>& GetCorners() const { return m_corners; }

    const Math::Matrix4& GetViewMatrix() const { return m_viewMatrix; }

    const Math::Matrix4& GetProjectionMatrix() const { return m_projectionMatrix; }

    void Unpack( const CameraDesc& description );

    void Pack( CameraDesc& description ) const { description = desc; }

    static void Describe( TypeBuilder<CameraComponent>& type );

private:
    friend class SceneSearch;

    static bool Serialize( SerializationArchive& archive, CameraComponent& camera );

    Math::Frustum m_frustum;
    std::array<Math::Vector3, 8> m_corners;
    Math::Matrix4 m_viewMatrix;
    Math::Matrix4 m_projectionMatrix;
    bool m_isChanged = true;
    bool m_isNameReported = false; ///< that another camera has it
};

struct FoundCamera
{
    const CameraComponent* camera = nullptr;
    Entity entity;
};

/// Of several, the first of the last storage group that has any.
FoundCamera FindActivePerspectiveCamera( const World& world );

} // namespace Vorl

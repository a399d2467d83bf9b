#include <vorl/scene/CameraComponent.h>

#include <vorl/blueprint/DescribedComponent.h>
#include <vorl/blueprint/IsNews.h>
#include <vorl/component/CameraControllers.h>
#include <vorl/reflection/ContainerTypes.h>
#include <vorl/reflection/Explain.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

/// As a list of one or none.
static void SerializeMatrix(
    SerializationArchive& archive, const char* name, Optional<Math::Matrix4>& matrix )
{
    Vector<Math::Matrix4> list;
    if ( matrix )
        list.push_back( *matrix );
    if ( archive.Serialize( name, list ) && archive.IsLoading() )
        matrix = list.empty() ? std::nullopt : Optional<Math::Matrix4>( list.front() );
}

CameraView CameraComponent::GetView( const Math::Transform& place ) const
{
    return { .position = place.position,
        .orientation = ToCameraNodeTransform( place ).orientation,
        .fovY = desc.fov,
        .nearClip = desc.nearClip,
        .farClip = desc.farClip,
        .aspectRatio = desc.aspectRatio,
        .orthoHeight = desc.orthoHeight,
        .isOrthographic = desc.projectionType == PROJECTION_ORTHOGRAPHIC,
        .customViewMatrix = customViewMatrix,
        .customProjectionMatrix = customProjectionMatrix };
}

void CameraComponent::Unpack( const CameraDesc& description )
{
    desc = description;
    if ( desc.farClip != 0 && desc.nearClip >= desc.farClip )
        TellOfBlueprint( "its camera sees nothing: nearClip is not before farClip" );
}

FoundCamera FindActivePerspectiveCamera( const World& world )
{
    FoundCamera found;
    world.Visit<CameraComponent>(
        [&]( Entity ent, const CameraComponent& camera )
        {
            if ( camera.desc.active && camera.desc.projectionType == PROJECTION_PERSPECTIVE )
                found = { &camera, ent };
        } );
    return found;
}

void CameraDesc::Describe( TypeBuilder<CameraDesc>& type )
{
    Explain( type, "It looks along X." );
    type.Field( "name", &CameraDesc::name )
        .Attribute<DescriptionAttribute>( "by which the game shows what it sees" );
    type.Field( "group", &CameraDesc::group );
    type.Field( "fov", &CameraDesc::fov ).Attribute<DescriptionAttribute>( "from top to bottom, in radians" );
    type.Field( "nearClip", &CameraDesc::nearClip );
    type.Field( "farClip", &CameraDesc::farClip );
    type.Field( "aspectRatio", &CameraDesc::aspectRatio );
    type.Field( "orthoHeight", &CameraDesc::orthoHeight )
        .Attribute<DescriptionAttribute>( "how much it sees from top to bottom, where it is parallel" );
    type.FieldAs<int>( "projection_type", &CameraDesc::projectionType )
        .Attribute<EnumAttribute>( Vector<EnumEntry>{
            { "perspective", PROJECTION_PERSPECTIVE }, { "parallel", PROJECTION_ORTHOGRAPHIC } } );
    type.Field( "receive_shadows", &CameraDesc::receiveShadows );
    type.Field( "active", &CameraDesc::active );
}

bool CameraComponent::Serialize( SerializationArchive& archive, CameraComponent& camera )
{
    archive.Serialize( "desc", camera.desc );
    archive.Serialize( "camera_bit", camera.cameraBit );
    SerializeMatrix( archive, "custom_view_matrix", camera.customViewMatrix );
    SerializeMatrix( archive, "custom_projection_matrix", camera.customProjectionMatrix );
    return true;
}

void CameraComponent::Describe( TypeBuilder<CameraComponent>& type )
{
    // For tools, which look for fields.
    type.Field( "desc", &CameraComponent::desc );
    type.Field( "camera_bit", &CameraComponent::cameraBit );
    type.Serializer<&Serialize>().RestIsRunTime();
}

static const bool s_filed =
    FileTypes<CameraDesc>() && FileComponents<DescribedComponentManager<CameraComponent, CameraDesc>>();

} // namespace Vorl

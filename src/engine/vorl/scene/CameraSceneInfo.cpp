#include <vorl/scene/CameraSceneInfo.h>

#include <algorithm>

#include <vorl/base/Lexical.h>

namespace Vorl
{

void ShadowCameraSceneInfo::Assign( const GraphicsCamera& camera, const Light& newLight )
{
    // Mostly it is the light of the last time, and the names stand.
    if ( name.empty() || m_cameraName != camera.nameId || light.index != newLight.index ||
         light.type != newLight.type )
    {
        name = IndexedShadowViewName( camera.name, newLight );
        nameId = IdString::Unregistered( name ); // or the texts of all lights that ever were would stay
        viewId = IdString( ShadowViewName( camera.name, newLight ) );
        m_cameraName = camera.nameId;
    }
    cameraBit = camera.cameraBit;
    isChanged = camera.isChanged;
    light = newLight;
    isPlaced = false;
    visible.clear();
}

void CameraSceneInfo::SortLights()
{
    std::sort( lights.begin(), lights.end(), &IsLightBefore );
}

bool IsLightBefore( const Light& a, const Light& b )
{
    return a.type != b.type ? a.type > b.type : a.index < b.index;
}

UtfString ShadowViewName( UtfStringView cameraName, const Light& light )
{
    return UtfString( light.type == LightType::Spot ? "shadow_spotlight_" : "shadow_" ) + cameraName;
}

UtfString IndexedShadowViewName( UtfStringView cameraName, const Light& light )
{
    return ShadowViewName( cameraName, light ) + "_" + WriteValue( light.index );
}

const CameraSceneInfo* FindCameraSceneInfo( const Vector<CameraSceneInfo>& cameras, IdString name )
{
    const auto found = std::ranges::find( cameras, name, &CameraSceneInfo::nameId );
    return found != cameras.end() ? &*found : nullptr;
}

} // namespace Vorl

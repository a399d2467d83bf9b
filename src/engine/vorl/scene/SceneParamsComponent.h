#pragma once

#include <vorl/config/ConfigVariable.h>
#include <vorl/scene/SceneParams.h>

namespace Vorl
{

class GraphicsScene;

extern ConfigVariable<bool> g_disableFog;
extern ConfigVariable<UtfString> g_skyboxBrdfTexture;

/// Gives the scene of its world a look. Whoever changes it says so:
///
///     params.desc.fog.density = 0.3f;
///     params.isDirty = true;
struct SceneParamsComponent
{
    SceneParamsDesc desc;
    bool isDirty = true;
    bool isFogDisabled = false;

    /// Sends a copy to the render side if that is due.
    void RequestSceneUniformsUpdate( GraphicsScene& scene );

    static void Describe( TypeBuilder<SceneParamsComponent>& type );

private:
    bool m_wasFogSwitchedOff = false; ///< by the setting, when it was last sent
};

/// Writes the shared constants, the fog and the textures of the sky.
struct UpdateSceneUniformsGraphicsCmd
{
    bool isFogEnabled;
    SceneParamsDesc desc;

    void Execute( GraphicsScene& scene ) const;
};

/// Brings the textures of the sky up to date: a picture may have been edited, or have come late.
struct RefreshSkyboxGraphicsCmd
{
    void Execute( GraphicsScene& scene ) const;
};

} // namespace Vorl

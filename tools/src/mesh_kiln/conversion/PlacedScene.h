#pragma once

#include <vector>

#include <OgreMatrix4.h>
#include <platform/fbx/Fbx.h>

namespace MeshKiln
{

Ogre::Affine3 ToAffine( const Fbx::Matrix& matrix );

/// A scene with the place of each node, as the engine sees it: x to the right and y up, lengths as in the
/// file.
struct PlacedScene : Fbx::Scene
{
    explicit PlacedScene( Fbx::Scene scene );

    Ogre::Affine3 GetMeshPlace( std::uint32_t node ) const
    {
        return places[node] * ToAffine( nodes[node].meshPlacement );
    }

    Ogre::Affine3 axisTurn; ///< from the file's axes to the engine's
    std::vector<Ogre::Affine3> places;
};

} // namespace MeshKiln

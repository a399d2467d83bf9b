#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <OgreMatrix4.h>
#include <platform/fbx/Fbx.h>

namespace MeshKiln
{

Ogre::Affine3 ToAffine( const Fbx::Matrix& matrix );

/// Whether things only grow or shrink there as a whole, so that it does not matter how they are turned.
bool KeepsShape( const Ogre::Affine3& place );

/// A scene with the place of each node, as the engine sees it: x to the right and y up, lengths as in the
/// file.
struct PlacedScene : Fbx::Scene
{
    explicit PlacedScene( Fbx::Scene scene );

    /// The next node above that is no step.
    std::optional<std::uint32_t> FindAbove( std::uint32_t node ) const;

    /// Where a node stands when the next one above that is no step stands at `above`, and the steps of both where
    /// the function says.
    using PlaceStep = std::function<Ogre::Affine3( std::uint32_t step )>;
    Ogre::Affine3 GetPlace(
        std::uint32_t node, const Ogre::Affine3& above, const PlaceStep& placeStep ) const;
    /// The same with the steps as the scene has them.
    Ogre::Affine3 GetPlace( std::uint32_t node, const Ogre::Affine3& above ) const;

    Ogre::Affine3 GetMeshPlace( std::uint32_t node ) const
    {
        return places[node] * ToAffine( nodes[node].meshPlacement );
    }

    Ogre::Affine3 axisTurn; ///< from the file's axes to the engine's
    std::vector<Ogre::Affine3> places;
};

} // namespace MeshKiln

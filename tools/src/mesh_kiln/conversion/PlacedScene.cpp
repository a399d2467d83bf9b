#include "PlacedScene.h"

#include <cmath>

namespace MeshKiln
{

namespace
{

Ogre::Affine3 GetAxisTurn( const Fbx::Scene& scene )
{
    Ogre::Matrix3 turn = Ogre::Matrix3::ZERO;
    const Fbx::Axis axes[] = { scene.right, scene.up, scene.front };
    for ( int row = 0; row < 3; ++row )
        if ( axes[row].index >= 0 && axes[row].index < 3 )
            turn[row][axes[row].index] = Ogre::Real( axes[row].sign );
    Ogre::Affine3 out = Ogre::Affine3::IDENTITY;
    // Settings that name an axis twice say nothing.
    if ( std::abs( turn.determinant() ) == 1 )
        out.set3x3Matrix( turn );
    return out;
}

} // namespace

Ogre::Affine3 ToAffine( const Fbx::Matrix& matrix )
{
    return Ogre::Affine3( matrix.data() );
}

PlacedScene::PlacedScene( Fbx::Scene scene )
    : Fbx::Scene( std::move( scene ) )
    , axisTurn( GetAxisTurn( *this ) )
{
    places.reserve( nodes.size() );
    for ( const Fbx::Node& node : nodes )
        places.push_back( ( node.parent ? places[*node.parent] : axisTurn ) * ToAffine( node.placement ) );
}

} // namespace MeshKiln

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

bool KeepsShape( const Ogre::Affine3& place )
{
    const Ogre::Matrix3 linear = place.linear();
    const Ogre::Matrix3 square = linear.transpose() * linear;
    const Ogre::Real size = square[0][0];
    for ( int row = 0; row < 3; ++row )
        for ( int column = 0; column < 3; ++column )
            if ( std::abs( square[row][column] - ( row == column ? size : 0 ) ) > size * 1e-3f )
                return false;
    return true;
}

PlacedScene::PlacedScene( Fbx::Scene scene )
    : Fbx::Scene( std::move( scene ) )
    , axisTurn( GetAxisTurn( *this ) )
{
    places.reserve( nodes.size() );
    for ( std::uint32_t i = 0; i < nodes.size(); ++i )
    {
        const std::optional<std::uint32_t> above = FindAbove( i );
        places.push_back( GetPlace( i, above ? places[*above] : axisTurn ) );
    }
}

std::optional<std::uint32_t> PlacedScene::FindAbove( std::uint32_t node ) const
{
    std::optional<std::uint32_t> above = nodes[node].parent;
    while ( above && nodes[*above].step )
        above = nodes[*above].parent;
    return above;
}

Ogre::Affine3 PlacedScene::GetPlace( std::uint32_t node, const Ogre::Affine3& above ) const
{
    return GetPlace(
        node, above, [this]( std::uint32_t step ) { return ToAffine( nodes[step].placement ); } );
}

Ogre::Affine3 PlacedScene::GetPlace(
    std::uint32_t node, const Ogre::Affine3& above, const PlaceStep& placeStep ) const
{
    const auto join = [&]( std::uint32_t step )
    {
        Ogre::Affine3 out = placeStep( step );
        while ( nodes[step].parent && nodes[*nodes[step].parent].step )
        {
            step = *nodes[step].parent;
            out = placeStep( step ) * out;
        }
        return out;
    };
    Ogre::Affine3 own = join( node );
    const auto parent = FindAbove( node );
    if ( parent && nodes[node].inheritance == Fbx::Inheritance::None )
    {
        const Ogre::Matrix3 scaled = join( *parent ).linear();
        Ogre::Matrix3 linear = own.linear();
        for ( int axis = 0; axis < 3; ++axis )
            if ( const Ogre::Real scale = scaled.GetColumn( axis ).length(); scale != 0 )
                for ( int column = 0; column < 3; ++column )
                    linear[axis][column] /= scale;
        own.set3x3Matrix( linear );
    }
    Ogre::Affine3 out = above * own;
    if ( parent && nodes[node].inheritance == Fbx::Inheritance::AxisByAxis && !KeepsShape( above ) &&
         above.determinant() != 0 )
    {
        Ogre::Vector3 position, scale;
        Ogre::Quaternion rotation;
        above.decomposition( position, scale, rotation );
        Ogre::Matrix3 turn, stretch = Ogre::Matrix3::ZERO;
        rotation.ToRotationMatrix( turn );
        for ( int axis = 0; axis < 3; ++axis )
            stretch[axis][axis] = scale[axis];
        out.set3x3Matrix( turn * own.linear() * stretch );
    }
    return out;
}

} // namespace MeshKiln

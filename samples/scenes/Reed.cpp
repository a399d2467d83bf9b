#include "Reed.h"

#include "Shapes.h"

#include <algorithm>
#include <cmath>

namespace Samples
{

FbxScene MakeReed( int bones, int sides, int rings )
{
    constexpr double Height = 120;
    const double part = Height / bones;
    FbxScene scene;
    const auto mesh = scene.AddNode( "reed", 0, {}, "Mesh" );
    const auto geometry = scene.AddGeometry( mesh, MakeTube( "reed", 5, Height, sides, rings ) );
    scene.AddMaterial( mesh, "reed_skin" );

    std::vector<FbxScene::Cluster> clusters;
    for ( int bone = 0; bone < bones; ++bone )
    {
        const FbxScene::Id parent = bone == 0 ? 0 : clusters.back().bone;
        FbxScene::Cluster cluster{ scene.AddNode( "reed_" + std::to_string( bone ), parent,
            { .translation = { 0, bone == 0 ? 0 : part, 0 } }, "LimbNode" ) };
        for ( int ring = 0; ring < rings; ++ring )
        {
            // A bone moves what is near its middle, and shares the rest with its neighbours.
            const double y = std::clamp( Height * ring / ( rings - 1 ), part / 2, Height - part / 2 );
            const double weight = 1 - std::abs( y - ( bone + 0.5 ) * part ) / part;
            for ( int side = 0; weight > 0 && side < sides; ++side )
            {
                cluster.positions.push_back( ring * sides + side );
                cluster.weights.push_back( weight );
            }
        }
        clusters.push_back( cluster );
    }
    scene.AddSkin( geometry, mesh, clusters );

    std::vector<FbxScene::Track> sway, nod;
    for ( int bone = 0; bone < bones; ++bone )
    {
        const FbxScene::Id id = clusters[bone].bone;
        sway.push_back( { id, "Lcl Rotation", { 0, 0.5, 1.5, 2 },
            { { 0, 0, 0 }, { 0, 0, 15 }, { 0, 0, -15 }, { 0, 0, 0 } } } );
        if ( bone == bones - 1 )
            nod.push_back(
                { id, "Lcl Rotation", { 0, 0.25, 0.5 }, { { 0, 0, 0 }, { 60, 0, 0 }, { 0, 0, 0 } } } );
    }
    scene.AddAnimation( "sway", sway );
    scene.AddAnimation( "nod", nod );
    return scene;
}

} // namespace Samples

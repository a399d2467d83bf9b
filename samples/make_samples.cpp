// Writes the sample scenes into the folder it is given, the working folder otherwise.

#include <samples/scenes/Reed.h>
#include <samples/scenes/Shapes.h>

#include <fstream>
#include <iostream>

using namespace Samples;

namespace
{

/// A crate of two materials, one of them with a picture.
FbxScene MakeCrate()
{
    FbxScene scene;
    const auto node = scene.AddNode( "crate", 0, { .translation = { 0, 50, 0 } }, "Mesh" );
    FbxScene::Geometry box = MakeBox( "crate", { 100, 100, 100 } );
    box.materials = { 0, 0, 1, 1, 0, 0 };
    // A second UV set for baked light: each side has a place of its own.
    std::vector<double> light;
    for ( size_t corner = 0; corner < box.corners.size(); ++corner )
    {
        const size_t side = corner / 4;
        const std::vector<double>& uv = box.uvs[0].second;
        light.push_back( ( side % 3 + uv[corner * 2] ) / 3 );
        light.push_back( ( side / 3 + uv[corner * 2 + 1] ) / 2 );
    }
    box.uvs.push_back( { "light", light } );
    scene.AddGeometry( node, box );
    scene.AddMaterial( node, "crate_wood", "crate_wood.tga" );
    scene.AddMaterial( node, "crate_iron" );
    return scene;
}

/// Ground with a post on it. Each has a plain shape of its own to collide with.
FbxScene MakeYard()
{
    FbxScene scene;
    const auto ground = scene.AddNode( "ground", 0, { .scaling = { 100, 20, 100 } }, "Mesh" );
    scene.AddGeometry( ground, MakeGround( "ground", 10, 24 ) );
    scene.AddMaterial( ground, "yard_grass" );
    const auto rough = scene.AddNode( "ground_collision", 0, { .scaling = { 100, 20, 100 } }, "Mesh" );
    scene.AddGeometry( rough, MakeGround( "ground_collision", 10, 8 ) );

    const FbxScene::Placement place{ .translation = { 100, 0, 50 } };
    const auto post = scene.AddNode( "post", 0, place, "Mesh" );
    scene.AddGeometry( post, MakeTube( "post", 8, 150, 16, 2 ) );
    scene.AddMaterial( post, "yard_wood" );
    const auto box = scene.AddNode( "Post_Collision", post, { .translation = { 0, 75, 0 } }, "Mesh" );
    scene.AddGeometry( box, MakeBox( "Post_Collision", { 16, 150, 16 } ) );
    return scene;
}

/// Planks as an uncompressed TGA picture.
std::string MakeWood()
{
    constexpr int Size = 64;
    std::string out( "\0\0\2\0\0\0\0\0\0\0\0\0\x40\0\x40\0\x18\0", 18 );
    for ( int y = 0; y < Size; ++y )
        for ( int x = 0; x < Size; ++x )
        {
            const int shade = x % 16 == 0 ? 60 : 150 + ( x / 16 * 37 + y * ( x % 5 ) ) % 40;
            out += { char( shade / 3 ), char( shade * 2 / 3 ), char( shade ) };
        }
    return out;
}

} // namespace

int main( int argc, char** argv )
{
    const std::string folder = argc > 1 ? argv[1] : ".";
    const std::pair<const char*, std::string> files[] = {
        { "crate.fbx", MakeCrate().Write( FbxForm::Text ) },
        { "crate_wood.tga", MakeWood() },
        { "reed.fbx", MakeReed( 4, 12, 13 ).Write( FbxForm::Binary ) },
        { "yard.fbx", MakeYard().Write( FbxForm::Binary ) },
    };
    for ( const auto& [name, content] : files )
    {
        std::ofstream file( folder + "/" + name, std::ios::binary );
        file << content;
        if ( !file.flush() )
        {
            std::cerr << "Cannot write " << folder << "/" << name << "\n";
            return 1;
        }
    }
}

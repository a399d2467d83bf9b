#include <platform/fbx/Fbx.h>

#include <bit>
#include <cmath>
#include <functional>
#include <stdexcept>

#include <samples/scenes/Shapes.h>

#include <gmock/gmock.h>

using namespace Samples;
using testing::ElementsAre;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

namespace
{

Fbx::Scene Import( const FbxScene& scene, FbxForm form = FbxForm::Binary )
{
    return Fbx::Import( scene.Write( form ) );
}

std::uint32_t Find( const Fbx::Scene& scene, std::string_view name )
{
    for ( std::uint32_t i = 0; i < scene.nodes.size(); ++i )
        if ( scene.nodes[i].name == name )
            return i;
    throw std::runtime_error( "no node " + std::string( name ) );
}

Fbx::Vector3 Place( const Fbx::Matrix& m, const Fbx::Vector3& p )
{
    Fbx::Vector3 out;
    for ( int i = 0; i < 3; ++i )
        out[i] = m[i * 4] * p[0] + m[i * 4 + 1] * p[1] + m[i * 4 + 2] * p[2] + m[i * 4 + 3];
    return out;
}

/// Where a point of a node stands in the scene.
Fbx::Vector3 PlaceInScene( const Fbx::Scene& scene, std::optional<std::uint32_t> node, Fbx::Vector3 point )
{
    for ( ; node; node = scene.nodes[*node].parent )
        point = Place( scene.nodes[*node].placement, point );
    return point;
}

/// How high a track has a node at a moment.
double GetHeight( const Fbx::Track& track, double seconds )
{
    const auto next =
        std::size_t( std::ranges::lower_bound( track.seconds, seconds - 1e-9 ) - track.seconds.begin() );
    const double height = track.poses.at( next ).position[1];
    return next == 0 ? height
                     : std::lerp( track.poses[next - 1].position[1], height,
                           ( seconds - track.seconds[next - 1] ) /
                               ( track.seconds[next] - track.seconds[next - 1] ) );
}

auto Near( const Fbx::Vector3& expected )
{
    return Pointwise( testing::FloatNear( 1e-4f ), expected );
}

} // namespace

class ImportForm : public testing::TestWithParam<FbxForm>
{
};

INSTANTIATE_TEST_SUITE_P(
    Fbx, ImportForm, testing::Values( FbxForm::Text, FbxForm::Binary, FbxForm::Deflated ) );

TEST_P( ImportForm, KeepsEveryAttributeAndMaterial )
{
    FbxScene scene;
    const auto node = scene.AddNode( "crate", 0, {}, "Mesh" );
    FbxScene::Geometry box = MakeBox( "shape", { 2, 4, 6 } );
    box.materials = { 0, 0, 1, 1, 0, 0 };
    box.uvs.push_back( { "light", std::vector<double>( 48, 0.25 ) } );
    for ( int corner = 0; corner < 24; ++corner )
        box.colours.insert( box.colours.end(), { 1, 0.5, 0.25, 1 } );
    scene.AddGeometry( node, box );
    scene.AddMaterial( node, "DefaultMaterial" );
    scene.AddMaterial( node, "\"cast\niron\"" );

    const Fbx::Scene read = Import( scene, GetParam() );
    EXPECT_EQ( read.nodes[Find( read, "crate" )].meshes.size(), 2u );
    ASSERT_EQ( read.meshes.size(), 2u );
    EXPECT_EQ( read.meshes[0].material, "DefaultMaterial" );
    EXPECT_EQ( read.meshes[1].material, "\"cast iron\"" ) << "names end with the line in the engine's files";
    EXPECT_EQ( read.meshes[0].indices.size(), 4u * 2 * 3 );
    EXPECT_EQ( read.meshes[1].indices.size(), 2u * 2 * 3 );
    for ( const Fbx::Mesh& mesh : read.meshes )
    {
        // Four corners of a side share their values with nobody else.
        EXPECT_EQ( mesh.positions.size(), mesh.indices.size() / 6 * 4 );
        ASSERT_EQ( mesh.uvs.size(), 2u );
        EXPECT_EQ( mesh.uvs[1][0], ( Fbx::Vector2{ 0.25f, 0.25f } ) );
        EXPECT_EQ( mesh.colours[0], ( Fbx::Vector4{ 1, 0.5f, 0.25f, 1 } ) );
        for ( std::size_t i = 0; i < mesh.positions.size(); ++i )
        {
            EXPECT_THAT(
                mesh.positions[i], ElementsAre( FloatNear( 0, 1 ), FloatNear( 0, 2 ), FloatNear( 0, 3 ) ) );
            const Fbx::Vector3 &p = mesh.positions[i], &n = mesh.normals[i];
            EXPECT_GT( p[0] * n[0] + p[1] * n[1] + p[2] * n[2], 0 );
        }
    }
}

TEST_P( ImportForm, ValuesBelongToCornersPolygonsPointsOrTheWhole )
{
    const std::vector<std::int32_t> turned{ 7, 6, 5, 4, 3, 2, 1, 0 };
    for ( const std::string mapping : { "ByPolygon", "ByVertice", "AllSame" } )
        for ( const std::vector<std::int32_t>& index : { std::vector<std::int32_t>(), turned } )
        {
            FbxScene::Geometry box = MakeBox( "box", { 2, 2, 2 } );
            box.mapping = mapping;
            box.index = index;
            box.normals.clear();
            box.uvs[0].second.clear();
            for ( const double value : { 0, 1, 2, 3, 4, 5, 6, 7 } )
            {
                box.normals.insert( box.normals.end(), { value, 1, 0 } );
                box.uvs[0].second.insert( box.uvs[0].second.end(), { value, 1 } );
                box.colours.insert( box.colours.end(), { value, 1, 0, 1 } );
            }
            FbxScene scene;
            scene.AddGeometry( scene.AddNode( "box", 0, {}, "Mesh" ), box );
            const Fbx::Mesh mesh = Import( scene, GetParam() ).meshes.at( 0 );
            ASSERT_EQ( mesh.indices.size(), 36u );
            for ( std::size_t i = 0; i < 36; ++i )
            {
                const std::size_t polygon = i / 6, corner = std::array{ 0, 1, 2, 0, 2, 3 }[i % 6];
                const std::int32_t point = box.corners[polygon * 4 + corner];
                const std::size_t place = mapping == "ByPolygon" ? polygon
                                          : mapping == "AllSame"
                                              ? 0
                                              : std::size_t( point < 0 ? -1 - point : point );
                const float expected = float( index.empty() ? place : 7 - place );
                const std::uint32_t vertex = mesh.indices[i];
                EXPECT_EQ( mesh.normals.at( vertex )[0], expected ) << mapping << index.size();
                EXPECT_EQ( mesh.uvs.at( 0 ).at( vertex )[0], expected ) << mapping << index.size();
                EXPECT_EQ( mesh.colours.at( vertex )[0], expected ) << mapping << index.size();
            }
        }
}

TEST_P( ImportForm, MaterialsHaveTheirNamesWhateverTheirShadingModel )
{
    // Those of older programs, of Maya and of Max, and what others make up.
    const char* const models[] = { "phong", "Phong", "lambert", "Lambert", "unknown", "",
        "Maya|StandardSurface", "3dsMax|PhysicalMaterial", "physicallybased" };
    for ( const char* name : { "DefaultMaterial", "oak" } )
        for ( const std::string model : models )
        {
            FbxScene scene;
            const auto node = scene.AddNode( "crate", 0, {}, "Mesh" );
            scene.AddGeometry( node, MakeBox( "crate", { 2, 2, 2 } ) );
            scene.AddMaterial( node, name, "", model );
            scene.AddGeometry( scene.AddNode( "bare", 0, {}, "Mesh" ), MakeBox( "bare", { 2, 2, 2 } ) );
            const std::vector<Fbx::Mesh> meshes = Import( scene, GetParam() ).meshes;
            EXPECT_EQ( meshes.at( 0 ).material, name ) << model;
            EXPECT_EQ( meshes.at( 1 ).material, "" ) << name << model;
        }
}

TEST_P( ImportForm, ScenesWithSoundAreRead )
{
    FbxScene scene;
    scene.AddSoundTrack( "steps" );
    scene.AddGeometry( scene.AddNode( "crate", 0, {}, "Mesh" ), MakeBox( "crate", { 2, 2, 2 } ) );
    EXPECT_EQ( Import( scene, GetParam() ).meshes.size(), 1u );
}

/// One way to get from a value to another, in a second.
struct Way
{
    const char* name;
    std::int32_t flags;
    std::array<float, 4> numbers;
    std::function<double( double )> getPart; ///< how much of it is done at a moment
};

TEST_P( ImportForm, BetweenKeysValuesRunAsTheFileSays )
{
    const Way ways[] = {
        { "straight", 0x4, {}, []( double t ) { return t; } },
        { "held", 0x2, {}, []( double t ) { return t < 1 ? 0 : 1; } },
        { "the next value held", 0x102, {}, []( double t ) { return t > 0 ? 1 : 0; } },
        { "level at both ends", 0x408, {}, []( double t ) { return t * t * ( 3 - 2 * t ); } },
        { "level by itself", 0x6108, {}, []( double t ) { return t * t * ( 3 - 2 * t ); } },
        { "steep at first", 0x408, { 30, 0 }, []( double t ) { return t * ( 3 - 3 * t + t * t ); } },
        // Both ends pull with all their weight: half-way it is as steep as can be.
        { "weighted", 0x3000408, { 0, 0, std::bit_cast<float>( 9999u << 16 | 9999u ) },
            []( double t )
            {
                const double part = 0.5 + std::cbrt( ( t - 0.5 ) / 4 );
                return part * part * ( 3 - 2 * part );
            } },
    };

    for ( const Way& way : ways )
    {
        FbxScene scene;
        const auto lift = scene.AddNode( "lift", 0, {}, "LimbNode" );
        // It stands at 5 until it sets out.
        scene.AddAnimation(
            "up", { { lift, "Lcl Translation", { 0, 1, 2 }, { { 0, 5, 0 }, { 0, 0, 0 }, { 0, 10, 0 } },
                      { 2, way.flags, way.flags }, way.numbers } } );
        const Fbx::Track track = Import( scene, GetParam() ).animations.at( 0 ).tracks.at( 0 );
        EXPECT_LT( track.seconds.size(), 32u ) << way.name;
        for ( const double seconds : { -0.9, -0.001, 0., 0.001, 0.1, 0.3, 0.5, 0.75, 0.9, 0.999, 1. } )
        {
            EXPECT_NEAR(
                GetHeight( track, 1 + seconds ), seconds < 0 ? 5 : way.getPart( seconds ) * 10, 0.05 )
                << way.name << " at " << seconds;
        }
    }
}

TEST( Import, SmoothKeysHaveTheSlopeThatTheirKindSays )
{
    const struct
    {
        std::int32_t flags;
        double last, slope; ///< at the key in the middle
    } cases[] = {
        { 0x108, 2, ( 6 - 4 / 3. ) / 2 }, // the mean of both sides
        { 0x2108, 2, 0.5 },               // from the first key to the last
        { 0x2108, 6, 1.5 },
        { 0x3108, 2, 0.5 }, // level only beside the same value
        { 0x3108, 6, 0 },
        { 0x208, 2, 0.5 },
    };

    for ( const auto& [flags, last, slope] : cases )
    {
        FbxScene scene;
        const auto lift = scene.AddNode( "lift", 0, {}, "LimbNode" );
        scene.AddAnimation( "up", { { lift, "Lcl Translation", { 0, 1, 4 },
                                      { { 0, 0, 0 }, { 0, 6, 0 }, { 0, last, 0 } }, { flags } } } );
        const Fbx::Track track = Import( scene ).animations.at( 0 ).tracks.at( 0 );
        // Half-way a curve lies beside the straight line by an eighth of what its slopes differ in that time.
        EXPECT_NEAR( GetHeight( track, 0.5 ), 3 + ( 6 - slope ) / 8, 1e-3 ) << flags << " " << last;
        EXPECT_NEAR( GetHeight( track, 2.5 ), ( 6 + last ) / 2 + 3 * ( slope - ( last - 6 ) / 3 ) / 8, 1e-3 )
            << flags << " " << last;
    }
}

TEST_P( ImportForm, AnimationsBeginAndEndWhereTheFileSays )
{
    FbxScene scene;
    const auto lift = scene.AddNode( "lift", 0, {}, "LimbNode" ),
               door = scene.AddNode( "door", 0, {}, "LimbNode" );
    const std::vector<FbxScene::Track> tracks{
        { lift, "Lcl Translation", { 0, 4 }, { { 0, 0, 0 }, { 0, 40, 0 } } },
        { door, "Lcl Translation", { 0 }, { { 5, 0, 0 } } },
    };
    scene.AddAnimation( "middle", tracks, 1, 3 );
    scene.AddAnimation( "whole", tracks );
    const Fbx::Scene read = Import( scene, GetParam() );
    ASSERT_EQ( read.animations.size(), 2u );
    for ( const Fbx::Animation& animation : read.animations )
    {
        const bool isWhole = animation.name == "whole";
        EXPECT_NEAR( animation.seconds, isWhole ? 4 : 2, 1e-6 );
        for ( const Fbx::Track& track : animation.tracks )
        {
            if ( track.node == Find( read, "door" ) )
            {
                EXPECT_THAT( track.poses, testing::SizeIs( 1 ) );
                EXPECT_THAT( track.poses[0].position, Near( { 5, 0, 0 } ) );
                continue;
            }
            EXPECT_THAT( track.seconds, ElementsAre( 0, animation.seconds ) );
            EXPECT_THAT( track.poses.front().position, Near( { 0, isWhole ? 0.f : 10.f, 0 } ) );
            EXPECT_THAT( track.poses.back().position, Near( { 0, isWhole ? 40.f : 30.f, 0 } ) );
        }
        EXPECT_EQ( animation.tracks.size(), 2u );
    }
}

TEST( Import, CornersWithTheSameValuesShareAVertex )
{
    FbxScene scene;
    const auto node = scene.AddNode( "ground", 0, {}, "Mesh" );
    scene.AddGeometry( node, MakeGround( "ground", 10, 20 ) );
    const Fbx::Scene read = Import( scene );
    EXPECT_EQ( read.meshes[0].material, "" );
    EXPECT_EQ( read.meshes[0].positions.size(), 21u * 21 );
    EXPECT_EQ( read.meshes[0].indices.size(), 20u * 20 * 6 );
}

TEST( Import, PointsAndLinesLeaveNoVertices )
{
    FbxScene scene;
    FbxScene::Geometry box = MakeBox( "box", { 2, 2, 2 } );
    box.normals.clear();
    box.uvs.clear();
    box.positions.insert( box.positions.begin(), { 9, 9, 9 } );
    for ( int32_t& corner : box.corners )
        corner += corner < 0 ? -1 : 1;
    box.corners.insert( box.corners.begin(), { -1, 0, -2 } );
    scene.AddGeometry( scene.AddNode( "box", 0, {}, "Mesh" ), box );
    const Fbx::Mesh mesh = Import( scene ).meshes.at( 0 );
    EXPECT_EQ( mesh.indices.size(), 36u );
    EXPECT_EQ( mesh.positions.size(), 8u );
    for ( const std::uint32_t index : mesh.indices )
        EXPECT_THAT( mesh.positions.at( index ), testing::Each( testing::Le( 1 ) ) );
}

TEST( Import, PivotsAndMirroringPlaceNodesAsTheFileSays )
{
    FbxScene scene;
    const auto door = scene.AddNode( "door", 0,
        { .translation = { 10, 0, 0 },
            .rotation = { 0, 90, 0 },
            .more = { { "RotationPivot", { 1, 0, 0 } }, { "GeometricTranslation", { 0, 0, 5 } } } },
        "Mesh" );
    const auto shape = scene.AddGeometry( door, MakeBox( "shape", { 2, 2, 2 } ) );
    const auto knob = scene.AddNode( "knob", door, { .translation = { 1, 0, 0 } }, "Null" );
    const auto twin = scene.AddNode( "twin", 0, { .scaling = { -1, 1, 1 } }, "Mesh" );
    scene.Attach( shape, twin );
    (void)knob;

    const Fbx::Scene read = Import( scene );
    // The door turns about its pivot at x = 1, which itself stays in place.
    EXPECT_THAT( PlaceInScene( read, Find( read, "door" ), { 1, 0, 0 } ), Near( { 11, 0, 0 } ) );
    EXPECT_THAT( PlaceInScene( read, Find( read, "door" ), { 0, 0, 0 } ), Near( { 11, 0, 1 } ) );
    // What moves only the mesh of a node leaves the nodes below alone.
    EXPECT_THAT( Place( read.nodes[Find( read, "door" )].meshPlacement, { 0, 0, 0 } ), Near( { 0, 0, 5 } ) );
    EXPECT_THAT( PlaceInScene( read, Find( read, "knob" ), { 0, 0, 0 } ), Near( { 11, 0, 0 } ) );
    // The twin uses the same mesh, mirrored.
    EXPECT_EQ( read.nodes[Find( read, "twin" )].meshes, read.nodes[Find( read, "door" )].meshes );
    EXPECT_THAT( PlaceInScene( read, Find( read, "twin" ), { 1, 2, 3 } ), Near( { -1, 2, 3 } ) );
}

TEST( Import, SkinsKeepTheFourStrongestBones )
{
    FbxScene scene;
    const auto rig = scene.AddNode( "rig", 0, { .scaling = { 2, 2, 2 } }, "Null" );
    std::vector<FbxScene::Cluster> clusters;
    for ( int i = 0; i < 5; ++i )
    {
        const auto bone = scene.AddNode(
            "bone" + std::to_string( i ), rig, { .translation = { 0, 1.0 * i, 0 } }, "LimbNode" );
        // The first point hangs on all bones, the second on the first alone, the others on none.
        clusters.push_back( { bone, { 0 }, { 0.1 * ( i + 1 ) } } );
    }
    clusters[0].positions.push_back( 1 );
    clusters[0].weights.push_back( 0.5 );
    const auto body = scene.AddNode( "body", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( body, MakeBox( "shape", { 2, 2, 2 } ) );
    scene.AddSkin( shape, body, clusters );

    const Fbx::Scene read = Import( scene );
    const Fbx::Mesh& mesh = read.meshes[0];
    EXPECT_FALSE( read.nodes[Find( read, "rig" )].joint );
    EXPECT_TRUE( read.nodes[Find( read, "bone3" )].joint );
    ASSERT_EQ( mesh.influences.size(), mesh.positions.size() );
    for ( std::size_t i = 0; i < mesh.positions.size(); ++i )
    {
        std::vector<std::pair<std::string, float>> found;
        for ( const Fbx::Influence& influence : mesh.influences[i] )
            if ( influence.weight > 0 )
                found.push_back( { read.nodes[influence.node].name, std::round( influence.weight * 1000 ) } );
        using Expected = decltype( found );
        if ( mesh.positions[i] == Fbx::Vector3{ -1, -1, -1 } )
            EXPECT_EQ( found,
                ( Expected{ { "bone4", 357 }, { "bone3", 286 }, { "bone2", 214 }, { "bone1", 143 } } ) );
        else if ( mesh.positions[i] == Fbx::Vector3{ 1, -1, -1 } )
            EXPECT_EQ( found, ( Expected{ { "bone0", 1000 } } ) );
        else
            EXPECT_EQ( found, Expected{} );
    }
    ASSERT_EQ( mesh.bindings.size(), 5u );
    EXPECT_EQ( mesh.bindings[3].node, Find( read, "bone3" ) );
    // The bone stands at y = 6 and is twice as large as the mesh.
    EXPECT_THAT( Place( mesh.bindings[3].placement, { 0, 6, 2 } ), Near( { 0, 0, 1 } ) );
}

TEST_P( ImportForm, NodesThatShareAMeshHaveMaterialsOfTheirOwn )
{
    FbxScene scene;
    FbxScene::Geometry box = MakeBox( "shape", { 2, 2, 2 } );
    box.materials = { 0, 0, 1, 1, 1, 1 };
    const auto first = scene.AddNode( "chair", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( first, box );
    scene.AddMaterial( first, "oak" );
    scene.AddMaterial( first, "linen" );
    for ( const char* cover : { "silk", "linen", "silk" } )
    {
        const auto node = scene.AddNode( "chair", first, {}, "Mesh" );
        scene.Attach( shape, node );
        scene.AddMaterial( node, "oak" );
        scene.AddMaterial( node, cover );
    }
    const Fbx::Scene read = Import( scene, GetParam() );
    std::vector<std::string> covers;
    for ( const Fbx::Node& node : read.nodes )
        if ( node.name == "chair" )
        {
            ASSERT_EQ( node.meshes.size(), 2u );
            EXPECT_EQ( read.meshes[node.meshes[0]].material, "oak" );
            EXPECT_EQ( read.meshes[node.meshes[1]].indices.size(), 4u * 6 );
            covers.push_back( read.meshes[node.meshes[1]].material );
        }
    EXPECT_THAT( covers, ElementsAre( "linen", "silk", "linen", "silk" ) );
    EXPECT_EQ( read.meshes.size(), 3u ) << "nodes with the same materials still share";
}

TEST_P( ImportForm, ANodeHasItsMaterialThoughTheFirstWithItsMeshHasNone )
{
    FbxScene scene;
    const auto shape =
        scene.AddGeometry( scene.AddNode( "bare", 0, {}, "Mesh" ), MakeBox( "shape", { 2, 2, 2 } ) );
    const auto knob = scene.AddNode( "knob", 0, {}, "Mesh" );
    scene.Attach( shape, knob );
    scene.AddMaterial( knob, "brass" );
    const Fbx::Scene read = Import( scene, GetParam() );
    for ( const Fbx::Node& node : read.nodes )
        for ( const std::uint32_t mesh : node.meshes )
            EXPECT_EQ( read.meshes[mesh].material, node.name == "knob" ? "brass" : "" );
}

TEST_P( ImportForm, NodesOfOneNameAreToldApart )
{
    FbxScene scene;
    const auto body = scene.AddNode( "arm", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( body, MakeBox( "shape", { 2, 2, 2 } ) );
    std::vector<FbxScene::Id> arms;
    for ( const double x : { 1, 2, 3 } )
        arms.push_back( scene.AddNode( "arm", 0, { .translation = { x, 0, 0 } }, "LimbNode" ) );
    scene.AddSkin( shape, body, { { arms[1], { 0 }, { 1 } }, { arms[2], { 1 }, { 1 } } } );
    scene.AddAnimation( "wave", { { arms[2], "Lcl Rotation", { 0, 1 }, { { 0, 0, 0 }, { 90, 0, 0 } } } } );

    const Fbx::Scene read = Import( scene, GetParam() );
    const auto where = [&]( std::uint32_t node ) { return PlaceInScene( read, node, {} )[0]; };
    EXPECT_EQ( std::ranges::count( read.nodes, "arm", &Fbx::Node::name ), 4 );
    ASSERT_EQ( read.meshes[0].bindings.size(), 2u );
    EXPECT_EQ( where( read.meshes[0].bindings[0].node ), 2 );
    EXPECT_EQ( where( read.meshes[0].bindings[1].node ), 3 );
    EXPECT_EQ( where( read.animations.at( 0 ).tracks.at( 0 ).node ), 3 );
}

TEST( Import, ABoneThatIsBoundTwiceIsRefused )
{
    FbxScene scene;
    const auto body = scene.AddNode( "body", 0, {}, "Mesh" );
    const auto shape = scene.AddGeometry( body, MakeBox( "shape", { 2, 2, 2 } ) );
    const auto arm = scene.AddNode( "arm", 0, {}, "LimbNode" );
    scene.AddSkin( shape, body, { { arm, { 0 }, { 1 } }, { arm, { 1 }, { 1 } } } );
    EXPECT_THAT( [&] { Import( scene ); },
        testing::ThrowsMessage<std::runtime_error>( HasSubstr( "the bone \"arm\" twice" ) ) );
}

TEST( Import, AnimationsKeepTheirTimesAndWholeTurns )
{
    FbxScene scene;
    const auto wheel = scene.AddNode( "wheel", 0, { .translation = { 0, 5, 0 } }, "LimbNode" );
    scene.AddAnimation( "turn", { { wheel, "Lcl Rotation", { 1, 2 }, { { 0, 0, 0 }, { 360, 0, 0 } } } } );
    scene.AddAnimation(
        "rise", { { wheel, "Lcl Translation", { 0, 0.5, 2 }, { { 0, 0, 0 }, { 0, 1, 0 }, { 0, 2, 0 } } },
                    { wheel, "Lcl Scaling", { 0, 1 }, { { 1, 1, 1 }, { 3, 3, 3 } } } } );

    const Fbx::Scene read = Import( scene );
    ASSERT_EQ( read.animations.size(), 2u );
    EXPECT_EQ( read.animations[0].name, "turn" );
    const Fbx::Track& turn = read.animations[0].tracks.at( 0 );
    EXPECT_EQ( turn.node, Find( read, "wheel" ) );
    EXPECT_NEAR( turn.seconds.front(), 1, 1e-6 );
    EXPECT_NEAR( turn.seconds.back(), 2, 1e-6 );
    // There is something between the ends, or the wheel would stand still.
    bool isTurned = false;
    for ( const Fbx::Pose& pose : turn.poses )
    {
        EXPECT_THAT( pose.position, Near( { 0, 5, 0 } ) );
        isTurned |= std::abs( pose.rotation[1] ) > 0.5f;
    }
    EXPECT_TRUE( isTurned );

    const Fbx::Track& rise = read.animations[1].tracks.at( 0 );
    ASSERT_THAT(
        rise.seconds, Pointwise( testing::DoubleNear( 1e-6 ), std::vector<double>{ 0, 0.5, 1, 2 } ) );
    EXPECT_THAT( rise.poses[1].position, Near( { 0, 1, 0 } ) );
    EXPECT_THAT( rise.poses[1].scale, Near( { 2, 2, 2 } ) );
    EXPECT_THAT( rise.poses[3].scale, Near( { 3, 3, 3 } ) );
}

TEST( Import, TurnsAboutSeveralAxesTakeTheWayOfTheFile )
{
    FbxScene scene;
    const auto head = scene.AddNode( "head", 0, {}, "LimbNode" );
    scene.AddAnimation( "nod", { { head, "Lcl Rotation", { 0, 1 }, { { 0, 0, 0 }, { 90, 90, 0 } } } } );
    const Fbx::Track track = Import( scene ).animations.at( 0 ).tracks.at( 0 );
    // Half-way it has turned by 45 degrees about x, then about y.
    const auto half = std::ranges::find( track.seconds, 0.5 );
    ASSERT_NE( half, track.seconds.end() );
    const float c = std::cos( float( M_PI / 8 ) ), s = std::sin( float( M_PI / 8 ) );
    EXPECT_THAT( track.poses[std::size_t( half - track.seconds.begin() )].rotation,
        Pointwise( FloatNear( 1e-4f ), Fbx::Vector4{ c * c, c * s, c * s, -s * s } ) );
}

TEST( Import, TellsUnitsAndAxes )
{
    FbxScene scene;
    scene.upAxis = 2;
    scene.unit = 2.54;
    scene.AddNode( "a", 0, { .translation = { 1, 2, 3 } }, "Null" );
    const Fbx::Scene read = Import( scene );
    EXPECT_NEAR( read.unit, 2.54, 1e-6 );
    EXPECT_EQ( read.up.index, 2 );
    EXPECT_EQ( read.front.index, 1 );
    EXPECT_EQ( read.front.sign, -1 );
    EXPECT_EQ( read.right.index, 0 );
    EXPECT_THAT( PlaceInScene( read, Find( read, "a" ), { 0, 0, 0 } ), Near( { 1, 2, 3 } ) );
}

TEST( Import, TellsWhichMeshIsDamaged )
{
    FbxScene scene;
    for ( const char* name : { "chair", "table" } )
    {
        FbxScene::Geometry box = MakeBox( name, { 2, 2, 2 } );
        if ( box.name == "table" )
            box.normals[5] = NAN;
        scene.AddGeometry( scene.AddNode( name, 0, {}, "Mesh" ), box );
    }
    EXPECT_THAT( [&] { Import( scene ); }, testing::ThrowsMessage<std::runtime_error>( testing::AllOf(
                                               HasSubstr( "\"table\"" ), HasSubstr( "no numbers" ) ) ) );
}

TEST( Import, WhatIsNoFbxIsRefused )
{
    const std::string obj = "v 0 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n";
    FbxScene scene;
    const std::string whole = scene.Write( FbxForm::Binary );
    scene.AddNode( "far", 0, { .translation = { INFINITY, 0, 0 } }, "Null" );
    const std::string far = scene.Write( FbxForm::Binary );
    for ( const std::string& bytes : { std::string(), obj, whole.substr( 0, whole.size() / 2 ), far } )
        EXPECT_THROW( Fbx::Import( bytes ), std::runtime_error ) << bytes.substr( 0, 20 );
}

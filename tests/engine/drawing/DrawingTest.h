#pragma once

#include <engine/drawing/DrawingRig.h>
#include <engine/drawing/TestMaterials.h>
#include <vorl/drawing/custom/CustomRenderable.h>
#include <vorl/drawing/custom/CustomRenderableComponent.h>
#include <vorl/drawing/dynamic/DynamicGeometryComponent.h>
#include <vorl/scene/MeshComponent.h>

using namespace Vorl;
using Math::Vector3;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

using Works = std::vector<Gpu::Work>;
using Floats = std::vector<float>;

struct FanData final : SelfAware<FanData, CustomRenderableData>
{
    float size = 1; ///< below 0 the generator throws
    int blades = 1;

    static void Describe( TypeBuilder<FanData>& type );
};

/// For each blade a triangle whose corners begin with the blended size.
struct FanGenerator final : SelfAware<FanGenerator, CustomRenderableGeometryGenerator>
{
    static inline std::atomic<int> s_runs;

    void Generate( CustomRenderable& renderable, const CustomRenderableData* older,
        const CustomRenderableData* newer, float blend ) override;

    static void Describe( TypeBuilder<FanGenerator>& type );

    Ogre::VertexDeclaration layout;
};

struct DrawingTest
    : testing::Test
    , DrawingRig
{
    DrawingTest() { Write( "test.hlsl", cTestPrograms ), Write( "test.material", cTestMaterials ); }

    /// Has "reed.mesh" made by the converter; before Start.
    void WriteReed();
    /// With so many bones, each at its index along Z.
    Entity AddReed( int bones );

    /// Four vertices, whose x are 0 to 3.
    static DynamicGeometryComponent MakeStrip( SyncType syncType, const char* material = "plain" );
    static CustomRenderableComponent MakeFan( SyncType syncType );

    DynamicGeometryComponent& GetStrip( Entity ent )
    {
        return *world->GetComponent<DynamicGeometryComponent>( ent );
    }

    FanData& EditFan( Entity ent )
    {
        return *world->GetComponent<CustomRenderableComponent>( ent )->EditData<FanData>();
    }

    Vector3& GetPosition( Entity ent )
    {
        return world->GetComponent<TransformComponent>( ent )->world.position;
    }

    static Works Only( Works work, Gpu::Work::Kind kind );
    /// Of the vertices of a draw.
    static Floats GetXs( const Gpu::Work& draw );
    /// The x of the place in the first, or a later, matrix of its constants.
    static float GetWorldX( const Gpu::Work& draw, int matrix = 0 );
    static Floats GetWorldXs( const Works& draws );
};

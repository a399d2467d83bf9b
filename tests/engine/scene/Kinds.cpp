#include <engine/scene/SceneTest.h>

#include <vorl/scene/OctreeSystem.h>
#include <vorl/scene/RenderableKind.h>
#include <vorl/world/FileComponents.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace Vorl
{

struct BeamComponent : RenderableComponent
{
    BeamComponent()
        : RenderableComponent( RT_CUSTOM )
    {
    }

    static void Describe( TypeBuilder<BeamComponent>& type )
    {
        type.Base<RenderableComponent>().RestIsRunTime();
    }
};

/// It outlives its component by three synchronisations.
struct BeamRenderable : SynchronizableRenderable
{
    void ScheduleRelease() override { m_releaseCountdown = 3; }
};

struct BeamKind final : RenderableKind<RT_CUSTOM, BeamComponent, BeamRenderable>
{
    using RenderableKind::RenderableKind;
};

static const bool s_filed = FileComponents<BeamComponent>() && FileRenderableKind<BeamKind>();

} // namespace Vorl

struct Kinds : SceneTest
{
    Kinds()
        : SceneTest( Pace::OneStepBehind )
    {
        AddCamera();
    }
};

TEST_F( Kinds, OneOfAnotherModuleIsBlendedAndReleasedInItsOwnTime )
{
    const Entity ent = Spawn( BeamComponent(), { -10, 0, 0 } ); // without a box it is seen anywhere
    BeamComponent& beam = *world.GetComponent<BeamComponent>( ent );
    beam.SetCustomParameter( "cWidth", std::array{ 2.0f } );
    Step();
    GetPlace( ent ).position.x = -20;
    beam.SetCustomParameter( "cWidth", std::array{ 4.0f } );
    Step( cStep / 2 );

    const SynchronizableRenderable& renderable = *frame->cameras[0].visible.at( 0 ).renderable;
    EXPECT_THAT( GetPosition( renderable.GetWorldTransforms()[0] ), IsAt( Vector3( -15, 0, 0 ) ) );
    EXPECT_EQ( renderable.GetCustomParameter( "cWidth" )[0], 3 );
    EXPECT_EQ( renderable.GetCustomParameter( "world_transform" ).size(), 16u );

    world.RemoveEntity( ent );
    for ( const std::size_t left : { 1, 1, 1, 0 } )
    {
        Step();
        EXPECT_EQ( scene->GetFunctionTable( RT_CUSTOM )->GetRenderableCount(), left );
    }
}

TEST_F( Kinds, AnEntityIsInTheOctreeAsLongAsOneOfItsKinds )
{
    const BoxTree& tree = world.FindSystem<OctreeSystem>()->GetTree();
    const Entity ent = AddBox();
    world.AddComponent( ent, BeamComponent() );
    world.RemoveComponents<BeamComponent>( ent );
    Step();
    EXPECT_THAT( tree.GetBox( ent ).center, IsAt( Vector3( 10, 0, 0 ) ) );

    world.AddComponent( ent, BeamComponent() );
    world.RemoveEntity( ent );
    Vector<Entity> found;
    tree.Query( {}, found );
    EXPECT_THAT( found, IsEmpty() );
}

TEST_F( Kinds, OtherStepsAddNodesAndOneThatThrowsLosesOnlyItsOwn )
{
    struct Steps final : RenderableFrameSteps
    {
        void AddUnseen( const ExtractionContext& context, Vector<const RenderableComponent*>& found ) override
        {
            context.world.Visit<const MeshComponent>(
                [&]( Entity, const MeshComponent& mesh ) { found.push_back( &mesh ); } );
        }

        void ExtractRenderablesData( std::span<FrameNode> nodes, const ExtractionContext& context ) override
        {
            plain->ExtractRenderablesData( nodes, context );
        }

        void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
            ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) override
        {
            if ( isBroken )
                throw std::runtime_error( "broken" );
            plain->FramePrepare( nodes, pairs, memory, blend );
        }

        RenderableFrameSteps* plain;
        bool isBroken = false;
    };

    const SharedPtr<Steps> steps = MakeShared<Steps>();
    steps->plain = scene->GetFunctionTable( RT_MESH );
    scene->SetFrameSteps( RT_MESH, steps );
    const Entity box = AddBox(), beam = Spawn( BeamComponent() );
    AddBox( { -10, 0, 0 } );
    Step();
    EXPECT_THAT( GetSeen( frame->cameras[0] ), ElementsAre( box, beam ) );
    EXPECT_EQ( frame->nodes.GetGroup( RT_MESH ).size(), 2u );

    steps->isBroken = true;
    Step();
    EXPECT_THAT( GetSeen( frame->cameras[0] ), ElementsAre( beam ) );
    EXPECT_EQ( reports.TakeAssertions().size(), 1u );
}

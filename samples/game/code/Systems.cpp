#include <samples/game/code/Systems.h>

#include <samples/game/code/CameraSystem.h>
#include <samples/game/code/GateSystem.h>
#include <samples/game/code/PlayerSystem.h>
#include <vorl/action/ActionSystem.h>
#include <vorl/animation/SkeletonSystem.h>
#include <vorl/component/BoundsSystem.h>
#include <vorl/component/LifeTimeSystem.h>
#include <vorl/decal/DecalSystem.h>
#include <vorl/effect/DissolveSystem.h>
#include <vorl/effect/EffectSystem.h>
#include <vorl/label/GuiSystem.h>
#include <vorl/movement/AffectorSystem.h>
#include <vorl/movement/BezierMovementSystem.h>
#include <vorl/movement/SimpleMovementSystem.h>
#include <vorl/physics/CharacterControllerSystem.h>
#include <vorl/physics/PhysicsSystem.h>
#include <vorl/scene/GraphicsSynchronizeSystem.h>
#include <vorl/scene/OctreeSystem.h>
#include <vorl/sound/IsAudibleSystem.h>
#include <vorl/sound/SoundSystem.h>
#include <vorl/state/StateMachineSystem.h>
#include <vorl/trigger/TriggerSystem.h>
#include <vorl/world/World.h>

using namespace Vorl;

// Systems run side by side where they touch different components, and otherwise by their places, whatever the order
// here. Those of the game name none: each stays behind the one before it.
void Yard::AddSystems( World& world, const SharedPtr<GraphicsScene>& scene )
{
    // What is wanted
    world.AddSystem<ActionSystem>();
    world.AddSystem<PlayerSystem>();
    world.AddSystem<GateSystem>();
    world.AddSystem<StateMachineSystem>();

    // What moves
    world.AddSystem<SimpleMovementSystem>();
    world.AddSystem<BezierMovementSystem>();
    world.AddSystem<AffectorSystem>();
    world.AddSystem<PhysicsSystem>();
    world.AddSystem<CharacterControllerSystem>();
    world.AddSystem<CameraSystem>();

    // Where everything is, bones included
    world.AddSystem<SkeletonSystem>();

    // What follows from that
    world.AddSystem<BoundsSystem>();
    world.AddSystem<TriggerSystem>();
    world.AddSystem<LifeTimeSystem>();
    world.AddSystem<EffectSystem>();
    world.AddSystem<DecalSystem>();
    world.AddSystem<DissolveSystem>();

    // What is heard and seen
    world.AddSystem<IsAudibleSystem>();
    world.AddSystem<SoundSystem>();
    world.AddSystem<OctreeSystem>( scene );
    world.AddSystem<GuiSystem>();
    world.AddSystem<GraphicsSynchronizeSystem>( scene );
}

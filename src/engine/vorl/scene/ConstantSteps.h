#pragma once

#include <vorl/scene/RenderableFunctionTable.h>

/// The steps that the kinds share whose record is a list of constants: all but meshes.
namespace Vorl
{

struct TransformComponent;

/// The place of an entity in the world, or the identity for null. An orientation that is no rotation is reported.
const Math::Transform& GetPlaceToDraw( const TransformComponent* transform );

/// Gives a node its place and the flags and parameters of its component, which may be null.
void ExtractConstants( FrameNode& node, RenderableComponent* component, const Math::Transform& place,
    ConcurrentPageAllocator& memory );

/// Gives a node the blended constants, and points the renderable to them and to its matrices.
void WriteFrameConstants(
    const FramePreparePair& pair, FrameNode& node, ConcurrentPageAllocator& memory, float blend );

/// For what places itself: the constants are those of the newer state as they are, and the blended place is answered.
Math::Transform WriteParticleFrameConstants(
    const FramePreparePair& pair, FrameNode& node, ConcurrentPageAllocator& memory, float blend );

} // namespace Vorl

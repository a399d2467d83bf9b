#pragma once

#include <platform/physx/PxRigidActor.h>
#include <vorl/base/IdString.h>
#include <vorl/base/UtfString.h>

/// How things slide and bounce, by name. "scripts/physics_materials.kvp" is read on first use; "default" exists
/// without it. A contact has the mean of its two sides. Any thread may ask.
///
///     rubber
///     {
///         friction 1
///         restitution 0.9
///     }
namespace Vorl
{

class SerializationArchive;

/// The empty id for an unknown name.
IdString FindPhysicsMaterial( UtfStringView name );

/// Empty for an unknown id.
const UtfString& GetPhysicsMaterialName( IdString id );

/// The default material for the empty id, and, with a report, for an unknown one.
physx::PxMaterial GetPhysicsMaterial( IdString id );

/// A material as its name, under "physics_material". An empty text leaves it as it was; an unknown one is reported
/// and gives the empty id.
bool SerializePhysicsMaterial( SerializationArchive& archive, IdString& id );

} // namespace Vorl

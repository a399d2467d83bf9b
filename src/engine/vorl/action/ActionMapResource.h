#pragma once

#include <vorl/action/ActionMap.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

/// An action map in a file, known by the file's name: "walking.action_map" in any folder.
///
///     ActionMapResource
///     {
///         mouse_wheel_action "zoom"
///         trigger_to_action_map
///         {
///             Pair_int_String
///             {
///                 key 1
///                 value "fire"
///             }
///         }
///     }
class ActionMapResource final : public SelfAware<ActionMapResource, ActionMap, Resource>
{
public:
    explicit ActionMapResource( UtfStringView name = {} )
        : SelfAware( name )
    {
    }

    /// The same map under the same name, as a resource of its own.
    ActionMapResource( const ActionMapResource& other )
        : SelfAware( other.GetName() )
    {
        ActionMap::operator=( other );
    }

    static void Describe( TypeBuilder<ActionMapResource>& type );
};

} // namespace Vorl

#pragma once

#include <vorl/blueprint/EntityTemplate.h>
#include <vorl/resource/Resource.h>

namespace Vorl
{

/// A template with a name, kept in a file that people write:
///
///     EntityBlueprint
///     {
///         name "street_lamp"
///         base_blueprint "street_object"
///         components
///         {
///             LightComponent
///             {
///                 range 10
///             }
///         }
///     }
///
/// The resource manager knows it by the name of its file, "street_lamp.blueprint" in any folder, and loads it
/// after its bases. One that leads back to itself cannot be loaded. The resources that its components name (see
/// ResourceNameRecorder) are loaded before it too, as far as they can be had.
class EntityBlueprint final : public SelfAware<EntityBlueprint, Resource>
{
public:
    explicit EntityBlueprint( UtfStringView name = {} )
        : SelfAware( name )
    {
    }

    /// The same template under the same name, as a resource of its own.
    EntityBlueprint( const EntityBlueprint& other )
        : SelfAware( other.GetName() )
        , m_template( other.m_template )
    {
    }

    static void Describe( TypeBuilder<EntityBlueprint>& type );

    EntityTemplate m_template;
};

/// The latest version of a blueprint, loaded if need be. Null while it cannot be had, which is reported once.
SharedPtr<EntityBlueprint> GetBlueprint( IdString name );

} // namespace Vorl

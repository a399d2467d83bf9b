#include <samples/healing/HealthComponent.h>

#include <vorl/world/FileComponents.h>

using namespace Vorl;

void HealthComponent::Describe( TypeBuilder<HealthComponent>& type )
{
    type.Field( "remedy", &HealthComponent::remedy );
    type.Field( "points", &HealthComponent::points );
}

static const bool s_filed = FileComponents<HealthComponent>();

#include <vorl/component/IdComponent.h>

#include <vorl/reflection/Explain.h>
#include <vorl/serialization/AfterLoading.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

IdComponent::IdComponent( UtfStringView name, UtfStringView group )
    : m_name( name )
    , m_group( group )
{
    UpdateHashes();
}

void IdComponent::SetName( UtfStringView name )
{
    m_name = name;
    UpdateHashes();
}

void IdComponent::SetGroup( UtfStringView group )
{
    m_group = group;
    UpdateHashes();
}

void IdComponent::UpdateHashes()
{
    const auto hashOf = []( UtfStringView text ) { return text.empty() ? StringHash() : StringHash( text ); };
    m_nameHash = hashOf( m_name );
    m_groupHash = hashOf( m_group );
}

void IdComponent::Describe( TypeBuilder<IdComponent>& type )
{
    Explain( type, "What it is called, and a group that it is counted to." );
    type.Field( "name_hash", &IdComponent::m_nameHash ).Flags( FF_RUN_TIME );
    type.Field( "group_hash", &IdComponent::m_groupHash ).Flags( FF_RUN_TIME );
    type.Field( "name", &IdComponent::m_name );
    type.Field( "group", &IdComponent::m_group );
    type.Serializer<&SerializeFieldsAndThen<IdComponent, &IdComponent::UpdateHashes>>();
}

static const bool s_filed = FileComponents<IdComponent>();

} // namespace Vorl

#include <vorl/physics/MeshReplacements.h>

#include <vorl/physics/physx/PhysxMesh.h>
#include <vorl/resource/ResourceManager.h>

namespace Vorl
{

MeshReplacements::MeshReplacements()
{
    ResourceManager::Instance()->AddListener( this, GetTypeHash<PhysxMesh>() );
}

MeshReplacements::~MeshReplacements()
{
    ResourceManager::Instance()->RemoveListener( this, GetTypeHash<PhysxMesh>() );
}

Vector<IdString> MeshReplacements::Take()
{
    const std::lock_guard lock( m_mutex );
    return std::exchange( m_names, {} );
}

void MeshReplacements::OnResourceReplaced( const SharedPtr<Resource>&, const SharedPtr<Resource>& fresh )
{
    const std::lock_guard lock( m_mutex );
    m_names.push_back( fresh->GetNameId() );
}

} // namespace Vorl

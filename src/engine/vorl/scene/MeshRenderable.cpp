#include <vorl/scene/MeshRenderable.h>

#include <vorl/material/Material.h>

namespace Vorl
{

std::uint8_t SubMeshEntry::GetRenderQueue( std::size_t materialIndex ) const
{
    return materials[materialIndex]->GetRecord().ChooseRenderGroup( renderQueueGroup );
}

MeshRenderable::~MeshRenderable()
{
    for ( const auto& [transforms, memory] : m_poses )
        if ( memory )
            memory->Free( transforms );
}

void MeshRenderable::SetMesh( SharedPtr<Mesh> mesh )
{
    m_entries.clear();
    m_mesh = std::move( mesh );
    for ( std::uint32_t i = 0; m_mesh && i < m_mesh->GetSubMeshCount(); ++i )
        m_entries.push_back( { .subMesh = &m_mesh->GetSubMesh( i ) } );
}

void MeshRenderable::ReservePoses( int stateIndex, std::size_t count, GraphicsPoseMemMgr& memory )
{
    PoseBlock& block = m_poses[stateIndex];
    if ( block.transforms.size() != count )
        memory.Free( std::exchange( block, { memory.Allocate( count ), &memory } ).transforms );
}

} // namespace Vorl

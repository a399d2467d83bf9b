#include <vorl/scene/Renderable.h>

#include <cstring>

#include <contrib/ogre/material/MatrixMath.h>
#include <vorl/material/Material.h>

namespace Vorl
{

static_assert( cDefaultRenderGroup == MaterialRecord::cDefaultRenderGroup );

FlatRenderable::FlatRenderable()
    : m_worldTransforms( &cIdentityMatrix )
    , m_auxTransforms( &cIdentityMatrix )
{
}

std::uint8_t FlatRenderable::GetRenderQueueGroup() const
{
    const std::uint8_t own = m_renderQueueGroup;
    return m_material ? m_material->GetRecord().ChooseRenderGroup( own ) : own;
}

std::uint16_t Renderable::GetNumPasses() const
{
    return m_material ? std::uint16_t( m_material->GetPasses().size() ) : 0;
}

std::size_t Renderable::CollectRenderables( Vector<Renderable*>& renderables )
{
    renderables.push_back( this );
    return renderables.size();
}

std::size_t Renderable::WriteWorldTransforms4x4( void* destination ) const
{
    std::memcpy( destination, m_worldTransforms, sizeof( Math::Matrix4 ) );
    return sizeof( Math::Matrix4 );
}

std::size_t Renderable::WriteWorldTransforms3x4( void* destination ) const
{
    constexpr std::size_t cSize = 3 * sizeof( Math::Vector4 );
    std::memcpy( destination, m_worldTransforms, cSize );
    return cSize;
}

std::span<const float> SynchronizableRenderable::GetCustomParameter( IdString name ) const
{
    const ConstantEntry* const entry = FindConstantEntry( m_constants, name );
    return entry ? entry->GetFloats() : std::span<const float>();
}

int SynchronizableRenderable::GetNumCustomParameters() const
{
    return int( std::ranges::count( m_constants, ConstantRole::Custom, &ConstantEntry::role ) );
}

} // namespace Vorl

#include <contrib/ogre/material/AutoParamDataSource.h>

#include <algorithm>

#include <contrib/ogre/material/PassRecord.h>
#include <contrib/ogre/material/ShaderVariables.h>

namespace Vorl
{

namespace
{

constexpr Light cDefaultLight;

/// The entry of one of the history's tables, or null.
template<class Key, class Value>
const Value* Recall( const DrawTables* tables, UnorderedMap<Key, Value> DrawHistory::*table, Key key )
{
    if ( !tables || !tables->history )
        return nullptr;
    const auto& entries = tables->history->*table;
    const auto found = entries.find( key );
    return found == entries.end() ? nullptr : &found->second;
}

} // namespace

void AutoParamDataSource::SetCamera( const CameraValues& camera )
{
    m_camera = camera;
    m_preciseViewProjection = PreciseMatrix( camera.projection ) * PreciseMatrix( camera.view );
    m_viewProjection = m_preciseViewProjection.Narrowed();
    m_inverseViewProjection = m_preciseViewProjection.Inverse();
    m_inverseView = Inverted( camera.view );
}

std::span<const Math::Matrix4> AutoParamDataSource::GetPrevWorldMatrices() const
{
    const auto* matrices = Recall( m_tables, &DrawHistory::worldMatrices, m_historyKey );
    return matrices ? *matrices : std::span<const Math::Matrix4>();
}

const Math::Matrix4& AutoParamDataSource::GetPrevWorldMatrix() const
{
    const std::span<const Math::Matrix4> matrices = GetPrevWorldMatrices();
    return matrices.empty() ? GetWorldMatrix() : matrices.front();
}

const PreciseMatrix& AutoParamDataSource::GetPrevViewProjection() const
{
    const PreciseMatrix* previous = Recall( m_tables, &DrawHistory::viewProjections, m_camera.name );
    return previous ? *previous : m_preciseViewProjection;
}

Math::Matrix4 AutoParamDataSource::GetPrevViewProjectionMatrix() const
{
    return GetPrevViewProjection().Narrowed();
}

Math::Matrix4 AutoParamDataSource::GetReprojectionMatrix() const
{
    return ( GetPrevViewProjection() * m_inverseViewProjection ).Narrowed();
}

Math::Vector4 AutoParamDataSource::GetPrevVelocityData() const
{
    const Math::Vector4* velocity = Recall( m_tables, &DrawHistory::velocities, m_historyKey );
    return velocity ? *velocity : Math::Vector4( 0, 0, 0, 1 );
}

const Light& AutoParamDataSource::GetLight( std::size_t index ) const
{
    return index < lights.size() ? lights[index] : cDefaultLight;
}

Math::Vector4 AutoParamDataSource::GetFogParams() const
{
    float density = frame.fogDensity;
    if ( const float limit = g_fogMaxDistance.Get(); limit != 0 && m_camera.position.y > limit )
        density *= 1 - std::clamp( ( m_camera.position.y - limit ) / limit, 0.0f, 1.0f );
    const float length = frame.fogEnd - frame.fogStart;
    return { density, frame.fogStart, frame.fogEnd, length != 0 ? 1 / length : 0 };
}

Math::Vector4 AutoParamDataSource::GetTextureSize( std::size_t unit ) const
{
    const Ogre::Texture* texture = nullptr;
    if ( m_pass && unit < m_pass->units.size() )
    {
        texture = m_pass->units[unit].GetTexture( frame.time ).get();
        if ( !texture && m_tables )
            texture = m_tables->FindTexture( unit );
    }
    if ( !texture )
        return Math::Vector4( 1 );
    return { float( texture->getWidth() ), float( texture->getHeight() ), float( texture->getDepth() ), 1 };
}

} // namespace Vorl

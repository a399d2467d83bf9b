#include <vorl/drawing/custom/CustomRenderableComponent.h>

#include <vorl/drawing/custom/CustomRenderable.h>
#include <vorl/perf/ProfilerScope.h>
#include <vorl/reflection/ReflectedPtr.h>
#include <vorl/scene/GraphicsScene.h>
#include <vorl/scene/RenderableKind.h>
#include <vorl/serialization/SerializationArchive.h>
#include <vorl/world/FileComponents.h>

namespace Vorl
{

namespace
{

struct CustomKind final : RenderableKind<RT_CUSTOM, CustomRenderableComponent, CustomRenderable>
{
    using RenderableKind::RenderableKind;

    void BeforeExtraction( CustomRenderableComponent& component, const ExtractionContext& context ) override
    {
        component.SynchronizeData( context.state.index );
    }

    void FramePrepare( std::span<FrameNode> nodes, std::span<const FramePreparePair> pairs,
        ConcurrentPageAllocator& memory, const FrameBlendInfo& blend ) override
    {
        const ProfilerScope zone( "CustomRenderablePrepare" );
        RenderableKind::FramePrepare( nodes, pairs, memory, blend );
        for ( const auto& [older, newer] : pairs )
            static_cast<CustomRenderable*>( newer->m_renderable )
                ->PrepareFrame(
                    older == newer ? blend.newerIndex : blend.olderIndex, blend.newerIndex, blend.blend );
    }
};

} // namespace

CustomRenderableComponent::CustomRenderableComponent()
    : RenderableComponent( RT_CUSTOM )
{
}

CustomRenderableComponent::CustomRenderableComponent( const CustomRenderableComponent& other )
    : CustomRenderableComponent()
{
    *this = other;
}

CustomRenderableComponent& CustomRenderableComponent::operator=( const CustomRenderableComponent& other )
{
    RenderableComponent::operator=( other );
    m_syncType = other.m_syncType;
    if ( other.m_data )
        m_data = CloneUnique( other.m_data );
    if ( other.m_builder )
        m_builder = CloneUnique( other.m_builder );
    return *this;
}

void CustomRenderableComponent::SetBuilder(
    UniquePtr<CustomRenderableGeometryGenerator> builder, SyncType syncType )
{
    m_builder = std::move( builder );
    m_syncType = syncType;
    SetDirty();
}

void CustomRenderableComponent::SetData( UniquePtr<CustomRenderableData> data )
{
    m_data = std::move( data );
    m_isDataDirty = true;
}

void CustomRenderableComponent::SynchronizeData( int stateIndex )
{
    auto* const renderable = static_cast<CustomRenderable*>( GetRenderable() );
    if ( !renderable )
        return;
    if ( IsDirty() )
    {
        renderable->SetGeometryGenerator( m_builder, m_syncType );
        m_isDataDirty = true;
        SetDirty( false );
    }
    if ( m_syncType == SYNC_EVERY_FRAME ||
         ( m_syncType == SYNC_ON_CHANGE && std::exchange( m_isDataDirty, false ) ) )
        renderable->SetData( stateIndex, m_data );
    else
        renderable->KeepData( stateIndex );
}

bool CustomRenderableComponent::Serialize(
    SerializationArchive& archive, CustomRenderableComponent& component )
{
    if ( archive.IsLoading() )
        component.SetDirty();
    archive.SerializeFields( *GetTypeRegistry().GetType<CustomRenderableComponent>(), &component );
    return true;
}

void CustomRenderableComponent::Describe( TypeBuilder<CustomRenderableComponent>& type )
{
    using C = CustomRenderableComponent;
    type.Base<RenderableComponent>().Serializer<&Serialize>().RestIsRunTime();
    type.Field( "builder", &C::m_builder );
    type.Field( "data", &C::m_data );
    type.FieldAs<std::uint8_t>( "sync_type", &C::m_syncType );
    type.Field( "is_dirty", &C::m_isDataDirty ).Flags( FF_RUN_TIME );
}

static const bool s_filed = FileTypes<CustomRenderableData, CustomRenderableGeometryGenerator>() &&
                            FileComponents<CustomRenderableComponent>() && FileRenderableKind<CustomKind>() &&
                            FileRenderableViewer<RT_CUSTOM, ChildrenViewer<CustomRenderable>>();

} // namespace Vorl

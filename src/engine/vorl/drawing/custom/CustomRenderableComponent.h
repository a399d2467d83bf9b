#pragma once

#include <vorl/drawing/SyncType.h>
#include <vorl/drawing/custom/CustomRenderableGeometryGenerator.h>
#include <vorl/memory/UniquePtr.h>
#include <vorl/scene/RenderableComponent.h>

namespace Vorl
{

/// Lets an entity show what a generator makes of its data. The render side works on copies of both.
///
///     CustomRenderableComponent& trail = *world.AddComponent<CustomRenderableComponent>( ent );
///     trail.SetBuilder( MakeUnique<TrailGenerator>() );
///     trail.SetData( MakeUnique<TrailData>() );
///     trail.EditData<TrailData>()->points.push_back( here );
class CustomRenderableComponent final : public RenderableComponent
{
public:
    CustomRenderableComponent();
    CustomRenderableComponent( const CustomRenderableComponent& other );
    CustomRenderableComponent( CustomRenderableComponent&& ) = default;
    /// Data or a builder that the other lacks stay.
    CustomRenderableComponent& operator=( const CustomRenderableComponent& other );
    CustomRenderableComponent& operator=( CustomRenderableComponent&& ) = default;

    void SetBuilder(
        UniquePtr<CustomRenderableGeometryGenerator> builder, SyncType syncType = SYNC_EVERY_FRAME );

    SyncType GetSyncType() const { return m_syncType; }

    void SetData( UniquePtr<CustomRenderableData> data );

    const CustomRenderableData* GetData() const { return m_data.get(); }

    /// The data count as changed. Null when they are of another type.
    template<class Data>
    Data* EditData()
    {
        m_isDataDirty = true;
        return dynamic_cast<Data*>( m_data.get() );
    }

    /// Hands the renderable what is due for a logic state.
    void SynchronizeData( int stateIndex );

    static void Describe( TypeBuilder<CustomRenderableComponent>& type );

private:
    static bool Serialize( SerializationArchive& archive, CustomRenderableComponent& component );

    UniquePtr<CustomRenderableData> m_data;
    UniquePtr<CustomRenderableGeometryGenerator> m_builder;
    SyncType m_syncType = SYNC_EVERY_FRAME;
    bool m_isDataDirty = true;
};

} // namespace Vorl

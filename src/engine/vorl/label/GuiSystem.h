#pragma once

#include <vorl/base/Map.h>
#include <vorl/label/Label.h>
#include <vorl/math/Matrix4.h>
#include <vorl/world/ComponentObserver.h>
#include <vorl/world/System.h>

namespace Vorl
{

/// Opens the labels of GuiComponents, and keeps each where its entity stands in the view of the first active camera of
/// its group; without one it is hidden. It works on the application's GuiManager, if there is one. Other systems that
/// use that run alone, or after this one by name.
class GuiSystem final
    : public SelfAware<GuiSystem, System>
    , private WorldListener
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Interface; }

    void Init( World& world ) override;
    void Deinit() override;
    void Update( float deltaTime ) override;

    /// The items of an entity's label, or null. It has them from its first update on.
    GuiRootGroup* FindScreen( Entity ent ) const;

private:
    struct Camera
    {
        UtfString group;
        Math::Matrix4 view;
        Math::Matrix4 projection;
    };

    void OnEntitySpawned( World&, Entity ) override {}

    void OnEntityRemoved( World&, Entity ) override {}

    void OnWorldCleared( World& ) override { m_labels.clear(); }

    void ForgetRemoved();
    void CollectCameras();
    /// The entity in the clip space of its label's camera; not finite where there is none.
    Math::Vector4 Project( Entity ent, const GuiComponent& component ) const;
    bool HasToUpdate( Entity ent, const GuiComponent& component ) const;
    void UpdateLabel( GuiManager& gui, Entity ent, const GuiComponent& component );

    ComponentRemoveObserver m_removed;
    FlatMap<Entity, UniquePtr<Label>> m_labels;
    Vector<Camera> m_cameras;
    Vector<Entity> m_changing; ///< whose labels have something to do in this frame
};

} // namespace Vorl

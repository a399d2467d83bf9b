#pragma once

#include <vorl/world/System.h>

namespace Vorl
{

/// Delivers the events on the buses of its world. Every world has one.
///
/// It also saves the events that wait on the system bus and on the entity bus: those whose types are filed,
/// have EntityEventBase as their direct base and lack TF_NO_LAYOUT_CHECK. To be sent again in another run they
/// need their queues from FileEvents.
class EventDispatchSystem final : public SelfAware<EventDispatchSystem, System>
{
public:
    SystemPlace GetSystemPlace() const override { return SystemPlace::Events; }

    void Update( float deltaTime ) override;

    /// Sends the saved events again. One that cannot be read ends it with a SerializeException; one of a type
    /// that would not be saved is reported and left out.
    void Load( SerializationArchive& archive ) override;
    void Save( SerializationArchive& archive ) override;

    static void Describe( TypeBuilder<EventDispatchSystem>& type );
};

} // namespace Vorl

#pragma once

#include <vorl/entity/ComponentManager.h>

namespace Vorl
{

class Ecs;

/// While it lives, one function hears of the components of a type that are there or come, and another of those that go.
/// A component that a template replaces comes a second time without having gone.
class ComponentWatch
{
public:
    using Callback = ComponentCallbackList<void*>::Callback;

    /// The store has to serve the type.
    ComponentWatch( Ecs& store, int componentId, const Callback& onAdded, Callback onRemoved );
    ~ComponentWatch();

    ComponentWatch( const ComponentWatch& ) = delete;
    ComponentWatch& operator=( const ComponentWatch& ) = delete;

    /// Calls a function with all that are there.
    void VisitAll( const Callback& function ) const;

private:
    Ecs& m_store;
    ComponentManagerBase& m_manager;
    const std::uint32_t m_addedId;
    const std::uint32_t m_removedId;
};

} // namespace Vorl

#pragma once

#include <vorl/base/UnorderedMap.h>
#include <vorl/entity/ComponentIndexer.h>
#include <vorl/entity/DefaultEcsGroup.h>

namespace Vorl
{

/// All components of one type in a LinearEcs: pages with a single column, and who has which slot.
struct SinglePagedComponentStorage
{
    UniquePtr<DefaultEcsGroup> m_components;
    ComponentIndexer m_indexer;
};

/// The store for small collections that are copied, saved and loaded as a whole, such as a player's profile.
/// The components of a type lie together, whatever else their entities have.
class LinearEcs : public EcsBase
{
public:
    LinearEcs();
    /// The same entities with copies of their components.
    LinearEcs( const LinearEcs& other );
    ~LinearEcs() override;

    using EcsBase::GetComponent;
    void* GetComponent( Entity ent, int componentId, ComponentAccess access ) override;
    ComponentMask GetEntitySignature( Entity ent ) const override;

    static void Describe( TypeBuilder<LinearEcs>& type );

protected:
    SavedForm GetSavedForm() const override { return { "Vector_uint", "uint", true }; }

private:
    bool AddComponents( Entity ent, const ComponentMask& components ) override;
    bool RemoveComponents( Entity ent, const ComponentMask& components ) override;

    void RemoveAllComponents( Entity ent ) override { RemoveComponents( ent, ~ComponentMask() ); }

    /// The storage of a component type, made on first use; null, with a report, when a page is too small.
    SinglePagedComponentStorage* GetOrCreateStorage( int componentId );

    Vector<ComponentMask> m_signatures; // by entity index
    UnorderedMap<int, SinglePagedComponentStorage> m_storages;
};

} // namespace Vorl
